#pragma once
// Gives the nested reports of a Vantile their rows, at every depth. A child is loaded when its row has none yet, and again when the values
// that the row passes to it have changed. Its rows come from the first of these that applies: the Vantile whose rows it shares, the file
// from which the parent's rows were loaded, its data statement, and the database.
//
// One load uses one connection, that of the root. Failures are reported to the root's owner, each once for a set of the root's rows. The
// loading functions do nothing for a Vantile that is itself nested, while its rows are still arriving, and during another load. They call
// foreign code, and may throw VantileGone.

#include <span>

#include "vantile/record/instance.h"
#include "vantile/rows/store/view.h"

namespace vn {

// What a load does if the application has not supplied a connection yet.
enum class WithoutConnection { wait, report };

// Loads all children but those that depend on the root's pages. It costs nothing if rows and definition are unchanged. Returns whether
// anything was loaded; the root's definition then counts as changed.
bool loadRowReports(VnInstance& root, WithoutConnection policy);

// Returns whether the root has a report whose rows depend on the first or the last row of a page.
bool hasPageReports(const VnInstance& root);

// Loads those reports for pages with these rows. They do not change the layout.
void loadPageReports(VnInstance& root, std::span<const RowSpan> pages);

// Stops loading from the database until the root has new rows.
void cancelNestedLoad(VnInstance& root);

bool isLoadingNestedReports(const VnInstance& root);

// Returns how many rows have been loaded into nested reports since the root got its rows.
long nestedRowCount(VnInstance& root);

// Returns how many errors the database has reported so far while it loaded nested reports.
long nestedErrorCount(VnInstance& root);

}  // namespace vn
