#pragma once
// Caches the layouts of a Vantile. Each is built when it is first needed, and again after a change on which it depends.

#include <memory>

#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/target.h"
#include "vantile/rows/store/view.h"

namespace vn {

// Returns the layout of the Vantile's rows. One layout is cached for each mode and rebuilt when the rows, the definition or the target
// have changed. An expression that calls this while the layout is being built gets a layout without rows.
std::shared_ptr<const Layout> layoutOf(VnInstance& vantile, const Target& target);

// Does the same for one of the views of a nested report, which also caches a layout on an endless page.
std::shared_ptr<const Layout> layoutOf(const VnInstance& vantile, View& view, const Target& target);

// Whether a changed item can move rows or columns, because it may start a new group, change the height of its row or the width of a grid's
// column, or load a nested report.
bool layoutDependsOnItems(const VnInstance& vantile);

}  // namespace vn
