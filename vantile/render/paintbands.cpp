#include "vantile/render/paintbands.h"

#include "vantile/expr/attributes.h"
#include "vantile/render/border.h"
#include "vantile/render/gridlines.h"
#include "vantile/render/objectplacer.h"
#include "vantile/render/painters/common.h"
#include "vantile/render/repeatedvalues.h"
#include "vantile/rows/ordering/groups.h"

namespace vn {

using namespace platform;

namespace {

struct Arranged {  // the objects of a band on a target
  BandAppearances looks;
  ObjectPlacer places;
  Arranged(const VnInstance& vantile, const VnBand& band, const Target& target)
      : looks(vantile, band, target), places(band, looks, target) {}
};
struct KeptArrangements {  // the last of each mode, from one paint to the next
  struct Kept {
    long definition = -1;
    Scale scale{};
    std::shared_ptr<Arranged> arranged{};
  };
  std::array<Kept, 4> ofMode;
};

std::shared_ptr<Arranged> arrange(const VnInstance& vantile, VnBand& band, const Target& target) {
  auto& kept = band.state.get<KeptArrangements>().ofMode[target.mode];
  const long definition = definitionVersion(vantile);
  if (!kept.arranged || kept.definition != definition || kept.scale != target.scale)
    kept = {definition, target.scale, std::make_shared<Arranged>(vantile, band, target)};
  return kept.arranged;
}

class Bands {
 public:
  Bands(PaintContext& painting, const Layout& layout, const Viewport& sight)
      : painting_(painting),
        layout_(layout),
        sight_(sight),
        scene_(painting.vantile, painting.target, layout, sight),
        gridLines_(painting, scene_),
        repeats_(painting.vantile) {}
  void paint();

 private:
  const Scale& scale() const { return painting_.target.scale; }
  bool showsBackgrounds() const { return painting_.target.mode == Target::screen || painting_.target.mode == Target::picture; }
  void paintFixed(VnBand* band, int top, int bottom, long row);
  void paintRows();
  void paintHeaders(long row);
  void paintTrailers(long row, long end);
  void paintStrip(VnBand& band, int top, int bottom, long row, long end);
  void paintSeparator(int top);
  struct Strip {  // of a band, on the rows up to `end` that stand side by side
    VnBand& band;
    Rect area;
    long row, end;
  };
  void paintBand(const Strip& strip, const Rect& bounds);
  void fillBackground(const Strip& strip);
  bool startsAnew(long row) const;
  void paintObjects(const Strip& strip);
  void paintObject(const Strip& strip, const VnObject& object, Arranged& arranged);

