#pragma once
// Describes a Vantile's window as a Target, and lays out the rows for it.

#include <memory>

#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/target.h"

namespace vn {

// The target for the present size of the window, without its scroll bars.
Target screenTargetOf(const VnInstance& vantile);

// The target whose layout the window displays: that of the paper in the print preview, otherwise the screen.
Target displayedTargetOf(VnInstance& vantile);

// Converts between the units of the definition and pixels of the client area. In the print preview it includes the zoom of the preview.
Scale clientScaleOf(const VnInstance& vantile);

std::shared_ptr<const Layout> screenLayout(VnInstance& vantile);

// The height in pixels of all rows, including the summary below them.
long contentHeight(VnInstance& vantile);

}  // namespace vn
