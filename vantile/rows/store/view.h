#pragma once
// The rows as one Vantile sees them. Vantiles that share their data have the same Rows, but each has its own View with its own selection,
// row heights, groups and retrieval arguments. Expressions read their values through the View.
//
// Rows are addressed by their index in the primary buffer, from 0.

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

namespace vn {

class Groups;

// The rows with the indexes [first, end).
struct RowSpan {
  long first = 0;
  long end = 0;
  bool operator==(const RowSpan&) const = default;
};

class View : public CellReader {
 public:
  View(const VnInstance& vantile, std::shared_ptr<Rows> rows);
  ~View() override;
  View(const View&) = delete;

  // This pointer is never null. Copy it to keep the rows alive across a call of foreign code.
  std::shared_ptr<Rows> rows;

  // In query mode the view displays these rows of search criteria instead of `rows`. Otherwise the pointer is null.
  std::shared_ptr<Rows> criteria;

  // The arguments of the last retrieve, for use in expressions. A list counts as null.
  std::vector<DbValue> arguments;

  // Higher layers cache here what they derive from these rows, such as the layout.
  platform::StateSlots state;

  const VnInstance& vantile() const { return *vantile_; }

  // Makes the view display other rows. The listener moves along to them and receives `rowsReplaced`.
  void setRows(std::shared_ptr<Rows> newRows);

  // Makes the view display these criteria, or its own rows again if the pointer is null. The listener moves along, but is not notified.
  void showCriteria(std::shared_ptr<Rows> newCriteria);

  // Returns the rows that the user sees and edits: the criteria in query mode, otherwise `rows`.
  const std::shared_ptr<Rows>& displayedRows() const { return criteria ? criteria : rows; }

  // Replaces the view's only listener. It listens to the displayed rows.
  void setListener(std::weak_ptr<RowsListener> listener);

  // Returns the group breaks and aggregates, which are computed on demand. They are valid until the rows, the selection or the definition
  // change.
  const Groups& groups() const;

  // Sets the rows that an aggregate "for page" covers.
  void setPageRows(long first, long end) { pageRows_ = {first, end}; }
  RowSpan pageRows() const { return pageRows_; }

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

  // Returns whether aggregates must leave the row out because it is about to be deleted or no longer exists.
  bool isBeingDeleted(long row) const { return row >= rowCount() || displayed().row(row).hasFlag(Row::beingDeleted); }

  // ---- CellReader ----

  long rowCount() const override { return displayed().count(); }
  const Cell* cells(long row) const override {
    const Rows& source = displayed();
    return row >= 0 && row < source.count() ? source.row(row).cells() : nullptr;
  }
  const Cell& originalCell(long row, int column) const override { return displayed().original(displayed().row(row), column); }
  Cell aggregateValue(const Aggregate& aggregate, long row) const override;
  Cell retrievalArgument(int index) const override;
  bool isNew(long row) const override { return displayed().row(row).hasFlag(Row::isNew); }
  bool isModified(long row) const override { return displayed().row(row).hasFlag(Row::modified); }
  long version() const override { return displayed().version(); }

 private:
  const Rows& displayed() const { return criteria ? *criteria : *rows; }
  bool isSameForGroups() const;
  bool updateGroups() const;
  bool areIdsCurrent() const { return idEpoch_ == rows->idEpoch(); }
  void dropStaleIds();

  const VnInstance* vantile_;
  std::weak_ptr<RowsListener> listener_;
  RowSpan pageRows_;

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

// Returns the Vantile's view. The first call creates it, with no rows.
View& viewOf(VnInstance& vantile);

// Call this after changing the definition. It invalidates everything that is cached by `definitionVersion`, and discards the rows if the
// number of columns has changed.
void markDefinitionChanged(VnInstance& vantile);

// Call this instead if only the look of objects has changed, such as a color. Groups and layouts then remain valid.
void markAppearanceChanged(VnInstance& vantile);

// Changes with both of these calls.
long definitionVersion(const VnInstance& vantile);

// Changes only with `markDefinitionChanged`.
long structureVersion(const VnInstance& vantile);

// ---- Sharing rows. The primary Vantile retrieves, sorts, filters and updates them; its secondaries only display and edit them. ----

// Returns the Vantile whose rows this one displays, which is the Vantile itself unless it is a secondary.
VnInstance& primaryVantile(VnInstance& vantile);

// Returns whether the Vantile shows the rows of a crosstab. None can be added or removed.
bool showsComputedRows(VnInstance& vantile);

// Makes `secondary` display the rows that `source` displays. The result is that of vnShareData.
VnResult shareRows(VnInstance& source, VnInstance& secondary);

// Ends the sharing: for a secondary its own, for a primary that of all its secondaries. A former secondary is left without rows.
// The same happens when a Vantile is destroyed.
void stopSharingRows(VnInstance& vantile);

}  // namespace vn
