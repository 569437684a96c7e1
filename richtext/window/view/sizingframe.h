#pragma once
// The sizing frame: an outline with nine handles around the picture that the caret holds, unless the document is read-only. The user drags
// the outer handles to resize or crop the picture, and the middle one to move it against the baseline. The mouse handlers offer each event
// to the frame first, and keep the capture and the focus to themselves. All points are in the client area.

#include <optional>

#include "richtext/window/engine.h"

namespace richtext {

// Returns the frame as it is shown, or nullopt if there is none.
std::optional<Rect> sizingFrameRect(const Engine& engine);

// Draws the frame, and during a drag also the inverted outline that follows the pointer.
void paintSizingFrame(Engine& engine, Dc& dc);

// Returns the cursor for a point within the frame or during a drag, and otherwise nullopt.
std::optional<platform::Cursor> sizingFrameCursor(Engine& engine, Point point);

// Handles a press of the left button, which starts a drag on a handle. Returns false if the point is not within a frame.
bool pressSizingFrame(Engine& engine, Point point);

// These move and release the handle, and return false if none is being dragged. The release changes the picture and notifies the parent.
// A drag ends by itself if the text changes or the caret leaves the picture.
bool dragSizingFrame(Engine& engine, Point point);
bool releaseSizingFrame(Engine& engine);

// Ends a drag without changing the picture.
void cancelSizingFrameDrag(Engine& engine);

}  // namespace richtext
