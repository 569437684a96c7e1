#pragma once
// Makes a layout from scratch, or brings that of a window up to date after some of its rows have changed, without looking at the others.
// The result is the same.

#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/target.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/view.h"

namespace vn {

// Lays out the rows of `view`.
Layout buildLayout(const VnInstance& vantile, const View& view, const Target& target);

// Whether `updateLayout` can be used: the target is a window, and each row by itself decides how high it is and whether it starts a group.
// It is false, for example, if a height depends on the current row or on a function of the host.
bool canUpdateLayout(const VnInstance& vantile, const View& view, const Target& target);

// Returns the current layout of the view's rows. `old` is an earlier one, and only the rows of `changed` may have changed since. The
// height of the target's page may have changed too, but nothing else.
Layout updateLayout(Layout old, const ChangedRows& changed, const VnInstance& vantile, const View& view, const Target& target);

}  // namespace vn
