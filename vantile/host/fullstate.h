#pragma once
// The full state of a Vantile is one blob with its definition and all its rows, including their status and original values. The Vantile
// that receives it becomes the partner of the one that made it; see rows/transfer/changes.h.

#include <optional>
#include <string>
#include <string_view>

#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

// Returns nullopt if a part of the Vantile cannot be saved. This may throw VantileGone.
std::optional<std::string> getFullState(VnInstance& vantile);

// Replaces the Vantile of a window, which need not hold one yet. Returns a VnFullStateResult, or VNE_FAILED if the blob is damaged; the
// window is then as it was. The new Vantile takes over the host of the old one.
int setFullState(Window window, std::string_view blob);

}  // namespace vn
