#include "vantile/render/gridlines.h"

#include "vantile/expr/attributes.h"
#include "vantile/render/repeats.h"

namespace vn {

bool showsGridLines(const VnInstance& vantile, const Target& target) {
  enum { always, never, onScreen, onPaper };
  const bool isPage = target.mode == Target::paper || target.mode == Target::preview;
  return vantile.gridLines == always || vantile.gridLines == (isPage ? onPaper : onScreen);
}

namespace {

Color lineColor(const Painting& painting) {
  if (painting.target.scale.printing) return 0;
  const int given = evalInt(painting.vantile.detail.color, painting.at, transparentColor);
  const Color face = getSysColor(COLOR_BTNFACE), below = resolveColor(given & transparentColor ? painting.vantile.color : given);
  return below == face ? getSysColor(COLOR_BTNSHADOW) : face;
}

}  // namespace

GridLines::GridLines(Painting& painting, const Scene& scene) : painting_(painting), scene_(scene) {
  if (!showsGridLines(painting.vantile, painting.target)) return;
  columns_ = gridColumnsOf(painting.vantile, painting.target);
  std::erase_if(columns_, [](const GridColumn& column) { return column.isHidden || column.width <= 0; });
  if (columns_.empty()) return;
  const Rect& window = scene.sight().window;
  const int origin = window.left - scene.sight().left;
  left_ = std::max(origin, window.left);
  gap_ = gapBetweenColumns(painting.target.scale);
  for (GridColumn& column : columns_) {
    column.left += origin;
    if (column.left < window.right) right_ = std::min(endOf(column) + 1, window.right);
  }
  color_ = lineColor(painting);
}

void GridLines::add(const VnBand& band, int top, int bottom, long row) {
  if (!columns_.empty() && bottom > top) strips_.push_back({&band, top, bottom, row});
}

void GridLines::drawLine(const Rect& line, const Rect& inside) {
  const Rect seen = line.intersectRect(inside);
  if (!seen.isRectEmpty() && painting_.due.rectInRegion(seen)) painting_.dc.fillRect(seen, color_);
}

void GridLines::drawBelow(const Strip& strip) {
  const bool isOutermostHeader = strip.band->kind == VnBand::groupHeader && strip.band == &painting_.vantile.groups.front()->header;
  if (!isOutermostHeader) drawLine({left_, strip.bottom - 1, right_, strip.bottom}, scene_.rows());
}

// No line between a value and the room that its repetition leaves empty.
void GridLines::drawBetweenRows(const Strip& strip, long next) {
  Repeats repeats(painting_.vantile);
  painting_.at.moveTo(next);
  repeats.find(painting_.at, false);
  for (const GridColumn& column : columns_) {
    if (repeats.has(*column.object)) continue;
    const int lineBefore = column.left - gap_ + gap_ / 2 - 1;
    drawLine({std::max(lineBefore, left_), strip.bottom - 1, endOf(column) + 1, strip.bottom}, scene_.rows());
  }
}

void GridLines::drawDown(int top, int bottom, const Rect& inside) {
  for (const GridColumn& column : columns_) {
    const int x = endOf(column);
    drawLine({x, top, x + 1, bottom}, inside);
  }
  if (painting_.target.mode != Target::screen) drawLine({left_, top, left_ + 1, bottom}, inside);
}

void GridLines::draw() {
  if (columns_.empty()) return;
  painting_.dc.selectClipRgn(painting_.due);
  const Rect& window = scene_.sight().window;
  const Rect rows = scene_.rows();
  if (rows.top > window.top + 1) {
    drawDown(window.top, rows.top, window);
    drawLine({left_, rows.top - 1, right_, rows.top}, window);
    if (painting_.target.mode != Target::screen) drawLine({left_, window.top, right_, window.top + 1}, window);
  }

  const bool mayRepeat = Repeats(painting_.vantile).areWanted();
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
    drawDown(strips_[i].top, strips_[end - 1].bottom, rows);
  }
}

}  // namespace vn
