#include "richtext/control/bars.h"

#include <algorithm>

namespace richtext::control {
namespace {

struct BarKind {
  Bar bar;
  const char* className;
  int height;
};

// From the top down.
constexpr BarKind barKinds[] = {
    {Bar::iconBar, "KQ80IconBar", 32},
    {Bar::ruler, "KQ80ToolsRuler", 16},
    {Bar::tabBar, "KQ80ToolsTab", 16},
};

void createBar(Control& control, Bar bar) {
  platform::createWindow({.className = std::ranges::find(barKinds, bar, &BarKind::bar)->className,
                          .style = platform::WS_CHILD | platform::WS_VISIBLE | platform::WS_CLIPSIBLINGS,
                          .parent = control.window,
                          .id = int(bar),
                          .instance = control.window.getWindowLong(platform::GWL_HINSTANCE)});
}

}  // namespace

Window barWindow(const Control& control, Bar bar) { return control.window.getDlgItem(int(bar)); }

void showBar(Control& control, Bar bar, bool shows) {
  const Window window = barWindow(control, bar);
  if (bool(window) == shows) return;

  shows ? createBar(control, bar) : window.destroyWindow();
  layOutChildren(control);
}

void layOutChildren(const Control& control) {
  const Rect client = control.window.getClientRect();
  int top = 0;
  for (const BarKind& kind : barKinds) {
    const Window window = barWindow(control, kind.bar);
    if (!window) continue;

    window.moveWindow(0, top, client.width(), kind.height);
    top += kind.height;
  }
  control.engine.moveWindow(0, top, client.width() + 1, std::max(client.height() - top + 1, 0));
}

}  // namespace richtext::control
