#pragma once
// Which pixels lines and round corners take. Hit tests and inverted outlines rest on it, so nothing here is smoothed.

#include <optional>
#include <span>
#include <vector>

#include "platform/draw/device.h"
#include "platform/draw/style.h"

namespace platform {

struct Stroke {  // a pen as it draws; never PS_NULL
  int width = 1;
  Color color = 0;
  std::vector<int> dashes{};  // lengths on and off in turn; none: solid
  std::optional<Color> gapColor{};
  bool insideFrame = false;
  Rect outerBounds(const Rect& box) const;  // what the outline of a rectangle reaches
};
Stroke strokeOf(const Pen& pen, const Device& device, Color background, int mode);

struct PixelRun {  // pixels in a row or column
  Rect pixels;
  int phase = 0, step = 1;  // how far along the line the first one lies, and whether the others lie further or nearer
};
void appendLineRuns(Point from, Point to, const Rect& within, std::vector<PixelRun>& runs);  // without the last point
void appendFrameRuns(const Rect& box, std::vector<PixelRun>& runs);

struct RoundedBox {  // an ellipse when the corners take it all
  Rect box;
  int cornerWidth = 0, cornerHeight = 0;
  RoundedBox(const Rect& box, int cornerWidth, int cornerHeight);
  int inset(int row) const;  // pixels left out at either end of the row
};
void appendOutlineRuns(const RoundedBox& shape, const Rect& within, std::vector<PixelRun>& runs);

// Splits runs into what the pen draws and the gaps between.
void applyDashes(std::span<const PixelRun> runs, std::span<const int> dashes, const Rect& within, std::vector<Rect>& drawn,
                 std::vector<Rect>& gaps);

}  // namespace platform
