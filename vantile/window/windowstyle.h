#pragma once
// How a window presents its Vantile: the style that the application has asked for, and whether the window displays the print preview.

#include "vantile/record/instance.h"

namespace vn {

// Returns the VnWindowStyle bits that the application has asked for. Unlike the window's actual style, they include scroll bars that are
// hidden at the moment. Returns 0 for a Vantile without a window.
unsigned windowStyleOf(const VnInstance& vantile);

// Records these bits. The window itself does not change.
void setWindowStyle(VnInstance& vantile, unsigned style);

// In the print preview, the window displays a sheet of the printout in place of its rows (viewport/preview.h).
inline bool isInPreview(const VnInstance& vantile) { return vantile.print.preview; }

}  // namespace vn
