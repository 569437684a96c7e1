#include "vantile/html/element.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string>
#include <variant>

#include "platform/draw/device.h"
#include "platform/draw/lengthunits.h"
#include "vantile/expr/attributes.h"
#include "vantile/html/placing.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/appearance/fittingtext.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/query/querystyle.h"
#include "vantile/window/taborder.h"

namespace vn::html {

namespace {

bool isTransparentColor(int definitionColor) { return (definitionColor & transparentColor) != 0; }

// A style sheet ends a font at these characters.
std::string fontFace(std::string_view face) {
  std::string name(face);
  std::erase_if(name, [](char character) { return std::string_view("\"<>{};\\\r\n").find(character) != std::string_view::npos; });
  return name;
}

std::string_view genericFont(int family, int pitch) {
  constexpr int fixedPitch = 1;
  constexpr std::string_view names[] = {"", ", serif", ", sans-serif", ", serif", ", cursive", ", fantasy"};
  if (family > 0 && family < std::ssize(names)) return names[family];
  return pitch == fixedPitch ? ", monospaced" : "";
}

std::string_view columnName(const VnInstance& vantile, const VnColumnObject& column) {
  return column.name.empty() ? vantile.table->columns[std::size_t(column.column.value) - 1].dbName : std::string_view(column.name);
}

// Converts the "htextalign" property of a button.
TextAlignment captionAlignment(int alignment) {
  constexpr TextAlignment alignments[] = {alignCenter, alignLeft, alignRight};
  return alignment > 0 && alignment < std::ssize(alignments) ? alignments[alignment] : alignCenter;
}

FormattedText textOfColumn(const VnColumnObject& column, const VnEditStyle& style, Evaluation& evaluation) {
  const bool hasRow = evaluation.rows().cells(evaluation.row()) != nullptr;
  if (hasRow && std::holds_alternative<VnRadioButtons>(style))
    return {evaluation.storeText(codeTableText(column.column.value, &column, evaluation))};
  return displayText(column, evaluation);
}

// Estimates how many lines the text takes in a text area that is as wide as the element.
int linesNeeded(const Element& element) {
  const std::size_t charactersPerLine = std::size_t(std::max(element.width.value_or(0) / std::max(element.charWidth, 1), 1));
  int lines = 0;
  for (std::size_t begin = 0; begin <= element.text.size();) {
    const std::size_t end = std::min(element.text.find('\n', begin), element.text.size());
    lines += int(std::max((end - begin + charactersPerLine - 1) / charactersPerLine, std::size_t(1)));
    begin = end + 1;
  }
  return lines;
}

std::string pictureFile(const VnBitmap& bitmap, Evaluation& evaluation) {
  std::string file(evalText(bitmap.fileName, evaluation));
  std::ranges::replace(file, '\\', '/');
  return file;
}

}  // namespace

// Most pages need not look for another style in each cell.
const VnEditStyle& editStyleOf(const Settings& settings, const VnInstance& vantile, const VnColumnObject& column, long row) {
  return settings.holdsCriteria ? editStyleOn(vantile, column, row) : column.style;
}

// Evaluates properties, and records whether any of them has an expression.
class Elements::Reader {
 public:
  explicit Reader(Evaluation& evaluation) : evaluation_(evaluation) {}

  int integer(const VnAttr& attribute, int missing = 0) {
    hasMetExpression_ |= attribute && attribute->expression;
    return evalInt(attribute, evaluation_, missing);
  }

  std::string_view text(const VnAttr& attribute) {
    hasMetExpression_ |= attribute && attribute->expression;
    return evalText(attribute, evaluation_);
  }

  bool hasMetExpression() const { return hasMetExpression_; }

