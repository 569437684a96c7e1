#include "platform/draw/strokes.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <numeric>

#include "platform/draw/lengthunits.h"

namespace platform {
namespace {

constexpr int maxPenWidth = 0xFFFF;

// Returns the lengths of dashes and gaps at the reference resolution, or none for a solid style.
std::vector<int> dashPatternOf(int penStyle) {
  switch (penStyle) {
    case PS_DASH:
      return {18, 6};
    case PS_DOT:
      return {3, 3};
    case PS_DASHDOT:
      return {9, 6, 3, 6};
    case PS_DASHDOTDOT:
      return {9, 3, 3, 3, 3, 3};
    default:
      return {};
  }
}

// Returns the part of a run within `clip`, with its phase adjusted to the new first pixel.
std::optional<PixelRun> clipRun(const PixelRun& run, const Rect& clip) {
  const Rect pixels = run.pixels.intersectRect(clip);
  if (pixels.isRectEmpty()) return std::nullopt;

  const int skippedPixels = (pixels.left - run.pixels.left) + (pixels.top - run.pixels.top);
  return PixelRun{pixels, run.phase + run.step * skippedPixels, run.step};
}

void appendClipped(std::vector<PixelRun>& runs, const PixelRun& run, const Rect& clip) {
  if (const auto clipped = clipRun(run, clip)) runs.push_back(*clipped);
}

// Swaps the two axes.
Point transposed(Point point) { return {point.y, point.x}; }
Rect transposed(const Rect& rect) { return {rect.top, rect.left, rect.bottom, rect.right}; }

// The slope of a line that is at least as wide as it is high. Columns and rows are counted from the line's first pixel, in its direction.
// Both extents can need 32 bits, so their products are computed in 128.
struct ShallowSlope {
  std::int64_t width;
  std::int64_t height;

  // Returns column * height / width, rounded to the nearest row.
  std::int64_t rowAt(std::int64_t column) const { return std::int64_t((2 * __int128(column) * height + width) / (2 * width)); }

  // Returns the first column for which rowAt is greater than `row`.
  std::int64_t endOfRow(std::int64_t row) const {
    if (height == 0) return width;
    const std::int64_t divisor = 2 * height;
    return std::int64_t(((2 * __int128(row) + 1) * width + divisor - 1) / divisor);
  }
};

// Such a line has one pixel in each column, and so one horizontal run in each row.
std::vector<PixelRun> shallowLineRuns(Point from, Point to, const Rect& clip) {
  const ShallowSlope slope{std::abs(std::int64_t(to.x) - from.x), std::abs(std::int64_t(to.y) - from.y)};
  const int stepX = to.x < from.x ? -1 : 1;
  const int stepY = to.y < from.y ? -1 : 1;

  // Only the columns within the clip are visited, because a line may be billions of pixels long.
  const std::int64_t startX = from.x;
  const std::int64_t firstColumn = std::max<std::int64_t>(0, stepX > 0 ? clip.left - startX : startX - clip.right + 1);
  const std::int64_t endColumn = std::min(slope.width, stepX > 0 ? clip.right - startX : startX - clip.left + 1);

  std::vector<PixelRun> runs;
  for (std::int64_t column = firstColumn; column < endColumn;) {
    const std::int64_t row = slope.rowAt(column);
    const std::int64_t runEnd = std::min(endColumn, slope.endOfRow(row));
    const std::int64_t leftmostColumn = stepX > 0 ? column : runEnd - 1;

    const int left = int(startX + stepX * leftmostColumn);
    const int top = int(from.y + stepY * row);
    if (top >= clip.top && top < clip.bottom)
      runs.push_back({{left, top, left + int(runEnd - column), top + 1}, int(leftmostColumn), stepX});
    column = runEnd;
  }
  return runs;
}

// A position within a dash pattern.
struct DashPosition {
  // The index of the dash or gap in the pattern.
  std::size_t segment;

  // The distance from the start of that segment.
  int offset;

