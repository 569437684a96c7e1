#include "vantile/window/scrolling/bandgeometry.h"

#include "vantile/expr/attributes.h"
#include "vantile/render/objectplacer.h"
#include "vantile/rows/ordering/groups.h"
#include "vantile/rows/owner.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

namespace {

struct Objects {  // of a band
  BandAppearances looks;
  ObjectPlacer places;
  Objects(const VnInstance& vantile, const VnBand& band, const Target& screen)
      : looks(vantile, band, screen), places(band, looks, screen) {}
};

Objects& objectsOf(VnInstance& vantile, const VnBand& band) {  // kept as long as the definition is the same
  struct Kept {
    long version = -1;
    std::map<const VnBand*, Objects> bands;
  };
  Kept& kept = vantile.state.get<Kept>();
  if (std::exchange(kept.version, definitionVersion(vantile)) != definitionVersion(vantile)) kept.bands.clear();
  return kept.bands.try_emplace(&band, vantile, band, screenTargetOf(vantile)).first->second;
}

// The bands of one line of rows from top to bottom: headers from the outermost group inwards, the detail, trailers outwards, the summary.
std::vector<PlacedBand> bandsOf(VnInstance& vantile, long row) {
  const auto layout = screenLayout(vantile);
  const Scale scale = screenTargetOf(vantile).scale;
  const ScrollPosition& scrolled = scrollPositionOf(vantile);
  const long shift = detailArea(vantile).top - scrolled.y - scrolled.offsetInRow;
  const long last = layout->firstRowOfNextLine(row) - 1;
  std::vector<PlacedBand> bands;
  long top = layout->blockTop(row) + shift;
  const auto add = [&](VnBand& band, int height) {
    bands.push_back({&band, row, top});
    top += height;
  };
  const int levels = int(vantile.groups.size());
  for (int level = layout->firstHeaderLevel(row); level < levels; level++) {
    VnBand& header = vantile.groups[std::size_t(level)]->header;
    add(header, scale.toPixelsY(header.height));
  }
  top = layout->detailTop(row) + shift;
  add(vantile.detail, layout->rowHeight(row));
  const int ends = levels ? viewOf(vantile).groups().levelEndingAt(last) : levels;
  for (int level = levels - 1; level >= ends; level--) {
    VnBand& trailer = vantile.groups[std::size_t(level)]->trailer;
    add(trailer, scale.toPixelsY(trailer.height));
  }
  if (last + 1 == layout->rowCount()) add(vantile.summary, scale.toPixelsY(vantile.summary.height));
  bands.push_back({nullptr, -1, top});
  return bands;
}

long footerTop(VnInstance& vantile) {
  const Target screen = screenTargetOf(vantile);
  const int height = windowOf(vantile).getClientRect().height();
  return std::max(height - screen.scale.toPixelsY(vantile.footer.height), headersHeight(vantile, screen.scale));
}

}  // namespace

PlacedBand bandAt(VnInstance& vantile, Point point) {
  const auto [first, end] = visibleRows(vantile);
  const Scale scale = screenTargetOf(vantile).scale;
  long top = 0;
  for (const auto& header : vantile.headers) {
    const long bottom = top + scale.toPixelsY(header->height);
    if (point.y <= bottom && header->height > 0) return {header.get(), first, top};
    top = bottom + 1;
  }
  if (const long footer = footerTop(vantile); vantile.footer.height > 0 && point.y >= footer) return {&vantile.footer, end - 1, footer};
  if (first < 0) return {};
  const ScrollPosition& scrolled = scrollPositionOf(vantile);
  const long row = screenLayout(vantile)->rowAt(point.y - detailArea(vantile).top + scrolled.y + scrolled.offsetInRow);
  PlacedBand found;
  for (const PlacedBand& place : bandsOf(vantile, row))
    if (place.top <= point.y) found = place;
  return found;
}

std::optional<long> bandTop(VnInstance& vantile, const VnBand& band, long row) {
  if (&band == vantile.background.get() || &band == vantile.foreground.get()) return 0;
  if (&band == &vantile.footer) return footerTop(vantile);
  long top = 0;
  for (const auto& header : vantile.headers) {
    if (header.get() == &band) return top;
    top += screenTargetOf(vantile).scale.toPixelsY(header->height) + 1;
  }
  if (row < 0 || row >= screenLayout(vantile)->rowCount()) return {};
  for (const PlacedBand& place : bandsOf(vantile, row))
    if (place.band == &band) return place.top;
  return {};
}

Appearance appearanceOf(VnInstance& vantile, const VnObject& object, long row) {
  Evaluation at(vantile, viewOf(vantile), row);
  return objectsOf(vantile, *object.band).looks.of(object, at);
}

std::optional<Rect> objectRect(VnInstance& vantile, const VnObject& object, long row) {
  const auto top = bandTop(vantile, *object.band, row);
  if (!top) return {};
  const bool isInDetail = object.band == &vantile.detail;
  const long end = isInDetail ? screenLayout(vantile)->firstRowOfNextLine(row) : row + 1, shown = dataRowOf(object, row);
  if (isInDetail && shown >= end) return {};
  Evaluation at(vantile, viewOf(vantile), shown);
  if (!evalInt(object.visible, at, 1)) return {};
  if (object.sizeToDisplay) return windowOf(vantile).getClientRect();
  Objects& objects = objectsOf(vantile, *object.band);
  at.moveTo(row);
  objects.places.placeObjects(at, end);
  at.moveTo(shown);
  return objects.places.rectOf(object, objects.looks.of(object, at)).offsetRect(-scrollPositionOf(vantile).x, int(*top));
}

}  // namespace vn
