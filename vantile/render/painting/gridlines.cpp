#include "vantile/render/painting/gridlines.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <utility>
#include <vector>

#include "vantile/crosstab/headers.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/texts/repeatedvalues.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

// Lines are black on paper. On the screen they are grey, and darker if the rows have that same grey.
Color gridLineColor(const PaintContext& context, long row) {
  if (context.target.scale.printing && context.target.mode != Target::preview) return 0;

  context.evaluation.moveTo(row);
  const int detailColor = evalInt(context.vantile.detail.color, context.evaluation, transparentColor);
  const Color background = resolveColor(detailColor & transparentColor ? context.vantile.color : detailColor);
  const Color grey = getSysColor(COLOR_BTNFACE);
  return background == grey ? getSysColor(COLOR_BTNSHADOW) : grey;
}

class GridLinePainter {
 public:
  // `columns` are in device coordinates, and there is at least one.
  GridLinePainter(PaintContext& context, const PageGeometry& geometry, std::vector<GridColumn> columns);

  void paintHeaderLines();
  void paintHorizontalLines(std::vector<PlacedBand> bands);
  void paintVerticalLines(const std::vector<PlacedBand>& bands);

 private:
  // Outside a window the grid also has lines along its top and left edges.
  bool hasOuterFrame() const { return context_.target.mode != Target::screen || context_.target.isNested; }
  int lineXBefore(const GridColumn& column) const { return column.left - gap_ + gap_ / 2 - 1; }
  int lineXAfter(const GridColumn& column) const { return column.right() + gap_ / 2 - 1; }

  void drawLine(const Rect& line, const Rect& clip);
  void drawLeftFrame(int top, int bottom, const Rect& clip);
  void drawFullLine(int y, const Rect& clip);
  void drawColumnLines(int top, int bottom, const Rect& clip);
  void drawLineAcross(const GridColumn& column, int y, const Rect& clip);
  void drawLineAboveBand(int y, const PlacedBand& above, const PlacedBand& below);
  bool endsUpperHeading(std::size_t index, std::size_t level) const;
  void paintUpperHeaderLines(const PlacedBand& header, std::size_t position);

  PaintContext& context_;
  const PageGeometry& geometry_;
  RepeatedValues repeatedValues_;
  const int gap_;
  const Color color_;

  const std::vector<GridColumn> columns_;

  // The extent of the lines across all columns.
  const int left_;
  int right_ = 0;
};

GridLinePainter::GridLinePainter(PaintContext& context, const PageGeometry& geometry, std::vector<GridColumn> columns)
    : context_(context),
      geometry_(geometry),
      repeatedValues_(context.vantile),
      gap_(gapBetweenColumns(context.target.scale)),
      color_(gridLineColor(context, geometry.visibleRows().first)),
      columns_(std::move(columns)),
      left_(std::max(columns_.front().left - gap_, geometry.viewport().deviceRect.left)) {
  const int end = geometry.viewport().deviceRect.right;
  for (const GridColumn& column : columns_) {
    if (column.left < end) right_ = std::min(lineXAfter(column) + 1, end);
  }
}

void GridLinePainter::drawLine(const Rect& line, const Rect& clip) {
  const Rect visible = line.intersectRect(clip);
  if (!visible.isRectEmpty() && context_.dirtyRegion.rectInRegion(visible)) context_.dc.fillRect(visible, color_);
}

void GridLinePainter::drawLeftFrame(int top, int bottom, const Rect& clip) {
  if (hasOuterFrame()) drawLine({left_, top, left_ + 1, bottom}, clip);
}

void GridLinePainter::drawFullLine(int y, const Rect& clip) { drawLine({left_, y, right_, y + 1}, clip); }

void GridLinePainter::drawColumnLines(int top, int bottom, const Rect& clip) {
  for (const GridColumn& column : columns_) {
    const int x = lineXAfter(column);
    drawLine({x, top, x + 1, bottom}, clip);
  }
  drawLeftFrame(top, bottom, clip);
}

void GridLinePainter::drawLineAcross(const GridColumn& column, int y, const Rect& clip) {
  drawLine({lineXBefore(column), y, lineXAfter(column) + 1, y + 1}, clip);
}

// The line is left out between a value and the empty cell in which its repetition is suppressed.
void GridLinePainter::drawLineAboveBand(int y, const PlacedBand& above, const PlacedBand& below) {
  if (below.band->kind == VnBand::detail) {
    context_.evaluation.moveTo(below.row);
    repeatedValues_.compareWithPreviousRow(context_.evaluation);
  } else {
    // The headings of outer groups go on beside a crosstab's subtotal. Its own label joins the heading of the rows above it.
    repeatedValues_.suppressFirst(std::size_t(below.band->index) + (above.band->kind == VnBand::detail));
  }
  for (const GridColumn& column : columns_) {
    if (!repeatedValues_.isSuppressed(*column.object)) drawLineAcross(column, y, geometry_.rowsArea());
  }
}

