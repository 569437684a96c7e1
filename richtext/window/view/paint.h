#pragma once
// Paints the view: the background, the visible lines and the selection. The whole view is painted after every change, which is quick enough
// because the work does not depend on the length of the document.

#include "richtext/window/engine.h"

namespace richtext {

// Returns the brush for the background of the window, which the parent may choose.
platform::Brush backgroundBrush(Engine& engine, Dc& dc);

// Paints into a Dc whose coordinates are those of the client area. Only lines that meet the Dc's clip box are painted.
void paintView(Engine& engine, Dc& dc);

// Invalidates the window, or paints at once if a Dc was given with msg::drawInto. Message handlers use repaintView (requests.h) instead.
void invalidateView(Engine& engine);

// The snapshot is what the window shows while it is not redrawn.
void takeSnapshot(Engine& engine);
void dropSnapshot(Engine& engine);

// Returns whether the view is drawn into a Dc that was given with msg::drawInto.
bool drawsIntoOtherDc(Engine& engine);

}  // namespace richtext