 private:
  Evaluation& evaluation_;
  bool hasMetExpression_ = false;
};

Elements::Elements(const VnInstance& vantile, const Settings& settings, const Scale& scale)
    : vantile_(vantile), settings_(settings), scale_(scale) {}

const Element& Elements::elementOf(const VnObject& object, Evaluation& evaluation, Color colorBehind) {
  const auto [found, isNew] = elements_.try_emplace(&object);
  CachedElement& cached = found->second;
  if (isNew || cached.variesByRow || cached.colorBehind != colorBehind) cached = makeElement(object, evaluation, colorBehind);

  readText(object, evaluation, cached);
  if (const auto* column = cast<VnColumnObject>(&object)) readTabIndex(*column, evaluation, cached);
  return cached.element;
}

Elements::CachedElement Elements::makeElement(const VnObject& object, Evaluation& evaluation, Color colorBehind) const {
  CachedElement made{.colorBehind = colorBehind};
  Reader reader(evaluation);
  readPlace(reader, object, made.element);
  if (const auto* textual = dynamic_cast<const VnTextual*>(&object)) {
    readLook(reader, *textual, made.element, colorBehind);
    readLines(reader, *textual, made.element);
  }
  if (isRectangle(object)) readFilling(reader, static_cast<const VnShape&>(object), made.element);
  if (const auto* column = cast<VnColumnObject>(&object)) made.isTabStop = isTabStop(vantile_, *column);

  made.textColor = made.element.look.textColor;
  made.variesByRow = reader.hasMetExpression();
  return made;
}

void Elements::readPlace(Reader& reader, const VnObject& object, Element& element) const {
  if (const auto* line = cast<VnLine>(&object)) {
    const int x1 = scale_.toPixelsX(reader.integer(line->x1)), x2 = scale_.toPixelsX(reader.integer(line->x2));
    const int y1 = scale_.toPixelsY(reader.integer(line->y1)), y2 = scale_.toPixelsY(reader.integer(line->y2));
    element.x = std::min(x1, x2);
    element.y = std::min(y1, y2);
    element.width = std::abs(x2 - x1);
    element.height = std::abs(y2 - y1);
    return;
  }

  const int width = reader.integer(object.width);
  const int height = reader.integer(object.height);
  element.x = scale_.toPixelsX(reader.integer(object.x));
  element.y = scale_.toPixelsY(reader.integer(object.y));
  element.width = scale_.toPixelsX(width);

  Scale screen = scale_;
  screen.screenDpiX = platform::screenDevice().logPixelsX;
  screen.screenDpiY = platform::screenDevice().logPixelsY;
  element.pictureSize = {screen.toPixelsX(width), screen.toPixelsY(height)};

  // Texts are as high as their content.
  const bool isText = object.type == VnObjectType::column || object.type == VnObjectType::compute || object.type == VnObjectType::text;
  if (isText)
    element.look.border = reader.integer(object.border);
  else
    element.height = scale_.toPixelsY(height);
}

void Elements::readLook(Reader& reader, const VnTextual& object, Element& element, Color colorBehind) const {
  ElementLook& look = element.look;
  readFont(reader, object.font, element);
  look.textColor = resolveColor(reader.integer(object.color));

  const int ownColor = reader.integer(object.background.color, transparentColor);
  const bool isOpaque = reader.integer(object.background.mode) != platform::TRANSPARENT && !isTransparentColor(ownColor);
  const int color = isOpaque ? ownColor : int(colorBehind);
  look.isTransparent = isTransparentColor(color);
  look.backColor = resolveColor(look.isTransparent ? vantile_.color : color);

  // The browser paints the face of a button that has no color.
  if (object.type == VnObjectType::button && !object.background.color) look.isTransparent = true;

  int alignment = alignLeft;
  if (const auto* button = cast<VnButton>(&object)) alignment = captionAlignment(reader.integer(button->hTextAlign));
  if (const auto* column = cast<VnColumnObject>(&object)) alignment = reader.integer(column->alignment);
  if (const auto* compute = cast<VnCompute>(&object)) alignment = reader.integer(compute->alignment);
  if (const auto* text = cast<VnText>(&object)) alignment = reader.integer(text->alignment);
  look.alignment = alignment == alignRight ? ElementLook::right : alignment == alignCenter ? ElementLook::center : ElementLook::left;
}

// Only a rectangle that is filled has a color.
void Elements::readFilling(Reader& reader, const VnShape& shape, Element& element) {
  constexpr int solidBrush = 6;
  const int color = reader.integer(shape.brush.color);
  element.look.backColor = resolveColor(color);
  element.look.isTransparent =
      reader.integer(shape.brush.hatch) != solidBrush || reader.integer(shape.visible, 1) == 0 || isTransparentColor(color);
}

void Elements::readFont(Reader& reader, const VnFont& font, Element& element) const {
  const bool isMozilla = settings_.browser == Browser::mozilla;
  ElementLook& look = element.look;
  look.isItalic = reader.integer(font.italic) != 0;
  look.isUnderlined = reader.integer(font.underline) != 0;
  look.isStruckOut = reader.integer(font.strikethrough) != 0;
  look.weight = reader.integer(font.weight);

  // A negative height is a size in points, and a positive one a length in the units of the definition.
  constexpr int maxPoints = 9999;
  constexpr int defaultPoints = 10;
  const int dpi = scale_.screenDpiY;
  const int height = std::max(reader.integer(font.height), -maxPoints);
  const int size = height > 0 ? Scale{.units = scale_.units, .screenDpiY = dpi}.toPixelsY(height) * platform::pointsPerInch / dpi : -height;
  const int points = std::clamp(size == 0 ? defaultPoints : size, 0, maxPoints);
  const std::string face = fontFace(reader.text(font.face));
  const std::string quote = isMozilla ? "" : "\"";
  look.font = std::to_string(points) + "pt " + quote + face + quote;
  look.font += genericFont(reader.integer(font.family), reader.integer(font.pitch));

  element.fontHeight = dpi * points / platform::pointsPerInch;
  for (const int zoom : {scale_.zoom, scale_.previewZoom}) {
    if (zoom) element.fontHeight = element.fontHeight * zoom / 100;
  }
  element.charWidth = element.fontHeight * (isMozilla ? 90 : 60) / 100;
}

void Elements::readLines(Reader& reader, const VnTextual& object, Element& element) const {
  const int height = scale_.toPixelsY(reader.integer(object.height));
  if (element.fontHeight == 0 || height < 2 * element.fontHeight) return;

  element.isMultiLine = true;
  element.lines = height / element.fontHeight;
  const auto* column = cast<VnColumnObject>(&object);
  if (!column) return;

  // The text area gets the height of the object. A text that does not wrap also needs space for a scroll bar.
  element.height = height;
  const auto* edit = std::get_if<VnEdit>(&column->style);
  if (edit && edit->autoHScroll) element.lines = std::max(element.lines - 1, 1);
}

void Elements::readText(const VnObject& object, Evaluation& evaluation, CachedElement& cached) const {
  const auto* column = cast<VnColumnObject>(&object);
  const auto* compute = cast<VnCompute>(&object);
  const auto* bitmap = cast<VnBitmap>(&object);
  Element& element = cached.element;
  element.look.textColor = cached.textColor;
  if (vantile_.showDefinition && column) {
    element.text = columnName(vantile_, *column);
    return;
  }
  if (vantile_.showDefinition && compute) {
    element.text = compute->expression ? std::string_view(compute->expression->source) : std::string_view();
    element.look.textColor = 0;
    return;
  }
  if (bitmap) {
    element.text = pictureFile(*bitmap, evaluation);
    return;
  }

  const FormattedText formatted = column ? textOfColumn(*column, editStyleOf(settings_, vantile_, *column, evaluation.row()), evaluation)
                                         : displayText(object, evaluation);
  element.text = formatted.text;
  if (column && growsWhileEdited(vantile_, *column, column->style)) {
    element.isMultiLine = element.growsWithText = true;
    element.lines = linesNeeded(element);
  }
  element.mustBeWhole = !element.isMultiLine && formatted.kind != FormattedText::Kind::text;
  if (formatted.color) element.look.textColor = formatted.color;
}

void Elements::readTabIndex(const VnColumnObject& column, Evaluation& evaluation, CachedElement& cached) const {
  constexpr int sequencesPerStop = 10;
  const bool isEditable = cached.isTabStop && !isDisplayOnly(editStyleOf(settings_, vantile_, column, evaluation.row())) &&
                          evalInt(column.protect, evaluation) == 0;
  cached.element.isReadOnly = !isEditable;
  cached.element.tabIndex.reset();
  if (!isEditable) return;

  const long columnCount = std::ssize(vantile_.table->columns) + 1;
  cached.element.tabIndex = int(columnCount * evaluation.row() + settings_.tabIndexBase + column.tabSequence / sequencesPerStop);
}

}  // namespace vn::html