// Between the first and the last header band, neighbouring columns share one heading. A computed field has its own, and so has each sheet.
// In a crosstab, so has each row column and each header of the band's level.
bool GridLinePainter::endsUpperHeading(std::size_t index, std::size_t level) const {
  if (index + 1 == columns_.size()) return true;

  const bool isLastOnSheet = context_.target.hasSheets() && columns_[index + 1].left >= geometry_.viewport().deviceRect.right;
  const auto* const left = cast<VnColumnObject>(columns_[index].object);
  const auto* const right = cast<VnColumnObject>(columns_[index + 1].object);
  if (isLastOnSheet || !left || !right) return true;

  const auto* const shape = primaryVantile(context_.vantile).state.find<crosstab::TableShape>();
  return shape && !shape->standUnderOneHeader(left->column.value, right->column.value, level);
}

// Paints the lines inside and below a header band that is not the last. The heading of a computed field is divided only once.
void GridLinePainter::paintUpperHeaderLines(const PlacedBand& header, std::size_t position) {
  const bool isFirst = position == 0;
  const Rect& clip = geometry_.viewport().deviceRect;
  const int bottom = header.rect.bottom + gapBelowHeader;
  for (std::size_t index = 0; index < columns_.size(); index++) {
    const GridColumn& column = columns_[index];
    if (isFirst || endsUpperHeading(index, position - 1))
      drawLine({lineXAfter(column), header.rect.top, lineXAfter(column) + 1, bottom}, clip);
    if (isFirst || column.object->type != VnObjectType::compute) drawLineAcross(column, bottom - 1, clip);
  }
  drawLeftFrame(header.rect.top, bottom, clip);
}

void GridLinePainter::paintHeaderLines() {
  const Rect& deviceRect = geometry_.viewport().deviceRect;
  const int bottom = geometry_.rowsArea().top;
  if (bottom <= deviceRect.top + gapBelowHeader) return;

  const std::vector<PlacedBand> headers = geometry_.headers();
  for (std::size_t index = 0; index + 1 < headers.size(); index++) paintUpperHeaderLines(headers[index], index);
  drawColumnLines(headers.back().rect.top, bottom, deviceRect);
  drawFullLine(bottom - 1, deviceRect);
  if (hasOuterFrame() || headers.size() > 1) drawFullLine(deviceRect.top, deviceRect);
}

// Every band but the outermost group header has a line on its last row of pixels. A group band that is one unit high has none.
void GridLinePainter::paintHorizontalLines(std::vector<PlacedBand> bands) {
  const auto isGroupBand = [](const VnBand& band) { return band.kind == VnBand::groupHeader || band.kind == VnBand::groupTrailer; };
  std::erase_if(bands, [&](const PlacedBand& placed) { return isGroupBand(*placed.band) && placed.band->height <= 1; });

  const bool isCrosstab = context_.vantile.processing == crosstabStyle;
  const auto holdsRowHeadings = [&](const VnBand& band) {
    return band.kind == VnBand::detail || (isCrosstab && band.kind == VnBand::groupTrailer);
  };
  for (std::size_t i = 0; i < bands.size(); i++) {
    const VnBand& band = *bands[i].band;
    const int y = bands[i].rect.bottom - 1;
    const bool isBetweenRows = i + 1 < bands.size() && holdsRowHeadings(band) && holdsRowHeadings(*bands[i + 1].band);
    const bool isOutermostHeader = band.kind == VnBand::groupHeader && &band == &context_.vantile.groups.front()->header;

    if (isBetweenRows && repeatedValues_.isEnabled()) {
      drawLineAboveBand(y, bands[i], bands[i + 1]);
    } else if (!isOutermostHeader) {
      drawFullLine(y, geometry_.rowsArea());
    }
  }
}

// Each run of adjacent bands gets continuous lines. The unused rest of a page interrupts them.
void GridLinePainter::paintVerticalLines(const std::vector<PlacedBand>& bands) {
  std::size_t first = 0;
  while (first < bands.size()) {
    std::size_t last = first;
    while (last + 1 < bands.size() && bands[last + 1].rect.top == bands[last].rect.bottom) last++;
    drawColumnLines(bands[first].rect.top, bands[last].rect.bottom, geometry_.rowsArea());
    first = last + 1;
  }
}

}  // namespace

void paintGridLines(PaintContext& context, const PageGeometry& geometry, std::span<const PlacedBand> rowBands) {
  if (!showsGridLines(context.vantile, context.target)) return;
  std::vector<GridColumn> columns = gridColumnsOf(context.vantile, context.target);
  const Viewport& viewport = geometry.viewport();
  for (GridColumn& column : columns) column.left += viewport.deviceRect.left - viewport.scrollX;
  std::erase_if(columns,
                [&](const GridColumn& column) { return !column.takesUpSpace() || !isOnStrip(context, column.left, column.right()); });
  if (columns.empty()) return;

  std::vector<PlacedBand> bands;
  std::ranges::copy_if(rowBands, std::back_inserter(bands), [](const PlacedBand& placed) { return placed.rect.height() > 0; });

  context.dc.selectClipRgn(context.dirtyRegion);
  GridLinePainter painter(context, geometry, std::move(columns));
  painter.paintHeaderLines();
  painter.paintHorizontalLines(bands);
  painter.paintVerticalLines(bands);
}

}  // namespace vn
