#pragma once
// The scroll bars of an engine window, which are its own or those of its parent. The vertical bar shows a line's place in the document in
// percent. Normally that is the caret's line, and scrolling moves the caret; with Options::scrollsWithoutCaret it is the first visible
// line.

#include "richtext/window/engine.h"

namespace richtext {

// Gives the window's own scroll bars their ranges.
void setUpScrollBars(Engine& engine);

// Sets the positions of the window's own scroll bars, or asks the parent to set its bars.
void syncScrollBars(Engine& engine);

// Returns whether the user is dragging the thumb, and with it the caret, which the view does not follow before he releases it.
bool isThumbDragged(Engine& engine);

// Paints the box that shows the percentage while the thumb is being dragged.
void paintThumbTip(Engine& engine, Dc& dc);

}  // namespace richtext
