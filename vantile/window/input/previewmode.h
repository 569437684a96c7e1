#pragma once
// Takes a window into the print preview and out of it, and zooms the sheets.

#include "vantile/record/instance.h"

namespace vn {

// Switches the preview on, at the first sheet, or off. It must be followed by a refresh with Effects::device.
void switchPreview(VnInstance& vantile, bool on);

// `zoom` is a percentage or 0. A negative zoom makes the sheet fit the window, now and whenever that is resized. This refreshes the window.
void setPreviewZoom(VnInstance& vantile, int zoom);

}  // namespace vn
