#include "platform/draw/strokes.h"

#include <numeric>

namespace platform {
namespace {

using Wide = __int128;  // products of two distances and a count

std::int64_t divideUp(Wide a, Wide b) { return std::int64_t(a >= 0 ? (a + b - 1) / b : a / b); }

// A line seen along its longer side: `along` counts its pixels, `across` their rows or columns, both away from the first point.
struct Slope {
  std::int64_t length, height;
  std::int64_t across(std::int64_t along) const { return std::int64_t((2 * Wide(along) * height + length) / (2 * length)); }
  std::int64_t firstOf(std::int64_t across) const {
    return std::max<std::int64_t>(0, divideUp((2 * Wide(across) - 1) * length, 2 * Wide(height)));
  }
};

// The part of a run inside, its phase moved along.
std::optional<PixelRun> cut(const PixelRun& run, const Rect& within) {
  const Rect pixels = run.pixels.intersectRect(within);
  if (pixels.isRectEmpty()) return {};
  const int skipped = pixels.left - run.pixels.left + pixels.top - run.pixels.top;
  return PixelRun{pixels, run.phase + run.step * skipped, run.step};
}

}  // namespace

Rect Stroke::outerBounds(const Rect& box) const {
  if (insideFrame) return box;
  const int before = width / 2, behind = width - 1 - before;
  return {box.left - before, box.top - before, box.right + behind, box.bottom + behind};
}

Stroke strokeOf(const Pen& pen, const Device& device, Color background, int mode) {
  static const std::vector<int> dashes[] = {{}, {18, 6}, {3, 3}, {9, 6, 3, 6}, {9, 3, 3, 3, 3, 3}};
  Stroke stroke{.width = std::clamp(pen.width, 1, 0xFFFF), .color = pen.color, .insideFrame = pen.style == PS_INSIDEFRAME};
  const bool isThin = mulDiv(stroke.width, 96, device.logPixelsX) <= 1;  // as a pixel of a screen looks
  if (!isThin || pen.style < PS_DASH || pen.style > PS_DASHDOTDOT) return stroke;
  stroke.dashes = dashes[pen.style];
  for (int& length : stroke.dashes) length = std::max(1, mulDiv(length, device.logPixelsX, 96));
  if (mode == OPAQUE) stroke.gapColor = background;
  return stroke;
}

void appendLineRuns(Point from, Point to, const Rect& within, std::vector<PixelRun>& runs) {
  const std::int64_t dx = std::int64_t(to.x) - from.x, dy = std::int64_t(to.y) - from.y;
  const bool flat = std::abs(dx) >= std::abs(dy);
  const Slope slope = flat ? Slope{std::abs(dx), std::abs(dy)} : Slope{std::abs(dy), std::abs(dx)};
  if (slope.length == 0 || within.isRectEmpty()) return;
  const int step = (flat ? dx : dy) < 0 ? -1 : 1, side = (flat ? dy : dx) < 0 ? -1 : 1;
  const int start = flat ? from.x : from.y, level = flat ? from.y : from.x;

  // Only the part inside is walked: a line may be as long as the numbers go.
  const std::int64_t low = flat ? within.left : within.top, high = flat ? within.right : within.bottom;
  const std::int64_t first = std::max<std::int64_t>(0, step > 0 ? low - start : start - high + 1);
  const std::int64_t end = std::min(slope.length, step > 0 ? high - start : start - low + 1);
  for (std::int64_t along = first; along < end;) {
    const std::int64_t across = slope.across(along);
    const std::int64_t next = slope.height == 0 ? end : std::min(end, std::max(along + 1, slope.firstOf(across + 1)));
    const int a = int(start + step * (step > 0 ? along : next - 1)), length = int(next - along), b = int(level + side * across);
    const PixelRun run{flat ? Rect{a, b, a + length, b + 1} : Rect{b, a, b + 1, a + length}, int(step > 0 ? along : next - 1), step};
    if (const auto inside = cut(run, within)) runs.push_back(*inside);
    along = next;
  }
}

void appendFrameRuns(const Rect& box, std::vector<PixelRun>& runs) {
  const int width = box.width(), height = box.height(), right = box.right - 1, bottom = box.bottom - 1;
  runs.push_back({{box.left, box.top, box.right, box.top + 1}, 0, 1});
  if (height > 2) runs.push_back({{right, box.top + 1, box.right, bottom}, width, 1});
  if (height > 1) runs.push_back({{box.left, bottom, box.right, box.bottom}, 2 * width + height - 3, -1});
  if (height > 2 && width > 1) runs.push_back({{box.left, box.top + 1, box.left + 1, bottom}, 2 * width + 2 * height - 5, -1});
}

RoundedBox::RoundedBox(const Rect& box, int cornerWidth, int cornerHeight)
    : box(box), cornerWidth(std::clamp(cornerWidth, 0, box.width())), cornerHeight(std::clamp(cornerHeight, 0, box.height())) {}

int RoundedBox::inset(int row) const {
  const double fromCentre = cornerHeight / 2.0 - std::min(row, box.height() - 1 - row) - 0.5;
  if (fromCentre <= 0) return 0;
  const double part = fromCentre / (cornerHeight / 2.0);
  const int pixels = int(std::floor(cornerWidth / 2.0 * (1 - std::sqrt(1 - part * part)) + 0.5));
  return std::min(pixels, (box.width() - 1) / 2);
}

void appendOutlineRuns(const RoundedBox& shape, const Rect& within, std::vector<PixelRun>& runs) {
  const Rect& box = shape.box;
  const int width = box.width(), height = box.height(), half = (width + 1) / 2;
  const auto end = [&](int row) { return row < 0 || row >= height ? half : shape.inset(row); };
  const int last = std::min(box.bottom, within.bottom) - box.top;
  for (int row = std::max(0, within.top - box.top); row < last; row++) {
    const int begin = shape.inset(row);
    const int stop = std::min(half, std::max({begin + 1, end(row - 1), end(row + 1)}));
    // Both sides count from the middle of the top, so that every part of the outline is the same whenever it is painted.
    const bool upper = row < height / 2;
    const int outermost = upper ? half - 1 - begin + row : half - 1 + row + begin, step = upper ? 1 : -1;
    const int y = box.top + row;
    const PixelRun left{{box.left + begin, y, box.left + stop, y + 1}, outermost, -step};
    const PixelRun right{{box.right - stop, y, box.right - begin, y + 1}, outermost - step * (stop - begin - 1), step};
    for (const PixelRun& run : {left, right}) {
      if (const auto inside = cut(run, within)) runs.push_back(*inside);
    }
  }
}

void applyDashes(std::span<const PixelRun> runs, std::span<const int> dashes, const Rect& within, std::vector<Rect>& drawn,
                 std::vector<Rect>& gaps) {
  const int period = std::accumulate(dashes.begin(), dashes.end(), 0);
  for (const PixelRun& whole : runs) {
    const auto run = cut(whole, within);
    if (!run) continue;
    const bool flat = run->pixels.height() == 1;
    const int length = flat ? run->pixels.width() : run->pixels.height();
    for (int at = 0; at < length;) {
      int phase = ((run->phase + run->step * at) % period + period) % period;
      std::size_t part = 0;
      while (phase >= dashes[part]) phase -= dashes[part++];
      const int next = std::min(length, at + (run->step > 0 ? dashes[part] - phase : phase + 1));
      const int left = run->pixels.left, top = run->pixels.top;
      (part % 2 == 0 ? drawn : gaps)
          .push_back(flat ? Rect{left + at, top, left + next, top + 1} : Rect{left, top + at, left + 1, top + next});
      at = next;
    }
  }
}

}  // namespace platform
