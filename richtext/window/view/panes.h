#pragma once
// The header and the footer of a document. Each is an engine window of its own, a child of the window of the body. They are hidden until
// the window is split; then they cover it, one above the other, and most messages are routed to the one that has the focus.

#include <functional>

#include "richtext/window/engine.h"

namespace richtext {

// Creates the two panes and the split box between them. They last as long as their host.
void createPanes(Engine& host);

// Lets a window without the style hasPanes print and save the header and the footer of a document.
void createHiddenPanes(Engine& host);

// Shows the body again if the window is split.
void endSplit(Engine& host);

// Empties the panes and gives them the settings and the field table of their host. Without panes it does nothing.
void resetPanes(Engine& host);

// Places the panes and the split box in the client area.
void arrangePanes(Engine& host);

// Returns the pane to which messages are routed, or no window if they stay with the body.
Window routedPane(const Engine& host);

// Runs a function while messages stay with the body, and then routes them as before, unless the split has begun or ended meanwhile.
void withoutRoute(Engine& host, const std::function<void()>& function);

// Returns the width of a text that fills the view, with the same margin on both sides. While the window is split, that is the view of the
// panes, and else that of the body.
int visibleWidth(const Engine& engine);

// Returns the pane that gets the focus when the host does.
Window lastActivePane(Engine& host);

// Returns the window that owns the field table: the host of a pane, and any other window itself.
Window fieldOwnerOf(const Engine& engine);

// Takes the border and the scroll bars away if the panes or the preview cover the client area, and otherwise puts them back.
void updateWindowFrame(Engine& engine);

}  // namespace richtext
