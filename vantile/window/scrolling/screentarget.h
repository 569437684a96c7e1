// Describes a Vantile's window as a Target, and lays out the rows for it.
#pragma once

#include <memory>

#include "vantile/record/instance.h"
#include "vantile/render/layout.h"
#include "vantile/render/target.h"

namespace vn {

// The target for the present size of the window, without its scroll bars.
Target screenTargetOf(const VnInstance& vantile);

std::shared_ptr<const Layout> screenLayout(VnInstance& vantile);

// The height in pixels of all rows, including the summary below them.
long contentHeight(VnInstance& vantile);

}  // namespace vn
