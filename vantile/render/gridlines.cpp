#include "vantile/render/gridlines.h"

#include "vantile/expr/attributes.h"
#include "vantile/render/repeatedvalues.h"

namespace vn {

using namespace platform;

bool showsGridLines(const VnInstance& vantile, const Target& target) {
  enum { always, never, onScreen, onPaper };
  const bool isPage = target.mode == Target::paper || target.mode == Target::preview;
  return vantile.gridLines == always || vantile.gridLines == (isPage ? onPaper : onScreen);
}

namespace {

Color lineColor(const PaintContext& painting) {
  if (painting.target.scale.printing) return 0;
  const int given = evalInt(painting.vantile.detail.color, painting.evaluation, transparentColor);
  const Color face = getSysColor(COLOR_BTNFACE), below = resolveColor(given & transparentColor ? painting.vantile.color : given);
  return below == face ? getSysColor(COLOR_BTNSHADOW) : face;
}

}  // namespace

GridLines::GridLines(PaintContext& painting, const PageGeometry& scene) : context_(painting), geometry_(scene) {
  if (!showsGridLines(painting.vantile, painting.target)) return;
  columns_ = gridColumnsOf(painting.vantile, painting.target);
  std::erase_if(columns_, [](const GridColumn& column) { return column.isHidden || column.width <= 0; });
  if (columns_.empty()) return;
  const Rect& window = scene.viewport().deviceRect;
  const int origin = window.left - scene.viewport().scrollX;
  left_ = std::max(origin, window.left);
  gap_ = gapBetweenColumns(painting.target.scale);
  for (GridColumn& column : columns_) {
    column.left += origin;
    if (column.left < window.right) right_ = std::min(lineXOf(column) + 1, window.right);
  }
  color_ = lineColor(painting);
}

void GridLines::addBand(const VnBand& band, int top, int bottom, long row) {
  if (!columns_.empty() && bottom > top) strips_.push_back({&band, top, bottom, row});
}

void GridLines::drawLine(const Rect& line, const Rect& inside) {
  const Rect seen = line.intersectRect(inside);
  if (!seen.isRectEmpty() && context_.dirtyRegion.rectInRegion(seen)) context_.dc.fillRect(seen, color_);
}

void GridLines::drawBelow(const Strip& strip) {
  const bool isOutermostHeader = strip.band->kind == VnBand::groupHeader && strip.band == &context_.vantile.groups.front()->header;
  if (!isOutermostHeader) drawLine({left_, strip.bottom - 1, right_, strip.bottom}, geometry_.rowsArea());
}

// No line between a value and the room that its repetition leaves empty.
void GridLines::drawBetweenRows(const Strip& strip, long next) {
  RepeatedValues repeats(context_.vantile);
  context_.evaluation.moveTo(next);
  repeats.compareWithPreviousRow(context_.evaluation, false);
  for (const GridColumn& column : columns_) {
    if (repeats.isSuppressed(*column.object)) continue;
    const int lineBefore = column.left - gap_ + gap_ / 2 - 1;
    drawLine({std::max(lineBefore, left_), strip.bottom - 1, lineXOf(column) + 1, strip.bottom}, geometry_.rowsArea());
  }
}

void GridLines::drawVerticalLines(int top, int bottom, const Rect& inside) {
  for (const GridColumn& column : columns_) {
    const int x = lineXOf(column);
    drawLine({x, top, x + 1, bottom}, inside);
  }
  if (context_.target.mode != Target::screen) drawLine({left_, top, left_ + 1, bottom}, inside);
}

void GridLines::draw() {
  if (columns_.empty()) return;
  context_.dc.selectClipRgn(context_.dirtyRegion);
  const Rect& window = geometry_.viewport().deviceRect;
  const Rect rows = geometry_.rowsArea();
  if (rows.top > window.top + 1) {
    drawVerticalLines(window.top, rows.top, window);
    drawLine({left_, rows.top - 1, right_, rows.top}, window);
    if (context_.target.mode != Target::screen) drawLine({left_, window.top, right_, window.top + 1}, window);
  }

  const bool mayRepeat = RepeatedValues(context_.vantile).isEnabled();
  for (std::size_t i = 0; i < strips_.size(); i++) {
    const Strip& strip = strips_[i];
    const Strip* next = i + 1 < strips_.size() ? &strips_[i + 1] : nullptr;
    const bool isBetweenRows = next && next->band->kind == VnBand::detail && strip.band->kind == VnBand::detail;
    if (mayRepeat && isBetweenRows)
      drawBetweenRows(strip, next->row);
    else
      drawBelow(strip);
  }
  for (std::size_t i = 0, end; i < strips_.size(); i = end) {  // without a break where strips follow each other
    end = i + 1;
    while (end < strips_.size() && strips_[end].top == strips_[end - 1].bottom) end++;
    drawVerticalLines(strips_[i].top, strips_[end - 1].bottom, rows);
  }
}

}  // namespace vn
