#pragma once
// The rows of nested reports. A report object has one child definition (child.h), and each row of the parent has a View of its own for it.
// The views are stored by row id with the parent's view, so they follow sort and filter. nestedloader.h fills them.

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "vantile/children/nestedinputs.h"
#include "vantile/record/instance.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/store/view.h"

namespace vn {

inline bool hasNestedReports(const VnInstance& vantile) { return vantile.objectCount(VnObjectType::report) > 0; }

// Returns whether a report object of another Vantile shows this one.
bool isNestedReport(const VnInstance& vantile);

// Returns whether each row of the parent has its own child. Otherwise one child serves all rows.
bool hasChildForEachRow(const VnReport& report);

// The child of one row.
struct NestedChild {
  std::shared_ptr<View> view{};

  // The values for which the rows were loaded.
  NestedInputs inputs{};

  // Whether the rows belong to another Vantile, which shares them with the child.
  bool isShared = false;

  // Other rows of the parent may need this child even after its own row has gone, because it cannot be loaded again.
  bool outlivesRow = false;
};

// The children that one report object has for the rows of one view.
struct ReportChildren {
  const VnReport* report = nullptr;

  // This expires with the child definition, which makes all views useless.
  LifetimeToken definition{};

  // The report's criteria when the rows were loaded.
  std::string criteria{};

  // The keys are those of childKeyOf.
  std::unordered_map<RowId, NestedChild> byRow{};
};

// Returns the id of an existing row, or 0 if one child serves all rows.
RowId childKeyOf(const View& parent, long row, const VnReport& report);

// Returns the children of a report whose definition is loaded. Those that are out of date or have lost their row are discarded first.
ReportChildren& childrenOf(View& parent, const VnReport& report);

// Returns null if the row does not exist or its child has not been loaded. The result is valid until the next load.
NestedChild* findNestedChild(const View& parent, long row, const VnReport& report);

struct NestedRows {
  VnInstance& vantile;
  std::shared_ptr<View> view;
};

// Returns nullopt if the child of this row is not loaded or has no rows.
std::optional<NestedRows> findNestedRows(const View& parent, long row, const VnReport& report);

// Changes when a child below the view has been loaded, which may change the heights of its rows.
long nestedVersionOf(const View& parent);
void markNestedChanged(View& parent);

}  // namespace vn
