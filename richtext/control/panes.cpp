#include "richtext/control/panes.h"

#include "platform/window/input.h"

namespace richtext::control {

Panes panesOf(const Control& control) {
  Panes panes;
  send(control.engine, msg::panes, &panes);
  return panes;
}

Window activePaneWindow(const Control& control) { return routedWindow(control.engine); }

void focusText(const Control& control) {
  const Window pane = activePaneWindow(control);
  const Routed unchanged(control.engine, send(control.engine, msg::route));
  (pane.isWindowVisible() ? pane : control.engine).setFocus();
}

void routeToShownPane(const Control& control) {
  const Panes panes = panesOf(control);
  const Window focus = platform::getFocus();
  const bool isInFooter = focus == panes.footer || (focus != panes.header && send(control.engine, msg::route) == Pane::footer);
  send(control.engine, msg::routeTo, !panes.header.isWindowVisible() ? Pane::body : isInFooter ? Pane::footer : Pane::header);
}

RedrawPause::RedrawPause(Window engine) : engine_(engine), pane_(send(engine, msg::route)) {
  engine_.sendMessage(platform::WM_SETREDRAW, 0);
}

RedrawPause::~RedrawPause() {
  const Routed routed(engine_, pane_);
  engine_.sendMessage(platform::WM_SETREDRAW, 1);
}

}  // namespace richtext::control
