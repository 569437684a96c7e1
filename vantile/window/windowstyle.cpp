#include "vantile/window/windowstyle.h"

#include "include/kqvne80.h"
#include "vantile/render/target.h"

namespace vn {

namespace {

struct RequestedStyle {
  unsigned bits = 0;
};

}  // namespace

unsigned windowStyleOf(const VnInstance& vantile) {
  const auto* const style = vantile.state.find<RequestedStyle>();
  return style ? style->bits : 0;
}

void setWindowStyle(VnInstance& vantile, unsigned style) {
  vantile.state.get<RequestedStyle>().bits = style;
  setPrintsWithoutMargins(vantile, style & VNS_NOPRINTMARGINS);
}

}  // namespace vn
