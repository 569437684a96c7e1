#pragma once
// The header and the footer of a document. Each is an engine window of its own, a child of the window of the body. They are hidden until
// the window is split; then they cover it, one above the other, and most messages are routed to the one that has the focus.

#include <functional>

#include "richtext/window/engine.h"

namespace richtext {

// Returns whether a child window with this id is a header or a footer.
bool isPaneId(Param id);

// Creates the two panes and the split box between them. They last as long as their host.
void createPanes(Engine& host);

// These cover the body with the panes, and show it again.
void beginSplit(Engine& host);
void endSplit(Engine& host);

// Ends the split, and forgets where the split box was and which pane had the focus.
void resetSplit(Engine& host);

// Places the panes and the split box in the client area.
void arrangePanes(Engine& host);

// Places them where the user has dragged the split box.
void followSplitBox(Engine& host, Window splitBox);

// Routes messages to the pane that has got the focus.
void activatePane(Engine& host, Pane pane, Window window);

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
