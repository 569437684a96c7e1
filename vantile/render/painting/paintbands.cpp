#include "vantile/render/painting/paintbands.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <vector>

#include "vantile/expr/attributes.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/appearance/dropdownrects.h"
#include "vantile/render/appearance/markrects.h"
#include "vantile/render/layout/labels.h"
#include "vantile/render/layout/objectplacer.h"
#include "vantile/render/layout/pageposition.h"
#include "vantile/render/painting/gridlines.h"
#include "vantile/render/painting/painters.h"
#include "vantile/render/texts/repeatedvalues.h"

namespace vn {

using namespace platform;

namespace {

// The border of an object that fills its band reaches this many pixels beyond the band: in a window only into the band above, and on paper
// on each side.
constexpr int borderOverhang = 1;

class BandPainter {
 public:
  BandPainter(PaintContext& context, const PageGeometry& geometry)
      : context_(context), vantile_(context.vantile), geometry_(geometry), repeatedValues_(context.vantile) {}

  void paintAll();

 private:
  void paintLayer(VnBand* band);
  void paintBand(const PlacedBand& placed, const Rect& bounds);
  bool needsPageSeparator(const PlacedBand& placed) const;
  void paintPageSeparator(int y);
  void fillBackground(const PlacedBand& placed);
  bool startsPageOrGroup(long row) const;
  void paintLabels(const PlacedBand& sheet, const Region& clip);
  void paintObjects(const PlacedBand& placed);
  int endOfText(const PlacedBand& placed) const;
  void paintObject(const PlacedBand& placed, const VnObject& object, BandObjects& objects);

