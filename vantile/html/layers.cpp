#include "vantile/html/layers.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>

#include "mbcs/mbcs.h"
#include "platform/draw/constants.h"
#include "platform/draw/fontface.h"
#include "platform/draw/textlines.h"
#include "vantile/expr/attributes.h"
#include "vantile/html/controls.h"
#include "vantile/html/escape.h"
#include "vantile/html/placing.h"
#include "vantile/render/appearance.h"
#include "vantile/render/fittingtext.h"
#include "vantile/render/labels.h"
#include "vantile/render/painters/checkmarks.h"
#include "vantile/render/painters/common.h"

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

// Returns the width of "0", in thousandths of the letters' height, at which the letters of a text are no wider than in this font. Each
// width of the font is rounded to pixels, but those of a browser need not be.
int digitWidthOf(const platform::Font& font) {
  constexpr int exactHeight = 1000;
  constexpr std::string_view sentence = "The tenant has called twice about the heating and wants some money back";
  platform::LogFont description = font.logFont();
  description.width = 0;
  description.height = -exactHeight;
  const platform::Font exact(description);
  const platform::TextMetrics& metrics = font.getTextMetrics();
  const double letterHeight = std::max(metrics.height - metrics.internalLeading, 1);
  const double widening = font.getTextExtent(sentence).cx * exactHeight / letterHeight / exact.getTextExtent(sentence).cx;
  return int(std::lround(exact.getCharWidth()['0'] * std::min(widening, 1.0)));
}

// Lists the fonts that a browser takes if it lacks this one. They are like the one that replaces it here, because the capitals of others
// can be much wider beside their digits, by which the browser scales them.
std::string fontsLike(const platform::LogFont& font) {
  struct SimilarFonts {
    std::string_view family, face, generic;
  };
  constexpr SimilarFonts serifFonts{platform::serifFamily, "Times New Roman", "serif"};
  constexpr SimilarFonts monoFonts{platform::monoFamily, "Courier New", "monospace"};
  constexpr SimilarFonts sansFonts{platform::sansFamily, "Arial", "sans-serif"};

  const std::string_view family = platform::substituteFamily(font);
  const SimilarFonts& fonts = family == serifFonts.family ? serifFonts : family == monoFonts.family ? monoFonts : sansFonts;
  const bool isNamed = mbcs::compareNoCase(font.faceName, fonts.face) == 0;
  return (isNamed ? "" : std::string(fonts.face) + ", ") + std::string(fonts.generic);
}

// The rows are as high as the lines that are displayed elsewhere. Those of a browser may be higher.
void setLineHeight(const platform::Font& font, Element& element) {
  const platform::TextMetrics& metrics = font.getTextMetrics();
  element.lineHeight = metrics.height;
  element.letterHeight = metrics.height - metrics.internalLeading;
}

// Returns the lines of a text as Element::textLines has them, or none if the text is much shorter than a line.
std::vector<std::string> textLinesOf(const GrowingText& text, const Appearance& appearance) {
  const int width = appearance.rect.width();
  if (vm::surelyFits(text.text, appearance.font, width)) return {};

  std::vector<std::string> lines;
  const char* end = nullptr;
  for (const platform::TextLine& line : appearance.font.linesOf(text.text, width, text.flags)) {
    const bool isBehindBlank = line.text.data() > end;
    if (!lines.empty() && !lines.back().ends_with('\n') && isBehindBlank) lines.back() += ' ';
    lines.push_back(std::string(line.text) + (line.isWrapped ? "" : "\n"));
    end = line.text.data() + line.text.size();
  }
  if (!lines.empty()) lines.back().pop_back();
  return lines;
}

}  // namespace

// Without the color of the rectangle itself, there would be holes between the texts that lie on it.
std::optional<Color> LayerLayout::colorBehindTexts(const VnObject& object, Color bandColor) {
  if (object.type != VnObjectType::rectangle && object.type != VnObjectType::roundRectangle) return std::nullopt;

  for (const auto& other : std::span(object.band->objects).subspan(object.band->positionOf(object) + 1)) {
    const Element& element = elements_.elementOf(*other, evaluation_, bandColor);
    if (element.shapeBehind == &object) return element.look.isTransparent ? std::nullopt : std::optional(element.look.backColor);
  }
  return std::nullopt;
}

BandObjects* LayerLayout::movingObjectsOf(const VnBand& band, const Scale& scale) {
  if (!hasMovingObjects(band)) return nullptr;

  std::unique_ptr<BandObjects>& objects = movingObjects_[&band];
  if (!objects)
    objects = std::make_unique<BandObjects>(page_.vantile, band, Target{.mode = Target::picture, .scale = scale, .hasReports = false});
  return objects.get();
}

