#include "vantile/html/layout.h"

#include <algorithm>

#include "vantile/expr/attributes.h"
#include "vantile/html/placing.h"
#include "vantile/html/script/rows.h"
#include "vantile/render/appearance/appearance.h"

namespace vn::html {

PageLayout::PageLayout(PageWriter& page, Evaluation& evaluation)
    : page_(page), evaluation_(evaluation), elements_(page.vantile, page.settings, elementScale(page.vantile, page.settings)) {}

void PageLayout::beginLine(RowRange line) {
  // The first rows tell how long the page will be.
  constexpr long sampleSize = 100;
  if (line.first - page_.rows.first == sampleSize) page_.markup.reserveTotal(double(page_.rows.end - page_.rows.first) / sampleSize);

  if (page_.settings.isInteractive && page_.settings.isInputForm) {
    for (long row = line.first; row < line.end; row++) writeRowScript(page_, row);
  }
  moveTo(line.first);
}

void PageLayout::beginEdge(long row) { moveTo(row); }

void PageLayout::moveTo(long row) {
  constexpr long noRow = -1;
  page_.currentRow = row < page_.view.rowCount() ? row : noRow;
  if (evaluation_.row() != row) evaluation_.moveTo(row);
}

std::string PageLayout::rowEvents() const {
  std::string events;
  if (page_.settings.isInteractive && page_.settings.hasScript) page_.sections.expand(events, "RowEvents", {.row = page_.currentRow});
  return events;
}

Color PageLayout::colorOf(const VnBand& band) const { return Color(evalInt(band.color, evaluation_, transparentColor)); }

Element PageLayout::backgroundOf(const VnBand& band) const {
  Element element;
  element.look.backColor = colorOf(band);
  element.look.isTransparent = band.height == 0 || (element.look.backColor & Color(transparentColor)) != 0;
  return element;
}

std::vector<Filling> PageLayout::fillingsOf(const VnBand& band, RowRange line, const Scale& scale) {
  std::vector<Filling> fillings;
  if (std::ranges::none_of(band.objects, [](const auto& object) { return isRectangle(*object); })) return fillings;

  for (const PlacedObject& placed : placeObjects(page_.vantile, band, scale, evaluation_)) {
    const long row = line.first + placed.rowInLine;
    if (row >= line.end || !isRectangle(*placed.object)) continue;

    moveTo(row);
    const ElementLook& look = elements_.elementOf(*placed.object, evaluation_, transparentColor).look;
    if (!look.isTransparent) fillings.push_back({placed.rect, placed.preciseRect, look.backColor});
  }
  moveTo(line.first);
  return fillings;
}

const Filling* fillingBehind(const std::vector<Filling>& fillings, Rect Filling::*member, const Rect& place) {
  const auto found =
      std::find_if(fillings.rbegin(), fillings.rend(), [&](const Filling& filling) { return contains(filling.*member, place); });
  return found == fillings.rend() ? nullptr : &*found;
}

Scale elementScale(const VnInstance& vantile, const Settings& settings) {
  constexpr int thousandthsPerInch = 1000;
  Scale scale{.units = vantile.units};

  // Lengths in pixels are written as such.
  if (settings.styling == Styling::positions && vantile.units != pixelUnits) scale.screenDpiX = scale.screenDpiY = thousandthsPerInch;
  return scale;
}

}  // namespace vn::html
