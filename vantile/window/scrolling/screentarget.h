#pragma once
// The window as a device: where its bands stand, and how its rows are laid out.

#include <memory>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/render/layout.h"
#include "vantile/render/target.h"

namespace vn {

Target screenTargetOf(const VnInstance& vantile);
std::shared_ptr<const Layout> screenLayout(VnInstance& vantile);
Rect detailArea(VnInstance& vantile);  // where rows appear, below the header bands: as high as a page, and so perhaps than the window

}  // namespace vn