  PaintContext& context_;
  VnInstance& vantile_;
  const PageGeometry& geometry_;
  RepeatedValues repeatedValues_;
};

void BandPainter::paintAll() {
  const Rect& deviceRect = geometry_.viewport().deviceRect;

  // In a window a nested report may be far taller than the screen.
  const Rect dirty = context_.dirtyRegion.getRgnBox();
  const std::vector<PlacedBand> rowBands = context_.target.isNested
                                               ? geometry_.rowBandsBetween(dirty.top - borderOverhang, dirty.bottom + borderOverhang)
                                               : geometry_.rowBands();

  paintLayer(vantile_.background.get());
  for (const PlacedBand& header : geometry_.headers()) paintBand(header, deviceRect);
  for (const PlacedBand& placed : rowBands) {
    if (needsPageSeparator(placed)) paintPageSeparator(placed.rect.top);
    paintBand(placed, geometry_.rowsArea());
  }
  paintBand(geometry_.footer(), deviceRect);
  paintGridLines(context_, geometry_, rowBands);
  paintLayer(vantile_.foreground.get());
}

void BandPainter::paintLayer(VnBand* band) {
  if (band) paintBand(geometry_.layer(*band), geometry_.viewport().deviceRect);
}

void BandPainter::paintBand(const PlacedBand& placed, const Rect& bounds) {
  Rect visible = placed.rect.intersectRect(bounds);
  if (visible.isRectEmpty()) return;
  context_.bandArea = visible;
  if (!isOnPaper(context_)) visible.top -= borderOverhang;
  if (!context_.dirtyRegion.rectInRegion(visible)) return;

  Region clip(visible);
  clip &= context_.dirtyRegion;
  if (isOnPaper(context_)) clip = clip.getRgnBox().inflateRect(borderOverhang, borderOverhang);
  context_.dc.selectClipRgn(clip);

  context_.evaluation.moveTo(placed.row);
  fillBackground(placed);
  if (isLabelBand(vantile_, *placed.band))
    paintLabels(placed, clip);
  else
    paintObjects(placed);
}

// Draws the outlines of all labels of a sheet whose detail band begins at `origin`.
void paintLabelOutlines(PaintContext& context, Point origin) {
  const VnLabel& label = context.vantile.label;
  const Scale& scale = context.target.scale;
  const int sheetBottom = origin.y + bandHeight(context.vantile.detail, scale);
  Dc& dc = context.dc;
  dc.selectObject(blackPen);
  dc.selectObject(nullBrush);

  for (long index = 0; index < context.vantile.rowsPerDetail; index++) {
    Rect rect = labelRect(label, index, scale).offsetRect(origin.x, origin.y);
    rect.bottom = std::min(rect.bottom, sheetBottom);
    if (!context.dirtyRegion.rectInRegion(rect)) continue;

    if (label.shape == LabelShape::oval)
      dc.ellipse(rect);
    else if (label.shape == LabelShape::rectangle)
      dc.rectangle(rect);
    else
      dc.roundRect(rect, scale.toPixelsX(label.ellipseWidth), scale.toPixelsY(label.ellipseHeight));
  }
}

// Each label is painted as if it were a detail band with a single row. A text that overflows its object must not reach the next label.
void BandPainter::paintLabels(const PlacedBand& sheet, const Region& clip) {
  const Point origin{sheet.rect.left - geometry_.viewport().scrollX, sheet.rect.top};
  for (long row = sheet.row; row < sheet.endRow; row++) {
    const Rect label = labelRect(vantile_.label, row - sheet.row, context_.target.scale);
    Region labelClip(label.offsetRect(origin.x, origin.y).inflateRect(borderOverhang, borderOverhang));
    labelClip &= clip;
    context_.dc.selectClipRgn(labelClip);

    context_.evaluation.moveTo(row);
    paintObjects({sheet.band, label.offsetRect(sheet.rect.left, sheet.rect.top), row, row + 1});
  }
  context_.dc.selectClipRgn(clip);
  if (context_.target.mode == Target::preview) paintLabelOutlines(context_, origin);
}

// A window with groups marks the start of each page above the outermost group header.
bool BandPainter::needsPageSeparator(const PlacedBand& placed) const {
  const bool isOutermostHeader = placed.band->kind == VnBand::groupHeader && placed.band == &vantile_.groups.front()->header;
  return isOutermostHeader && context_.target.mode == Target::screen && !context_.target.isNested &&
         placed.row != geometry_.visibleRows().first && geometry_.layout().pageOf(placed.row).firstRow == placed.row;
}

void BandPainter::paintPageSeparator(int y) {
  const Rect area = geometry_.rowsArea();
  const Color background = resolveColor(vantile_.color);

  // The fallback is used where the preferred color would be invisible on the background.
  const auto drawLine = [&](int lineY, int preferred, int fallback) {
    const Rect line = Rect{area.left, lineY, area.right, lineY + 1}.intersectRect(area);
    context_.dc.fillRect(line, getSysColor(getSysColor(preferred) == background ? fallback : preferred));
  };
  context_.dc.selectClipRgn(context_.dirtyRegion);
  drawLine(y - 2, COLOR_3DLIGHT, COLOR_BTNHIGHLIGHT);
  drawLine(y - 1, COLOR_BTNSHADOW, COLOR_3DDKSHADOW);
}

void BandPainter::fillBackground(const PlacedBand& placed) {
  if (context_.target.hasSheets()) return;

  const bool isSingleRow = placed.band->kind == VnBand::detail && vantile_.rowsPerDetail <= 1;
  if (isSingleRow && isSelected(context_, placed.row)) return context_.dc.fillRect(placed.rect, getSysColor(COLOR_HIGHLIGHT));

  const int color = evalInt(placed.band->color, context_.evaluation, transparentColor);
  if (!(color & transparentColor)) context_.dc.fillRect(placed.rect, resolveColor(color));
}

bool BandPainter::startsPageOrGroup(long row) const {
  return row == geometry_.visibleRows().first || std::size_t(geometry_.layout().firstHeaderLevel(row)) < vantile_.groups.size();
}

void BandPainter::paintObjects(const PlacedBand& placed) {
  if (placed.band->objects.empty()) return;

  const std::shared_ptr<BandObjects> objects = bandObjectsOf(vantile_, *placed.band, context_.target);
  const PagePosition position = placed.band->kind == VnBand::detail ? geometry_.layout().positionOf(placed.row) : PagePosition{};
  objects->placer.placeObjects(context_.evaluation, placed.endRow, position);
  context_.deviceOrigin = {.y = position.y - placed.rect.top, .pageHeight = position.pageHeight, .bandTop = placed.rect.top};

  if (repeatedValues_.isEnabled() && placed.band->kind == VnBand::detail) {
    if (startsPageOrGroup(placed.row)) {
      repeatedValues_.suppressNothing();
    } else {
      repeatedValues_.compareWithPreviousRow(context_.evaluation);
    }
  }

  for (const auto& object : placed.band->objects) paintObject(placed, *object, *objects);
}

bool paintsOutsideRect(const VnObject& object) {
  const auto* const column = cast<VnColumnObject>(&object);
  return (object.type == VnObjectType::report) || (column && (hasMarks(object) || dropDownOptionsOf(column->style).isDropDown));
}

// The position on the device where the strip or the nested report ends.
int BandPainter::endOfText(const PlacedBand& placed) const {
  const Target& target = context_.target;
  int end = context_.reportRight;
  if (target.reportWidth > 0) end = std::min(end, placed.rect.left + target.reportWidth);
  if (!target.stripLefts.empty()) end = std::min(end, target.margins.left + target.stripWidth);
  return end;
}

void BandPainter::paintObject(const PlacedBand& placed, const VnObject& object, BandObjects& objects) {
  const Painter paint = painterOf(object.type);
  if (!paint) return;
  if (object.hideSnaked && geometry_.viewport().newspaperColumn > 0) return;
  if (placed.band->kind == VnBand::detail && repeatedValues_.isSuppressed(object)) return;

  // The last line may have fewer rows than the band has space for.
  const long row = dataRowOf(object, placed.row);
  if (row >= placed.endRow) return;
  Evaluation& evaluation = context_.evaluation;
  if (row != evaluation.row()) evaluation.moveTo(row);

  // Only the rectangle and the border are evaluated before it is known that the object is dirty.
  // That test is useless for nested grids, rotated text, marks of a fixed size and the box of a drop-down cell, which can reach beyond
  // their rectangle.
  const Appearance& frame = objects.appearances.frameOf(object, evaluation);
  if (frame.isHidden) return;
  std::optional<Rect> inBand = objects.placer.rectOf(object, frame);
  if (isLabelBand(vantile_, *placed.band)) inBand = cutToLabel(object, *inBand, vantile_.label, context_.target.scale);
  if (!inBand) return;

  const Rect rect = object.sizeToDisplay ? geometry_.viewport().deviceRect : geometry_.toDevice(*inBand, placed);

  // Each object of a nested report is tested by itself.
  const bool isOnEachStrip = object.type == VnObjectType::report || object.sizeToDisplay;
  if (!isOnEachStrip && !isOnStrip(context_, rect.left, rect.right)) return;

  const bool mayLeaveRect = frame.font.logFont().escapement != 0 || paintsOutsideRect(object);
  if (!mayLeaveRect && !context_.dirtyRegion.rectInRegion(paintedBounds(frame, rect, context_.target.scale))) return;
  if (!objects.placer.isVisible(object, evaluation)) return;

  const Appearance& appearance = objects.appearances.of(object, evaluation);
  const bool hasTextOnStripBefore =
      context_.strip > 0 && showsText(object) && context_.target.stripAt(positionOnPage(context_, rect.left)) < context_.strip;
  if (hasTextOnStripBefore) {
    if (appearance.opaque) context_.dc.fillRect(rect, appearance.background);
    return drawBorder(context_.dc, context_.target.scale, rect, appearance.border);
  }
  context_.endOfText = endOfText(placed);
  paint(context_, object, appearance, rect);
}

}  // namespace

void paintBands(PaintContext& context, const Layout& layout, const Viewport& viewport) {
  const PageGeometry geometry(context.vantile, context.view, context.target, layout, viewport);
  const auto savedDc = context.dc.saveDC();

  // Aggregates "for page" cover the page being painted. Afterwards they cover the rows of the window again, even if this was a printout.
  const auto [windowFirst, windowEnd] = context.view.pageRows();
  const bool showsWholePage = context.target.hasSheets() && !context.target.isNested;
  setRowsOfPage(context.view, showsWholePage ? layout.rowsStartingFrom(viewport.scrollY) : geometry.visibleRows());
  BandPainter(context, geometry).paintAll();
  setRowsOfPage(context.view, {windowFirst, windowEnd});
}

}  // namespace vn
