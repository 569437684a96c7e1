#include "vantile/html/layers.h"

#include <algorithm>

#include "vantile/html/controls.h"
#include "vantile/html/placing.h"
#include "vantile/render/appearance.h"

namespace vn::html {

namespace {

// The background shows through a Vantile with one of these colors.
bool hasOwnBackground(const VnInstance& vantile) { return (vantile.color & (transparentColor | windowColor)) == 0; }

std::string regionEvents(const PageWriter& page) {
  std::string events;
  if (page.settings.hasScript) page.sections.expand(events, "RegionEvents", {.row = page.currentRow, .name = "vantile"});
  return events;
}

}  // namespace

void LayerLayout::beginPage() {
  if (!isForNavigator()) return;
  page_.markup.beginLayer(hasOwnBackground(page_.vantile) ? colorText(Color(page_.vantile.color), Browser::navigator) : "");
}

void LayerLayout::writeBand(const VnBand& band, RowRange line, BandUse) {
  const Scale scale = elementScale(page_.vantile, page_.settings);
  Markup& markup = page_.markup;
  Element background = backgroundOf(band);
  background.x = 0;
  background.y = height_;
  background.height = scale.toPixelsY(band.height);
  height_ += *background.height;

  markup.beginSpan(regionEvents(page_), &background);
  for (const PlacedObject& placed : placeObjects(page_.vantile, band, scale, evaluation_)) {
    const long row = line.first + placed.rowInLine;
    if (row >= line.end) continue;

    moveTo(row);
    Element element = elements_.elementOf(*placed.object, evaluation_, background.look.backColor);
    if (element.x) *element.x += placed.labelCorner.x;
    if (element.y) *element.y += placed.labelCorner.y;
    if (element.x && element.width) width_ = std::max(width_, *element.x + *element.width);
    markup.raw("     ");
    writeObject(page_, *placed.object, element, evaluation_, /*wrapsElements=*/true);
    markup.newLine();
  }
  markup.endSpan();
}

std::string LayerLayout::complete(std::string written) {
  if (isForNavigator()) return "\r\n" + std::move(written) + "</ILAYER>\r\n";

  const VnInstance& vantile = page_.vantile;
  const Browser browser = page_.settings.browser;
  std::string begin = "\r\n<SPAN STYLE=\"position:relative; height:" + lengthText(vantile, height_);
  begin += "; width:" + (width_ > 0 ? lengthText(vantile, width_) : "100%");
  if (hasOwnBackground(vantile)) {
    begin += ";background-color:" + colorText(Color(vantile.color), browser);
  } else if (browser == Browser::explorer) {
    begin += ";background-color:transparent";
  }

  // Without this, today's browsers give the element no size, and what follows it lies on top of it.
  if (browser != Browser::explorer) begin += ";display:inline-block";
  return begin + "\" >\r\n" + std::move(written) + "</SPAN>\r\n";
}

}  // namespace vn::html
