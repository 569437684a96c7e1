#include "vantile/html/layers.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "platform/draw/constants.h"
#include "vantile/expr/attributes.h"
#include "vantile/html/controls.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/appearance/fittingtext.h"
#include "vantile/render/appearance/markrects.h"
#include "vantile/render/layout/labels.h"

namespace vn::html {

namespace {

// The background shows through a Vantile with one of these colors.
bool hasOwnBackground(const VnInstance& vantile) { return (vantile.color & (transparentColor | windowColor)) == 0; }

std::string regionEvents(const PageWriter& page) {
  std::string events;
  if (page.settings.isInteractive && page.settings.hasScript)
    page.sections.expand(events, "RegionEvents", {.row = page.currentRow, .name = "vantile"});
  return events;
}

// Whether objects of the band move or grow with the content of a row.
bool hasMovingObjects(const VnBand& band) {
  const auto moves = [](const auto& object) { return object->heightAutosize || object->slideLeft || object->slideUp != SlideUp::no; };
  return band.heightAutosize || std::ranges::any_of(band.objects, moves);
}

bool isShownAsText(const VnObject& object) {
  if (const auto* const column = cast<VnColumnObject>(&object)) return !column->bitmapName && !hasMarks(object);
  if (const auto* const compute = cast<VnCompute>(&object))
    return compute->expression && compute->expression->expression && compute->expression->expression->type() != ResultType::bitmap;
  return object.type == VnObjectType::text;
}

// Returns whether something lies on the object.
bool isBehindOthers(const PlacedObject& placed, const PlacedObjects& objects) {
  return std::ranges::any_of(objects, [&](const PlacedObject& other) {
    return hasCell(*other.object) && !other.isHidden && contains(placed.preciseRect, other.preciseRect);
  });
}

}  // namespace

BandObjects* LayerLayout::movingObjectsOf(const VnBand& band, const Scale& scale) {
  if (!hasMovingObjects(band)) return nullptr;

  std::unique_ptr<BandObjects>& objects = movingObjects_[&band];
  if (!objects) {
    const Target target{.mode = Target::picture, .scale = scale, .hasReports = false, .hasInputs = page_.settings.isInputForm};
    objects = std::make_unique<BandObjects>(page_.vantile, band, target);
  }
  return objects.get();
}

void LayerLayout::fitText(const VnObject& object, const Scale& scale, Element& element) {
  if (!isShownAsText(object)) return;

  const bool hasControl = hasOwnBorder(page_, object, element);
  if (!hasControl && !object.heightAutosize) {
    element.height = scale.toPixelsY(evalInt(object.height, evaluation_));
    element.isCutOff = true;
  }

  // Without a client object, the browser would post what the field shows.
  const bool isPosted = hasControl && !(page_.settings.isInteractive && page_.settings.hasScript);
  if (!element.mustBeWhole || isPosted || evalBool(htmlOf(object).valueIsHtml, evaluation_)) return;

  const Target target{.mode = Target::picture, .scale = scale, .hasReports = false};
  BandAppearances& appearances = appearances_.try_emplace(object.band, page_.vantile, *object.band, target).first->second;
  const Appearance& appearance = appearances.of(object, evaluation_);
  TextSpace space{appearance.font, appearance.rect, platform::DT_SINGLELINE};
  element.text = fittingDisplayText(object, space, evaluation_).text;
}

std::optional<Element> LayerLayout::placeElement(const PlacedObject& placed, Color colorBehind, BandObjects* moving, const Scale& scale) {
  const VnObject& object = *placed.object;
  Element element = elements_.elementOf(object, evaluation_, colorBehind);
  if (moving) {
    const Rect rect = moving->placer.rectOf(object, moving->appearances.of(object, evaluation_));
    element.x = rect.left;
    element.y = rect.top;
    if (object.heightAutosize) element.height = rect.height();
  }
  fitText(object, scale, element);

  // A growing field without a text has no height, and so not even a border.
  const bool isCollapsed = object.heightAutosize && isShownAsText(object) && element.text.empty();
  if (isCollapsed && !hasOwnBorder(page_, object, element)) return std::nullopt;

  if (element.x) *element.x += placed.labelCorner.x;
  return element;
}

void LayerLayout::beginPage() {
  if (!isForMozilla()) return;
  page_.markup.beginLayer(hasOwnBackground(page_.vantile) ? colorText(Color(page_.vantile.color), Browser::mozilla) : "");
}

void LayerLayout::writeBand(const VnBand& band, RowRange line, BandUse) {
  const Scale scale = elementScale(page_.vantile, page_.settings);
  Markup& markup = page_.markup;
  moveTo(line.first);
  Element background = backgroundOf(band);
  background.isInFlow = true;
  background.height = scale.toPixelsY(band.height);
  BandObjects* const moving = movingObjectsOf(band, scale);
  background.isCutOff = !band.heightAutosize;
  if (band.heightAutosize) background.height = moving->placer.heightNeeded(evaluation_, line.end);

  // A browser may print on shorter sheets than those of the labels. It cuts no label in two if each row of them has an element of its own.
  const bool isLabel = isLabelBand(page_.vantile, band);
  PlacedObjects objects = placeObjects(page_.vantile, band, scale, evaluation_);
  int topOfLabels = 0;
  const std::vector<Filling> fillings = fillingsOf(band, line, scale);
  if (isLabel) {
    background.height = scale.toPixelsY(long(page_.vantile.label.height) + page_.vantile.label.rowsSpacing);
    std::ranges::stable_sort(objects, {}, [](const PlacedObject& placed) { return placed.labelCorner.y; });
  }

  const bool isSingleRow = &band == &page_.vantile.detail && line.end - line.first == 1;
  markup.beginSpan(regionEvents(page_) + (isSingleRow ? rowEvents() : ""), &background);
  if (moving) moving->placer.placeObjects(evaluation_, isLabel ? line.first + 1 : line.end);
  for (const PlacedObject& placed : objects) {
    const long row = line.first + placed.rowInLine;
    if (row >= line.end) continue;

    // Each label is a line of its own.
    const bool startsLabel = isLabel && row != evaluation_.row();
    moveTo(row);
    if (moving && startsLabel) moving->placer.placeObjects(evaluation_, row + 1);
    if (placed.labelCorner.y != topOfLabels) {
      topOfLabels = placed.labelCorner.y;
      markup.endSpan();
      markup.beginSpan(regionEvents(page_), &background);
    }

    const Filling* const filling = fillingBehind(fillings, &Filling::preciseRect, placed.preciseRect);
    const std::optional<Element> element = placeElement(placed, filling ? filling->color : background.look.backColor, moving, scale);
    if (!element) continue;

    if (element->x && element->width) {
      const int right = *element->x + *element->width;
      width_ = std::max(width_, right);
      if (evalInt(placed.object->visible, evaluation_, 1) != 0) visibleWidth_ = std::max(visibleWidth_, right);
    }
    markup.raw("     ");

    // A page has no shapes, but what lies on a filled rectangle has its color, and there must be no holes between.
    if (isRectangle(*placed.object) && !element->look.isTransparent && isBehindOthers(placed, objects)) {
      markup.beginSpan({}, &*element);
      markup.endSpan();
    }
    const bool hasOwnRow = &band == &page_.vantile.detail && !isSingleRow;
    if (hasOwnRow) markup.beginSpan(rowEvents());
    writeObject(page_, *placed.object, *element, evaluation_, /*wrapsElements=*/true);
    if (hasOwnRow) markup.endSpan();
    markup.newLine();
  }
  markup.endSpan();
}

std::string LayerLayout::complete(std::string written) {
  const VnInstance& vantile = page_.vantile;

  // The bands are as wide as the layer, and cut off what is beyond. So it must not become narrower than the visible objects in a small
  // window.
  if (isForMozilla())
    return "\r\n<SPAN STYLE=\"display:block; min-width:" + lengthText(vantile, visibleWidth_) + "\">" + std::move(written) +
           "</ILAYER></SPAN>\r\n";

  const Browser browser = page_.settings.browser;
  std::string begin = "\r\n<SPAN STYLE=\"position:relative; display:block; width:";
  begin += width_ > 0 ? lengthText(vantile, width_) : "100%";
  if (hasOwnBackground(vantile)) {
    begin += ";background-color:" + colorText(Color(vantile.color), browser);
  } else if (browser == Browser::explorer) {
    begin += ";background-color:transparent";
  }
  return begin + "\" >\r\n" + std::move(written) + "</SPAN>\r\n";
}

}  // namespace vn::html
