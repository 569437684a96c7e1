#include "vantile/window/stand.h"

#include "vantile/expr/attributes.h"
#include "vantile/render/places.h"
#include "vantile/rows/groups.h"
#include "vantile/rows/owner.h"
#include "vantile/window/screen.h"
#include "vantile/window/scroll.h"

namespace vn {

namespace {

struct Objects {  // of a band
  Looks looks;
  Places places;
  Objects(const VnInstance& vantile, const VnBand& band, const Target& screen)
      : looks(vantile, band, screen), places(band, looks, screen) {}
};

Objects& objectsOf(VnInstance& vantile, const VnBand& band) {  // kept as long as the definition is the same
  struct Kept {
    long version = -1;
    std::map<const VnBand*, Objects> bands;
  };
  Kept& kept = vantile.state.get<Kept>();
  if (std::exchange(kept.version, versionOf(vantile)) != versionOf(vantile)) kept.bands.clear();
  return kept.bands.try_emplace(&band, vantile, band, screenOf(vantile)).first->second;
}

// The bands of one line of rows from top to bottom: headers from the outermost group inwards, the detail, trailers outwards, the summary.
std::vector<BandPlace> bandsOf(VnInstance& vantile, long row) {
  const auto layout = screenLayout(vantile);
  const Scale scale = screenOf(vantile).scale;
  const ScrollState& scrolled = scrollState(vantile);
  const long shift = detailArea(vantile).top - scrolled.down - scrolled.inRow;
  const long last = layout->nextLine(row) - 1;
  std::vector<BandPlace> bands;
  long top = layout->blockTop(row) + shift;
  const auto add = [&](VnBand& band, int height) {
    bands.push_back({&band, row, top});
    top += height;
  };
  const int levels = int(vantile.groups.size());
  for (int level = layout->headersAbove(row); level < levels; level++) {
    VnBand& header = vantile.groups[std::size_t(level)]->header;
    add(header, scale.pixelsDown(header.height));
  }
  top = layout->top(row) + shift;
  add(vantile.detail, layout->rowHeight(row));
  const int ends = levels ? viewOf(vantile).groups().endsAt(last) : levels;
  for (int level = levels - 1; level >= ends; level--) {
    VnBand& trailer = vantile.groups[std::size_t(level)]->trailer;
    add(trailer, scale.pixelsDown(trailer.height));
  }
  if (last + 1 == layout->rowCount()) add(vantile.summary, scale.pixelsDown(vantile.summary.height));
  bands.push_back({nullptr, -1, top});
  return bands;
}

long footerTop(VnInstance& vantile) {
  const Target screen = screenOf(vantile);
  const int height = windowOf(vantile).getClientRect().height();
  return std::max(height - screen.scale.pixelsDown(vantile.footer.height), headersHeight(vantile, screen.scale));
}

}  // namespace

BandPlace bandAt(VnInstance& vantile, Point point) {
  const auto [first, end] = visibleRows(vantile);
  const Scale scale = screenOf(vantile).scale;
  long top = 0;
  for (const auto& header : vantile.headers) {
    const long bottom = top + scale.pixelsDown(header->height);
    if (point.y <= bottom && header->height > 0) return {header.get(), first, top};
    top = bottom + 1;
  }
  if (const long footer = footerTop(vantile); vantile.footer.height > 0 && point.y >= footer) return {&vantile.footer, end - 1, footer};
  if (first < 0) return {};
  const ScrollState& scrolled = scrollState(vantile);
  const long row = screenLayout(vantile)->rowAt(point.y - detailArea(vantile).top + scrolled.down + scrolled.inRow);
  BandPlace found;
  for (const BandPlace& place : bandsOf(vantile, row))
    if (place.top <= point.y) found = place;
  return found;
}

std::optional<long> bandTop(VnInstance& vantile, const VnBand& band, long row) {
  if (&band == vantile.background.get() || &band == vantile.foreground.get()) return 0;
  if (&band == &vantile.footer) return footerTop(vantile);
  long top = 0;
  for (const auto& header : vantile.headers) {
    if (header.get() == &band) return top;
    top += screenOf(vantile).scale.pixelsDown(header->height) + 1;
  }
  if (row < 0 || row >= screenLayout(vantile)->rowCount()) return {};
  for (const BandPlace& place : bandsOf(vantile, row))
    if (place.band == &band) return place.top;
  return {};
}

Look lookAt(VnInstance& vantile, const VnObject& object, long row) {
  Evaluation at(vantile, viewOf(vantile), row);
  return objectsOf(vantile, *object.band).looks.of(object, at);
}

std::optional<Rect> objectRect(VnInstance& vantile, const VnObject& object, long row) {
  const auto top = bandTop(vantile, *object.band, row);
  if (!top) return {};
  const bool isInDetail = object.band == &vantile.detail;
  const long end = isInDetail ? screenLayout(vantile)->nextLine(row) : row + 1, shown = rowShownBy(object, row);
  if (isInDetail && shown >= end) return {};
  Evaluation at(vantile, viewOf(vantile), shown);
  if (!evalInt(object.visible, at, 1)) return {};
  if (object.sizeToDisplay) return windowOf(vantile).getClientRect();
  Objects& objects = objectsOf(vantile, *object.band);
  at.moveTo(row);
  objects.places.workOut(at, end);
  at.moveTo(shown);
  return objects.places.of(object, objects.looks.of(object, at)).offsetRect(-scrollState(vantile).across, int(*top));
}

}  // namespace vn