  PaintContext& painting_;
  const Layout& layout_;
  const Viewport& sight_;
  const PageGeometry scene_;
  GridLines gridLines_;
  RepeatedValues repeats_;
};

void Bands::paint() {
  VnInstance& vantile = painting_.vantile;
  const Rect& window = sight_.deviceRect;
  const long first = scene_.firstRow(), last = std::max(scene_.endRow() - 1, -1L);
  painting_.view.setPageRows(std::max(first, 0L), last + 1);

  paintFixed(vantile.background.get(), window.top, window.bottom, last);
  int top = window.top;
  for (const auto& header : vantile.headers) {
    const int bottom = top + scale().toPixelsY(header->height);
    paintFixed(header.get(), top, bottom, first);
    top = bottom + 1;
  }
  paintRows();
  paintFixed(&vantile.footer, scene_.footerTop(), scene_.footerTop() + scale().toPixelsY(vantile.footer.height), last);
  gridLines_.draw();
  paintFixed(vantile.foreground.get(), window.top, window.bottom, last);
}

void Bands::paintFixed(VnBand* band, int top, int bottom, long row) {
  if (band) paintBand({*band, {sight_.deviceRect.left, top, sight_.deviceRect.right, bottom}, row, row + 1}, sight_.deviceRect);
}

void Bands::paintRows() {
  VnInstance& vantile = painting_.vantile;
  for (long row = scene_.firstRow(), next; row >= 0 && row < scene_.endRow(); row = next) {
    next = layout_.firstRowOfNextLine(row);
    paintHeaders(row);
    paintStrip(vantile.detail, scene_.detailTop(row), scene_.detailBottom(row), row, next);
    paintTrailers(row, next);
  }
}

void Bands::paintHeaders(long row) {
  auto& groups = painting_.vantile.groups;
  const std::size_t outermost = std::size_t(layout_.firstHeaderLevel(row));
  if (outermost >= groups.size()) return;
  const int bottom = scene_.detailTop(row);
  if (outermost == 0 && row != scene_.firstRow() && painting_.target.mode == Target::screen && layout_.pageOf(row).firstRow == row)
    paintSeparator(bottom - scene_.heightFrom(0, &VnGroup::header));
  for (std::size_t level = outermost; level < groups.size(); level++)
    paintStrip(groups[level]->header, bottom - scene_.heightFrom(level, &VnGroup::header),
               bottom - scene_.heightFrom(level + 1, &VnGroup::header), row, row + 1);
}

void Bands::paintTrailers(long row, long end) {
  VnInstance& vantile = painting_.vantile;
  const int top = scene_.detailBottom(row);
  int bottom = top;
  if (!vantile.groups.empty() && !painting_.view.criteria) {
    const std::size_t outermost = std::size_t(painting_.view.groups().levelEndingAt(end - 1));
    for (std::size_t level = vantile.groups.size(); level-- > outermost;) {
      const int above = bottom;
      bottom = top + scene_.heightFrom(level, &VnGroup::trailer);
      paintStrip(vantile.groups[level]->trailer, above, bottom, end - 1, end);
    }
  }
  if (end == layout_.rowCount() && !vantile.summary.objects.empty())
    paintStrip(vantile.summary, bottom, bottom + scale().toPixelsY(vantile.summary.height), end - 1, end);
}

void Bands::paintStrip(VnBand& band, int top, int bottom, long row, long end) {
  const Rect rows = scene_.rowsArea();
  gridLines_.addBand(band, top, bottom, row);
  paintBand({band, {rows.left, top, rows.right, bottom}, row, end}, rows);
}

void Bands::paintBand(const Strip& strip, const Rect& bounds) {
  const Rect seen = strip.area.intersectRect(bounds);
  if (seen.isRectEmpty() || !painting_.dirtyRegion.rectInRegion(seen)) return;
  Region clip({seen.left, seen.top - 1, seen.right, seen.bottom});  // a frame around what stands at the top
  clip &= painting_.dirtyRegion;
  painting_.dc.selectClipRgn(clip);
  painting_.evaluation.moveTo(strip.row);
  fillBackground(strip);
  paintObjects(strip);
}

// Between the rows of two pages, which the screen shows without a gap.
void Bands::paintSeparator(int top) {
  const Rect rows = scene_.rowsArea();
  const Color face = resolveColor(painting_.vantile.color);
  const auto drawLine = [&](int y, int color, int otherwise) {
    const Rect line = Rect{rows.left, y, rows.right, y + 1}.intersectRect(rows);
    painting_.dc.fillRect(line, getSysColor(getSysColor(color) == face ? otherwise : color));
  };
  painting_.dc.selectClipRgn(painting_.dirtyRegion);
  drawLine(top - 2, COLOR_3DLIGHT, COLOR_BTNHIGHLIGHT);
  drawLine(top - 1, COLOR_BTNSHADOW, COLOR_3DDKSHADOW);
}

void Bands::fillBackground(const Strip& strip) {
  if (!showsBackgrounds()) return;
  const bool isRow = &strip.band == &painting_.vantile.detail && painting_.vantile.rowsPerDetail <= 1;
  if (isRow && isSelected(painting_, strip.row)) return painting_.dc.fillRect(strip.area, getSysColor(COLOR_HIGHLIGHT));
  const int color = evalInt(strip.band.color, painting_.evaluation, transparentColor);
  if (!(color & transparentColor)) painting_.dc.fillRect(strip.area, resolveColor(color));
}

bool Bands::startsAnew(long row) const {  // no value is taken as known from the page or the group before
  const std::size_t levels = painting_.vantile.groups.size();
  const bool startsGroup = levels > 0 && std::size_t(layout_.firstHeaderLevel(row)) < levels;
  return row == scene_.firstRow() || startsGroup;
}

void Bands::paintObjects(const Strip& strip) {
  if (strip.band.objects.empty()) return;
  const std::shared_ptr<Arranged> arranged = arrange(painting_.vantile, strip.band, painting_.target);
  arranged->places.placeObjects(painting_.evaluation, strip.end);
  if (repeats_.isEnabled() && &strip.band == &painting_.vantile.detail)
    repeats_.compareWithPreviousRow(painting_.evaluation, startsAnew(strip.row));
  for (const auto& object : strip.band.objects) paintObject(strip, *object, *arranged);
}

void Bands::paintObject(const Strip& strip, const VnObject& object, Arranged& arranged) {
  const Painter paint = painters[std::size_t(object.type)];
  if (!paint || (object.hideSnaked && sight_.newspaperColumn > 0)) return;
  const long row = dataRowOf(object, strip.row);
  const bool isRow = strip.band.kind == VnBand::detail;
  if ((row != strip.row && row >= strip.end) || (isRow && repeats_.isSuppressed(object))) return;
  Evaluation& at = painting_.evaluation;
  if (row != at.row()) at.moveTo(row);

  const auto placeOf = [&](const Appearance& look) {
    return arranged.places.rectOf(object, look).offsetRect(strip.area.left - sight_.scrollX, strip.area.top);
  };
  const Appearance& frame = arranged.looks.frameOf(object, at);
  const bool isTurned = frame.font.logFont().escapement != 0;
  if (frame.isHidden) return;
  if (!isTurned && !painting_.dirtyRegion.rectInRegion(withBorder(placeOf(frame), frame.border, scale()))) return;
  if (evalInt(object.visible, at, 1) == 0) return;
  const Appearance& look = arranged.looks.of(object, at);
  paint(painting_, object, look, placeOf(look));
}

}  // namespace

void paintBands(PaintContext& painting, const Layout& layout, const Viewport& sight) {
  const auto saved = painting.dc.saveDC();
  Bands(painting, layout, sight).paint();
}

}  // namespace vn
