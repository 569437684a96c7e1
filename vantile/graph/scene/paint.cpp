#include "vantile/graph/scene/paint.h"

#include <cstdint>

#include "platform/draw/dc.h"

namespace vn::graph {

namespace {

constexpr int lineStyleOf(int lineType) { return lineType & 0xFF; }
constexpr int lineWidthOf(int lineType) { return std::int8_t(lineType >> 8); }

// Neighbors in the palette get different hatches.
int patternInsteadOf(Color color) {
  constexpr int paletteSize = 14;
  constexpr int hatchCount = 6;
  for (int position = 0; position < paletteSize; position++) {
    if (paletteColor(position) == color) return position % hatchCount + 1;
  }
  return int(color & 1) + 1;
}

Brush monochromeBrush(const Paint& paint) {
  const int pattern = paint.fill.pattern;
  const ColorCode code = pattern != 0 ? paint.fill.background : paint.color();
  if (isTransparent(code) || paintColor(code) == platform::whiteColor) return platform::whiteBrush;
  return patternBrush(pattern != 0 ? pattern : patternInsteadOf(paintColor(code)), platform::blackColor);
}

Brush colorBrush(const Paint& paint) {
  if (paint.fill.pattern != 0) return patternBrush(paint.fill.pattern, paintColor(paint.fill.background));
  return isTransparent(paint.color()) ? platform::nullBrush : Brush(paintColor(paint.color()));
}

}  // namespace

Brush patternBrush(int pattern, Color color) { return pattern == 0 ? Brush(color) : Brush::hatch(std::int16_t(pattern) - 1, color); }

bool isVisibleLine(int lineType) { return lineStyleOf(lineType) != BGR_LINE_NONE && lineStyleOf(lineType) != BGR_NOTHING; }

Color lineColorOn(const Device& device, const Paint& paint) { return device.monochrome ? platform::blackColor : paintColor(paint.color()); }

void selectLinePaint(Dc& dc, const Paint& paint) {
  if (!isVisibleLine(paint.lineType) || isTransparent(paint.color())) return dc.selectObject(platform::nullPen);

  // The line styles have the numbers of the pen styles.
  const int style = lineStyleOf(paint.lineType) < BGR_LINE_NONE ? lineStyleOf(paint.lineType) : int{BGR_LINE_SOLID};
  dc.selectObject(Pen{style, lineWidthOf(paint.lineType), lineColorOn(dc.device(), paint)});
  dc.setBkMode(platform::TRANSPARENT);
}

void selectAreaPaint(Dc& dc, const Paint& paint) {
  const bool isHatched = dc.device().monochrome && !paint.isBehindText;
  dc.selectObject(isHatched ? monochromeBrush(paint) : colorBrush(paint));
  dc.selectObject(isTransparent(paint.fill.background) ? platform::nullPen : Pen{.color = paintColor(paint.fill.background)});

  // The background of the Dc shows between the lines of a hatch.
  dc.setBkColor(isHatched ? platform::whiteColor : paintColor(paint.color()));
  dc.setBkMode(isTransparent(paint.color()) ? platform::TRANSPARENT : platform::OPAQUE);
}

}  // namespace vn::graph
