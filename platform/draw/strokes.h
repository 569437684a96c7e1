#pragma once
// Works out exactly which pixels make up a line, a frame or the outline of a rounded box. Cairo's own strokes double some pixels and drop
// others, which would break hit tests and inverted outlines. The results are runs of pixels that a Canvas fills as rectangles.

#include <optional>
#include <span>
#include <vector>

#include "platform/draw/device.h"
#include "platform/draw/geometry.h"
#include "platform/draw/style.h"

namespace platform {

// A pen combined with the state of a Dc, which is all that a Canvas needs to know to draw a line.
struct Stroke {
  // In pixels; at least 1.
  int width = 1;

  Color color = blackColor;

  // The lengths of dashes and gaps in turn, beginning with a dash. A solid line has none.
  std::vector<int> dashes{};

  // If this is not set, the gaps stay unchanged.
  std::optional<Color> gapColor{};

  // Whether a wide outline stays inside its box instead of being centered on the edge.
  bool insideFrame = false;

  // Returns the area that is covered when the edge of `box` is drawn with this stroke.
  Rect outerBounds(const Rect& box) const;
};

// The pen's style must not be PS_NULL.
Stroke strokeOf(const Pen& pen, const Device& device, Color backgroundColor, int backgroundMode);

// A horizontal or vertical sequence of pixels that is part of a line.
struct PixelRun {
  Rect pixels;

  // The distance along the line of the run's leftmost or topmost pixel, which determines its place in a dash pattern.
  int phase = 0;

  // How that distance changes from each pixel to the next one to the right or below: 1 or -1.
  int step = 1;
};

// A box with elliptical corners. If the corners are as large as the box, it is an ellipse.
struct RoundedBox {
  // The corner sizes are the diameters of the ellipse; they are limited to the size of the box.
  RoundedBox(const Rect& box, int cornerWidth, int cornerHeight);

  // Returns how many pixels the corners cut off at each end of a row. The top row is 0.
  int inset(int row) const;

  Rect box;
  int cornerWidth = 0;
  int cornerHeight = 0;
};

// Returns the part within `clip` of a line that is one pixel wide. The point `to` is not included.
std::vector<PixelRun> lineRuns(Point from, Point to, const Rect& clip);

// Returns the pixels along the inner edge of `box`. Distances count clockwise from the top left corner.
std::vector<PixelRun> frameRuns(const Rect& box);

// Returns the part within `clip` of the shape's outermost pixels.
std::vector<PixelRun> outlineRuns(const RoundedBox& shape, const Rect& clip);

struct DashedPixels {
  std::vector<Rect> dashes;
  std::vector<Rect> gaps;
};

// Splits the parts of the runs within `clip` according to a pattern like Stroke::dashes.
DashedPixels applyDashes(std::span<const PixelRun> runs, std::span<const int> pattern, const Rect& clip);

}  // namespace platform