void LayerLayout::fitText(const VnObject& object, const Scale& scale, Element& element) {
  if (!isShownAsText(object)) return;

  const Target target{.mode = Target::picture, .scale = scale, .hasReports = false};
  BandAppearances& appearances = appearances_.try_emplace(object.band, page_.vantile, *object.band, target).first->second;
  const Appearance& appearance = appearances.of(object, evaluation_);
  element.look.digitWidth = digitWidthOf(appearance.font);
  const bool hasFace = !element.look.font.ends_with(' ');
  element.look.otherFonts = (hasFace ? ", " : "") + fontsLike(appearance.font.logFont());

  // What the user edits must be whole. A number that the client keeps up to date stays in its field, as in a window.
  const bool hasControl = hasOwnBorder(page_, object, element);
  const bool isEdited = hasControl && object.type != VnObjectType::compute;
  if (isEdited) return fitTextArea(object, appearance, scale, element);
  if (evalBool(htmlOf(object).valueIsHtml, evaluation_)) return;

  const TextSpace space{appearance.font, appearance.rect, platform::DT_SINGLELINE};
  if (element.mustBeWhole) {
    const FormattedText fitting = fittingDisplayText(object, displayText(object, evaluation_), space, evaluation_);
    element.text = fitting.text;
    element.mustBeWhole = !hasControl || fitting.kind == FormattedText::Kind::text;
  }
  if (hasControl) return;

  element.isOneLine = !object.heightAutosize && !hasSeveralLines(appearance.font, appearance.rect);
  if (!element.isOneLine) {
    element.textLines = textLinesOf(growingText(page_.vantile, object, {.text = element.text}, appearance, scale), appearance);
    setLineHeight(appearance.font, element);

    // A line without its descent can be read.
    const bool isCutAtBottom = !object.heightAutosize && object.type != VnObjectType::text;
    const platform::TextMetrics& metrics = appearance.font.getTextMetrics();
    if (isCutAtBottom) element.maxLines = std::max((appearance.rect.height() + metrics.descent) / std::max(metrics.height, 1), 1);
    return;
  }

  // A static text may leave its field, as it does on paper.
  const std::string line = onOneLine(element.text);
  element.isCutOff = object.type != VnObjectType::text && !fitsOnOneLine(space, line);
  element.text = element.isCutOff ? fittingText(fittingDisplayText(object, {.text = line}, space, evaluation_).text, space) : line;
}

void LayerLayout::fitTextArea(const VnObject& object, const Appearance& appearance, const Scale& scale, Element& element) const {
  if (!element.growsWithText) return;

  const GrowingText text = growingText(page_.vantile, object, {.text = element.text}, appearance, scale);
  const int textHeight = appearance.font.calcRect(text.text, appearance.rect.width(), text.flags).cy;
  setLineHeight(appearance.font, element);
  element.height = std::max({textHeight, appearance.rect.height(), element.lineHeight});
  element.lines = *element.height / std::max(element.lineHeight, 1);

  // The same letters are a hair wider in some browsers, which must not break the lines earlier.
  if (element.width) *element.width += element.lineHeight / 8;
}

void LayerLayout::keepInBand(const VnObject& object, const Element& background, Element& element) const {
  const bool isCut = object.heightAutosize && !object.band->heightAutosize && element.fontHeight > 0;
  if (!isCut || hasOwnBorder(page_, object, element)) return;

  // Unless they are told otherwise, browsers leave a fifth of the font's height between two lines.
  const int lineHeight = element.lineHeight > 0 ? element.lineHeight : element.fontHeight + element.fontHeight / 5;
  element.maxLines = std::max((background.height.value_or(0) - element.y.value_or(0)) / lineHeight, 1);
}

void LayerLayout::beginPage() {
  if (!isForNavigator()) return;
  page_.markup.beginLayer(hasOwnBackground(page_.vantile) ? colorText(Color(page_.vantile.color), Browser::navigator) : "");
}

void LayerLayout::writeBand(const VnBand& band, RowRange line, BandUse) {
  const Scale scale = elementScale(page_.vantile, page_.settings);
  Markup& markup = page_.markup;
  moveTo(line.first);
  Element background = backgroundOf(band);
  background.isInFlow = true;
  background.height = scale.toPixelsY(band.height);
  BandObjects* const moving = movingObjectsOf(band, scale);
  if (band.heightAutosize) background.height = moving->placer.heightNeeded(evaluation_, line.end);

  // A browser may print on shorter sheets than those of the labels. It cuts no label in two if each row of them has an element of its own.
  const bool isLabel = isLabelBand(page_.vantile, band);
  PlacedObjects objects = placeObjects(page_.vantile, band, scale, evaluation_);
  int topOfLabels = 0;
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

    Element element = elements_.elementOf(*placed.object, evaluation_, background.look.backColor);
    if (moving) {
      const Rect rect = moving->placer.rectOf(*placed.object, moving->appearances.of(*placed.object, evaluation_));
      element.x = rect.left;
      element.y = rect.top;
    }
    fitText(*placed.object, scale, element);

    // A growing field without a text has no height, and so not even a border.
    const bool isCollapsed = placed.object->heightAutosize && isShownAsText(*placed.object) && element.text.empty();
    if (isCollapsed && !hasOwnBorder(page_, *placed.object, element)) continue;

    keepInBand(*placed.object, background, element);
    if (element.x) *element.x += placed.labelCorner.x;
    if (element.x && element.width) width_ = std::max(width_, *element.x + *element.width);
    markup.raw("     ");
    if (const std::optional<Color> color = colorBehindTexts(*placed.object, background.look.backColor)) {
      element.look.backColor = *color;
      element.look.isTransparent = false;
      markup.beginSpan({}, &element);
      markup.endSpan();
    }
    const bool hasOwnRow = &band == &page_.vantile.detail && !isSingleRow;
    if (hasOwnRow) markup.beginSpan(rowEvents());
    writeObject(page_, *placed.object, element, evaluation_, /*wrapsElements=*/true);
    if (hasOwnRow) markup.endSpan();
    markup.newLine();
  }
  markup.endSpan();
}

std::string LayerLayout::complete(std::string written) {
  if (isForNavigator()) return "\r\n" + std::move(written) + "</ILAYER>\r\n";

  const VnInstance& vantile = page_.vantile;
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
