#pragma once
// The rows as one Vantile sees them. Vantiles that share their data have the same Rows, but each has its own View with its own selection,
// row heights, groups and retrieval arguments. Expressions read their values through the View.
//
// Rows are addressed by their index in the primary buffer, from 0.

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "platform/support/stateslots.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/rowslistener.h"
#include "vantile/rows/store/viewedrows.h"

namespace vn {

class Groups;

class View : public ViewedRows {
 public:
  View(const VnInstance& vantile, std::shared_ptr<Rows> rows);
  ~View() override;
  View(const View&) = delete;

  // Higher layers cache here what they derive from these rows, such as the layout.
  platform::StateSlots state;

  // Makes the view display other rows. The listener moves along to them and receives `rowsReplaced`.
  void setRows(std::shared_ptr<Rows> newRows);

  // Makes the view display these criteria, or its own rows again if the pointer is null. The listener moves along, but is not notified.
  void showCriteria(std::shared_ptr<Rows> newCriteria);

  // Replaces the view's only listener. It listens to the displayed rows.
  void setListener(std::weak_ptr<RowsListener> listener);

  // Returns the group breaks and aggregates, which are computed on demand. They are valid until the rows, the selection or the definition
  // change.
  const Groups& groups() const;

  // Rows of criteria can neither be selected nor have heights of their own.
  bool isSelected(long row) const;
  void select(long row, bool on);
  void clearSelection();

  // Call this when another row has become the current one, in case an aggregate depends on that.
  void invalidateSelectionAggregates();

  // Call this when time has passed, in case an aggregate depends on the clock.
  void invalidateClockAggregates();

  // Returns the height that vnSetDetailHeight has given a row, in the units of the definition, or nullopt if it has the band's height.
  std::optional<int> customHeight(long row) const;
  void setCustomHeight(long row, std::optional<int> height);

  // Changes whenever a custom height is set. It is 0 if none ever was.
  long heightsVersion() const { return heightsVersion_; }

  // Takes the value from the groups.
  Cell aggregateValue(const Aggregate& aggregate, long row) const override;

 private:
  bool isSameForGroups() const;
  bool updateGroups() const;
  bool areIdsCurrent() const { return idEpoch_ == rows->idEpoch(); }
  void dropStaleIds();

  std::weak_ptr<RowsListener> listener_;

  // The selection and the heights are stored by row id, so they follow their rows through every sort. The ids belong to `idEpoch_`.
  long idEpoch_ = 0;
  std::vector<bool> selectedById_;
  std::map<RowId, int> heightById_;
  long heightsVersion_ = 0;

  // The cached groups, and the versions that they were computed from.
  mutable std::shared_ptr<Groups> groups_;
  mutable long groupsRowsVersion_ = 0;
  mutable long groupsDefinitionVersion_ = 0;

  // Keeps the text of the last aggregate value alive if the groups that it belongs to were replaced while it was computed.
  mutable std::shared_ptr<const Groups> replacedGroups_;
};

// Returns the rows of the group that contains `row`. A level that does not exist stands for the innermost one, and a view without groups is
// a single group. If the row lies before the first group, there are none.
RowSpan rowsOfGroup(const View& view, int level, long row);

// Returns the Vantile's view. The first call creates it, with no rows.
View& viewOf(VnInstance& vantile);

// ---- Notifying the windows. The listeners run application code, so these functions may throw VantileGone. ----

// Calls `notification` for every listener of the Vantile's rows.
void notifyRowsListeners(VnInstance& vantile, const std::function<void(RowsListener&)>& notification);

// Does the same for the displayed rows, which differ in query mode.
void notifyDisplayListeners(VnInstance& vantile, const std::function<void(RowsListener&)>& notification);

// Stores the text that the user is typing in any window on these rows. Returns false if a text was rejected.
bool acceptTextInAllWindows(VnInstance& vantile);

// ---- Changes of the definition ----

// Call this after changing the definition. It invalidates everything that is cached by `definitionVersion`, and discards the rows if the
// number of columns has changed.
void markDefinitionChanged(VnInstance& vantile);

// Call this instead if only the look of objects has changed, such as a color. Groups and layouts then remain valid.
void markAppearanceChanged(VnInstance& vantile);

// Changes with both of these calls.
long definitionVersion(const VnInstance& vantile);

// Changes only with `markDefinitionChanged`.
long structureVersion(const VnInstance& vantile);

}  // namespace vn
