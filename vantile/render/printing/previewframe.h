#pragma once
// The frame in which the print preview displays a sheet: the white paper, the line along its margins, and the rulers around it with a
// marker for each margin. All lengths are pixels of the screen, and points are measured from the frame's top left corner.

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"

namespace vn {

inline constexpr int unscaledPreviewZoom = 100;

struct PreviewFrame {
  // The size of the sheet, including a ruler at each edge.
  Size size{};

  // The width of each margin, measured from the edge of the frame.
  Rect margins{};

  // The width of the vertical and the height of the horizontal rulers. Both are 0 without rulers.
  Size rulers{};

  // In percent.
  int zoom = unscaledPreviewZoom;

  // The number of screen pixels that a pixel of the printer takes up.
  double scale = 1;

  // Where the printer's printable area begins on the sheet, in pixels of the printer.
  Point printableOffset{};

  Rect insideMargins() const { return {margins.left, margins.top, size.cx - margins.right, size.cy - margins.bottom}; }

  // These convert to and from the coordinates of the printer's device context.
  Point toPrinter(Point point) const;
  Point fromPrinter(Point point) const;
};

// A zoom of 0 stands for 100 percent.
PreviewFrame previewFrameOf(const Target& paper, bool hasRulers, int zoom);

// Returns the zoom at which the frame would fit into `area` if the rulers were scaled, too. It is 0 unless the frame is too large in both
// directions.
int zoomToFit(const Target& paper, bool hasRulers, Size area);

// Whether the rulers for a definition with these VnUnits count centimetres instead of inches.
bool hasMetricRulers(int units);

struct PreviewFrameStyle {
  bool showsMargins = true;
  bool isMetric = false;
};

// Paints the frame with its top left corner at `origin`.
void paintPreviewFrame(Dc& dc, const PreviewFrame& frame, Point origin, const PreviewFrameStyle& style);

}  // namespace vn
