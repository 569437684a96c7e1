#pragma once
// The panes of a control's text: the body, the header and the footer. Messages for text and formats go to the one to which the engine
// routes them.

#include "richtext/control/control.h"

namespace richtext::control {

// Returns the header and the footer window, which are both "no window" in a control without them.
Panes panesOf(const Control& control);

// Returns the engine window of the body, the header or the footer, whichever receives the messages for text.
Window activePaneWindow(const Control& control);

// Gives the focus to the pane that the user sees, and leaves the route as it is.
void focusText(const Control& control);

// A script may have left the route at a pane that is hidden. This directs it to the one in which the user works.
void routeToShownPane(const Control& control);

// Directs the messages for text and formats to a pane while the object lives.
class Routed {
 public:
  Routed(Window engine, Pane pane) : engine_(engine), previous_(send(engine, msg::routeTo, pane)) {}
  ~Routed() { send(engine_, msg::routeTo, previous_); }
  Routed(const Routed&) = delete;

 private:
  Window engine_;
  Pane previous_;
};

// Keeps the active pane from being painted while the object lives. Pauses do not nest: the first one that ends turns painting on.
class RedrawPause {
 public:
  explicit RedrawPause(Window engine);
  ~RedrawPause();
  RedrawPause(const RedrawPause&) = delete;

 private:
  Window engine_;
  Pane pane_;
};

}  // namespace richtext::control
