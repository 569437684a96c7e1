#pragma once
// The symbols that mark the items of lines and scatter graphs. They are outlines, so they stay sharp at any size.

#include "platform/draw/bitmap.h"
#include "vantile/record/basetypes.h"

namespace vn::graph {

// Returns false for BGR_MARKER_NONE and for numbers that are no BgrMarker.
bool isVisibleMarker(int marker);

// Draws a visible BgrMarker into a square. This changes the pen and the brush of the Dc.
void drawMarker(Dc& dc, int marker, const Rect& square, Color color);

// Returns the marker on a transparent background, with a margin around its square. Copying this is much faster than drawing the marker.
constexpr int markerStampMargin = 1;
platform::Bitmap makeMarkerStamp(int marker, int size, Color color);

}  // namespace vn::graph