  bool isDash() const { return segment % 2 == 0; }
};

DashPosition dashPositionAt(int distance, std::span<const int> pattern, int period) {
  DashPosition position{.segment = 0, .offset = (distance % period + period) % period};
  while (position.offset >= pattern[position.segment]) {
    position.offset -= pattern[position.segment];
    position.segment++;
  }
  return position;
}

}  // namespace

Rect Stroke::outerBounds(const Rect& box) const {
  if (insideFrame) return box;

  // An even width cannot be centered exactly. The extra pixel goes to the left and to the top.
  const int before = width / 2;
  const int after = width - 1 - before;
  return {box.left - before, box.top - before, box.right + after, box.bottom + after};
}

Stroke strokeOf(const Pen& pen, const Device& device, Color backgroundColor, int backgroundMode) {
  Stroke stroke{.width = std::clamp(pen.width, 1, maxPenWidth), .color = pen.color, .insideFrame = pen.style == PS_INSIDEFRAME};

  const bool isAsThinAsScreenPixel = mulDiv(stroke.width, referenceDpi, device.logPixelsX) <= 1;
  if (isAsThinAsScreenPixel) stroke.dashes = dashPatternOf(pen.style);
  if (stroke.dashes.empty()) return stroke;

  for (int& length : stroke.dashes) length = std::max(1, mulDiv(length, device.logPixelsX, referenceDpi));
  if (backgroundMode == OPAQUE) stroke.gapColor = backgroundColor;
  return stroke;
}

RoundedBox::RoundedBox(const Rect& box, int cornerWidth, int cornerHeight)
    : box(box),
      cornerWidth(std::clamp(cornerWidth, 0, std::max(0, box.width()))),
      cornerHeight(std::clamp(cornerHeight, 0, std::max(0, box.height()))) {}

int RoundedBox::inset(int row) const {
  const double radiusX = cornerWidth / 2.0;
  const double radiusY = cornerHeight / 2.0;

  // This is the vertical distance between the middle of the row and the center of the nearest corner's ellipse.
  const double distance = radiusY - std::min(row, box.height() - 1 - row) - 0.5;
  if (distance <= 0) return 0;

  const double sine = distance / radiusY;
  const int pixels = int(std::floor(radiusX * (1 - std::sqrt(1 - sine * sine)) + 0.5));

  // Every row keeps at least one pixel.
  return std::min(pixels, (box.width() - 1) / 2);
}

std::vector<PixelRun> lineRuns(Point from, Point to, const Rect& clip) {
  const bool isShallow = std::abs(std::int64_t(to.x) - from.x) >= std::abs(std::int64_t(to.y) - from.y);
  if (isShallow) return shallowLineRuns(from, to, clip);

  // A steep line is a shallow one with the axes swapped.
  std::vector<PixelRun> runs = shallowLineRuns(transposed(from), transposed(to), transposed(clip));
  for (PixelRun& run : runs) run.pixels = transposed(run.pixels);
  return runs;
}

std::vector<PixelRun> frameRuns(const Rect& box) {
  const int width = box.width();
  const int height = box.height();

  // The corners belong to the top and the bottom side.
  const Rect topSide{box.left, box.top, box.right, box.top + 1};
  const Rect rightSide{box.right - 1, box.top + 1, box.right, box.bottom - 1};
  const Rect bottomSide{box.left, box.bottom - 1, box.right, box.bottom};
  const Rect leftSide{box.left, box.top + 1, box.left + 1, box.bottom - 1};

  // Going clockwise, the bottom and the left side reach their leftmost and topmost pixel last.
  const int endOfRightSide = width + height - 2;
  const int endOfBottomSide = endOfRightSide + width;
  const int endOfLeftSide = endOfBottomSide + height - 2;

  std::vector<PixelRun> runs{{.pixels = topSide, .phase = 0, .step = 1}};
  if (height > 2) runs.push_back({.pixels = rightSide, .phase = width, .step = 1});
  if (height > 1) runs.push_back({.pixels = bottomSide, .phase = endOfBottomSide - 1, .step = -1});
  if (height > 2 && width > 1) runs.push_back({.pixels = leftSide, .phase = endOfLeftSide - 1, .step = -1});
  return runs;
}

std::vector<PixelRun> outlineRuns(const RoundedBox& shape, const Rect& clip) {
  const Rect& box = shape.box;
  const int height = box.height();
  const int halfWidth = (box.width() + 1) / 2;
  const auto insetAt = [&](int row) { return row < 0 || row >= height ? halfWidth : shape.inset(row); };

  std::vector<PixelRun> runs;
  const int endRow = std::min(box.bottom, clip.bottom) - box.top;
  for (int row = std::max(0, clip.top - box.top); row < endRow; row++) {
    // On each side the outline reaches inwards as far as the neighboring rows are inset, so that it has no holes.
    const int outer = shape.inset(row);
    const int inner = std::min(halfWidth, std::max({outer + 1, insetAt(row - 1), insetAt(row + 1)}));

    // Distances count down both sides from the middle of the top. They do not depend on the clip, so a partial repaint has the same dashes.
    const int outwardStep = row < height / 2 ? 1 : -1;
    const int outerPhase = halfWidth - 1 + row - outwardStep * outer;
    const int innerPhase = outerPhase - outwardStep * (inner - outer - 1);

    const int y = box.top + row;
    appendClipped(runs, {{box.left + outer, y, box.left + inner, y + 1}, outerPhase, -outwardStep}, clip);
    appendClipped(runs, {{box.right - inner, y, box.right - outer, y + 1}, innerPhase, outwardStep}, clip);
  }
  return runs;
}

DashedPixels applyDashes(std::span<const PixelRun> runs, std::span<const int> pattern, const Rect& clip) {
  const int period = std::accumulate(pattern.begin(), pattern.end(), 0);

  DashedPixels result;
  for (const PixelRun& unclipped : runs) {
    const auto run = clipRun(unclipped, clip);
    if (!run) continue;

    const auto [left, top, right, bottom] = run->pixels;
    const bool isHorizontal = run->pixels.height() == 1;
    const int length = isHorizontal ? run->pixels.width() : run->pixels.height();
    for (int begin = 0; begin < length;) {
      const DashPosition position = dashPositionAt(run->phase + run->step * begin, pattern, period);
      const int leftInSegment = run->step > 0 ? pattern[position.segment] - position.offset : position.offset + 1;
      const int end = std::min(length, begin + leftInSegment);

      const Rect piece = isHorizontal ? Rect{left + begin, top, left + end, bottom} : Rect{left, top + begin, right, top + end};
      (position.isDash() ? result.dashes : result.gaps).push_back(piece);
      begin = end;
    }
  }
  return result;
}

}  // namespace platform
