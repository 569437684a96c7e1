#include "richtext/control/operations/bars.h"

#include <algorithm>

#include "richtext/control/messagetable.h"
#include "richtext/control/panes.h"
#include "richtext/control/tools/tools.h"

namespace richtext::control {
namespace {

struct BarKind {
  Bar bar;
  const char* className;
  int height;
  unsigned style = 0;
};

// From the top down.
constexpr BarKind barKinds[] = {
    {Bar::iconBar, iconBarClass, iconBarHeight},
    {Bar::ruler, rulerClass, 16, horizontalRuler},
    {Bar::tabBar, tabBarClass, 16},
};

// An application may create the bars by their class names as soon as the library is loaded.
[[maybe_unused]] const bool toolsRegistered = [] {
  registerTools();
  return true;
}();

void createBar(Control& control, Bar bar) {
  const BarKind& kind = *std::ranges::find(barKinds, bar, &BarKind::bar);
  platform::createWindow({.className = kind.className,
                          .style = platform::WS_CHILD | platform::WS_VISIBLE | platform::WS_CLIPSIBLINGS | kind.style,
                          .parent = control.window,
                          .id = int(bar),
                          .instance = control.window.getWindowLong(platform::GWL_HINSTANCE)});
  refreshBars(control);
}

// ---- Following the caret. A message to a bar that is not shown does nothing.

void showAlignment(Control& control) {
  send(barWindow(control, Bar::iconBar), iconbar::setAlignment, send(control.engine, msg::alignment));
}

void showSpacing(Control& control) { send(barWindow(control, Bar::iconBar), iconbar::setSpacing, send(control.engine, msg::spacing)); }

void showStyleAndColor(Control& control) {
  const Window bar = barWindow(control, Bar::iconBar);
  send(bar, iconbar::setStyle, send(control.engine, msg::style));
  send(bar, iconbar::setColor, Color(send(control.engine, msg::color, indexAtCaret)));
}

void showFont(Control& control) {
  const DescribedFont font = describedFontAtCaret(control);
  send(barWindow(control, Bar::iconBar), iconbar::setFont, font.unit, &font.description);
}

void showFontSize(Control& control) {
  send(barWindow(control, Bar::iconBar), iconbar::showSize, describedFontAtCaret(control).description.size);
}

void showMarkers(const Control& control, const TabList* stops) {
  send(barWindow(control, Bar::tabBar), tabbar::load, /*replaces=*/true, stops);
}

void showDefaultTabs(Control& control) {
  send(barWindow(control, Bar::tabBar), tabbar::setDefaultInterval, send(control.engine, msg::defaultTab));
}

void showScrollPosition(Control& control) {
  const int scrollX = send(activePaneWindow(control), msg::scrollX) - textMargin;
  const Window tabBar = barWindow(control, Bar::tabBar);
  send(tabBar, tabbar::scroll, send(tabBar, tabbar::origin) - scrollX);
  send(barWindow(control, Bar::ruler), ruler::setOrigin, /*repaints=*/true, scrollX);
}

const ListenerTable barListeners{
    {Notification::alignmentChanged, showAlignment},
    {Notification::spacingChanged, showSpacing},
    {Notification::formatChanged, showStyleAndColor},
    {Notification::faceChanged, showFont},
    {Notification::sizeChanged, showFontSize},
    {Notification::tabsChanged, [](Control& control) { showMarkers(control, send(control.engine, msg::notifiedTabs)); }},
    {Notification::documentLoaded, showDefaultTabs},
    {Notification::scrolledX, showScrollPosition},
};

}  // namespace

Window barWindow(const Control& control, Bar bar) { return control.window.getDlgItem(int(bar)); }

void showBar(Control& control, Bar bar, bool shows) {
  const Window window = barWindow(control, bar);
  if (bool(window) == shows) return;

  shows ? createBar(control, bar) : window.destroyWindow();
  layOutChildren(control);
}

void refreshBars(Control& control) {
  const Window iconBar = barWindow(control, Bar::iconBar);
  const Window tabBar = barWindow(control, Bar::tabBar);
  for (const auto show : {showAlignment, showSpacing, showStyleAndColor, showFont, showScrollPosition}) show(control);
  send(iconBar, iconbar::showsMarks.set, send(control.engine, msg::showsMarks.isOn));
  if (iconBar) send(tabBar, tabbar::setNewKind, send(iconBar, iconbar::tabKind));

  const int units = send(control.engine, msg::units);
  send(barWindow(control, Bar::ruler), ruler::setUnits, units);
  send(tabBar, tabbar::setUnits, units);
  showDefaultTabs(control);
  if (TabList stops; send(control.engine, msg::tabs, &stops)) showMarkers(control, &stops);
}

DescribedFont describedFontAtCaret(const Control& control) {
  DescribedFont font{.unit = send(control.engine, msg::fontIsAsDescribed, indexAtCaret) ? screenPixels : printerPixels};
  send(control.engine, font.unit == screenPixels ? msg::screenFont : msg::printerFont, indexAtCaret, &font.description);
  return font;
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
