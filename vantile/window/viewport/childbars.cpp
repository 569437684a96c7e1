#include "vantile/window/viewport/childbars.h"

#include <map>
#include <utility>

#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/window/messages.h"
#include "vantile/rows/owner.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

struct ChildBarKind {
  ChildBar bar;
  const char* className;
  unsigned controlStyle;

  // The VnWindowStyle bits that the Vantile must have.
  unsigned requiredStyle;
};

constexpr unsigned horizontalChildStyle = VNS_SPLITSCROLL | VNS_HSCROLL;
constexpr unsigned verticalChildStyle = horizontalChildStyle | VNS_VSCROLL;

// A static control lets the mouse through, so a press on the split box reaches the Vantile.
constexpr ChildBarKind childBarKinds[] = {
    {ChildBar::left, "scrollbar", SBS_HORZ, horizontalChildStyle},      {ChildBar::right, "scrollbar", SBS_HORZ, horizontalChildStyle},
    {ChildBar::splitBox, "static", SS_BLACKRECT, horizontalChildStyle}, {ChildBar::vertical, "scrollbar", SBS_VERT, verticalChildStyle},
    {ChildBar::cornerBox, "static", SS_LEFT, verticalChildStyle},
};

struct ChildBars {
  std::map<ChildBar, Window> windows{};
  bool hasHorizontalSpace = false;
  bool hasVerticalSpace = false;
};

Window createChildBar(const VnInstance& vantile, const ChildBarKind& kind) {
  return createWindow({.className = kind.className,
                       .style = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | kind.controlStyle,
                       .parent = windowOf(vantile),
                       .id = int(kind.bar)});
}

}  // namespace

Window childBarOf(const VnInstance& vantile, ChildBar bar) {
  const auto* const bars = vantile.state.find<ChildBars>();
  return bars && bars->windows.contains(bar) ? bars->windows.at(bar) : Window();
}

void updateChildBarsForStyle(VnInstance& vantile) {
  for (const ChildBarKind& kind : childBarKinds) {
    Window& child = vantile.state.get<ChildBars>().windows[kind.bar];
    const bool isWanted = (windowStyleOf(vantile) & kind.requiredStyle) == kind.requiredStyle;
    if (isWanted && !child) child = createChildBar(vantile, kind);

    // A bar that the user is holding sends a last request when it goes, of which the owner is notified.
    if (!isWanted && child) callForeign(vantile, [&] { std::exchange(child, {}).destroyWindow(); });
  }
}

bool hasSpaceForChildBar(const VnInstance& vantile, int direction) {
  const auto* const bars = vantile.state.find<ChildBars>();
  if (direction == SB_HORZ) return childBarOf(vantile, ChildBar::left) && bars->hasHorizontalSpace;
  return childBarOf(vantile, ChildBar::vertical) && bars->hasVerticalSpace;
}

void reserveSpaceForChildBar(VnInstance& vantile, int direction, bool isReserved) {
  ChildBars& bars = vantile.state.get<ChildBars>();
  (direction == SB_HORZ ? bars.hasHorizontalSpace : bars.hasVerticalSpace) = isReserved;
}

}  // namespace vn
