#pragma once
// The scroll bars of an engine window, which are its own or those of its parent. The vertical bar shows a line's place in the document in
// percent. Normally that is the caret's line, and scrolling moves the caret; with Options::scrollsWithoutCaret it is the first visible
// line.

#include <optional>

#include "richtext/window/engine.h"

namespace richtext {

// Gives the window's own scroll bars their ranges.
void setUpScrollBars(Engine& engine);

// Sets the positions of the window's own scroll bars, or asks the parent to set its bars.
void syncScrollBars(Engine& engine);

// Returns how far the view can be scrolled sideways, which is 22 inches.
int horizontalRange();

// Returns the line for which a position of the vertical thumb stands.
int lineOfThumb(const Engine& engine, int position);

// Has the vertical thumb set again, although its position is the same, because the user may have moved it.
void forgetThumbPosition(Engine& engine);

// While the user drags the vertical thumb, the caret moves with it, but the view does not follow before the release. `caretY` is the place
// of the caret's line in the view, which the end of the drag returns as it was at the beginning, or nullopt if there was no drag.
void beginThumbDrag(Engine& engine, long long caretY);
std::optional<long long> endThumbDrag(Engine& engine);
bool isThumbDragged(Engine& engine);

// The box that shows the percentage while the thumb is being dragged.
void showThumbTip(Engine& engine, int position);
void removeThumbTip(Engine& engine);
void paintThumbTip(Engine& engine, Dc& dc);

}  // namespace richtext
