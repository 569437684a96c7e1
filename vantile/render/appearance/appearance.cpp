#include "vantile/render/appearance/appearance.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string_view>
#include <utility>

#include "platform/draw/lengthunits.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/appearance/dropdownrects.h"
#include "vantile/render/appearance/gridcolumns.h"

namespace vn {

using namespace platform;

namespace {

struct ColorFlag {
  vm::ColorCode bit;
  int systemColor;
};

// If several bits are set, the first in this table wins. Graphs and dialogs have another order; see vm::colorOfCode.
constexpr ColorFlag colorFlags[] = {
    {vm::windowBackgroundCode, COLOR_WINDOW}, {vm::workspaceCode, COLOR_APPWORKSPACE}, {vm::transparentCode, COLOR_WINDOW},
    {vm::buttonFaceCode, COLOR_BTNFACE},      {vm::windowTextCode, COLOR_WINDOWTEXT},
};

// The indexes from here on name the colors of hyperlinks.
constexpr int firstLinkColorIndex = 128;
constexpr Color linkColors[] = {0xFF0000, 0x0000FF, 0x800080, 0x800080};

}  // namespace

Color resolveColor(int definitionColor) {
  constexpr Color rgbMask = 0xFFFFFF;
  constexpr Color white = 0xFFFFFF;

  for (const ColorFlag& flag : colorFlags) {
    if (definitionColor & flag.bit) return getSysColor(flag.systemColor);
  }
  if (!(definitionColor & vm::indexedColorFlag)) return Color(definitionColor) & rgbMask;

  const int index = definitionColor & 0xFFFF;
  if (index < firstLinkColorIndex) return getSysColor(index);
  const int link = index - firstLinkColorIndex;
  return link < std::ssize(linkColors) ? linkColors[link] : white;
}

unsigned alignmentFlag(int alignment) {
  constexpr unsigned flags[] = {DT_LEFT, DT_RIGHT, DT_CENTER, DT_JUSTIFY};
  return alignment >= alignLeft && alignment <= alignJustify ? flags[alignment] : DT_LEFT;
}

// Reads the attributes of an object. Without an evaluation it reads their constants, and records whether any has an expression.
class BandAppearances::AttributeReader {
 public:
  const VnInstance& vantile;
  const Target& target;
  Evaluation* evaluation = nullptr;
  bool hasMetExpression = false;

  int integer(const VnAttr& attribute, int fallback = 0) {
    hasMetExpression |= attribute && attribute->expression;
    return evaluation ? evalInt(attribute, *evaluation, fallback) : attribute.integer(fallback);
  }

  std::string_view text(const TextAttr& attribute) {
    if (!attribute) return {};
    hasMetExpression |= attribute->expression != nullptr;
    return evaluation ? evalText(attribute, *evaluation) : attribute->constant();
  }

  int pixelsX(const HorizontalAttr& attribute) { return target.scale.toPixelsX(integer(attribute)); }
  int pixelsY(const VerticalAttr& attribute) { return target.scale.toPixelsY(integer(attribute)); }
};

namespace {

using AttributeReader = BandAppearances::AttributeReader;

// Fonts are limited more tightly than other lengths, because the extent of a text is many times the size of its font.
constexpr int maxFontPixels = 8192;

int limitFontSize(long pixels) { return int(std::clamp<long>(pixels, -maxFontPixels, maxFontPixels)); }

// The height of a LogFont for a size in points. It is negative because it does not include the internal leading.
int fontHeightFor(int points, int dpi, const Scale& scale) {
  long pixels = mulDiv(points, dpi, pointsPerInch);
  if (scale.zoom) pixels = pixels * scale.zoom / 100;
  return -limitFontSize(pixels);
}

// A font without a height has a fixed number of pixels on the screen, and follows the zoom and the resolution of a printer as others do.
int defaultFontHeight(Scale scale) {
  constexpr int screenPixels = 16;
  scale.units = pixelUnits;

  // The lengths of a web page have a finer resolution than the screen.
  return limitFontSize(long(scale.toPixelsY(screenPixels)) * scale.screenDpiY / screenDevice().logPixelsY);
}

void readFont(AttributeReader& reader, const VnObject& object, Appearance& appearance) {
  const auto* textual = dynamic_cast<const VnTextual*>(&object);
  if (!textual) return;
  const VnFont& source = textual->font;
  const Scale& scale = reader.target.scale;

  LogFont font;
  font.height = fontHeightInPixels(reader.integer(source.height), scale);
  font.width = fontWidthInPixels(reader.integer(source.width), scale);
  font.escapement = reader.integer(source.escapement);
  font.orientation = reader.integer(source.orientation);
  font.weight = reader.integer(source.weight);
  font.italic = reader.integer(source.italic) != 0;
  font.underline = reader.integer(source.underline) != 0;
  font.strikeOut = reader.integer(source.strikethrough) != 0;
  font.charSet = std::uint8_t(reader.integer(source.charset));
  font.pitchAndFamily = pitchAndFamilyOf(reader.integer(source.pitch), reader.integer(source.family));
  font.faceName = reader.text(source.face);
  appearance.font = Font(font);
}

void readBackground(AttributeReader& reader, const VnBackground& background, Appearance& appearance, int defaultColor = transparentColor) {
  const int color = reader.integer(background.color, defaultColor);
  appearance.opaque = reader.integer(background.mode) != TRANSPARENT && !(color & transparentColor);
  appearance.background = resolveColor(color);
}

Pen readPen(AttributeReader& reader, const VnPen& pen) {
  const int style = reader.integer(pen.style);
  const bool isKnownStyle = style >= PS_SOLID && style <= PS_INSIDEFRAME;
  return {isKnownStyle ? style : PS_SOLID, std::max(reader.pixelsX(pen.width), 1), resolveColor(reader.integer(pen.color))};
}

// The first values of "brush.hatch" are patterns, the next is a solid fill, and any other leaves the shape hollow.
Brush readBrush(AttributeReader& reader, const VnShape& shape) {
  constexpr int patterns[] = {HS_HORIZONTAL, HS_BDIAGONAL, HS_VERTICAL, HS_CROSS, HS_FDIAGONAL, HS_DIAGCROSS};
  constexpr int solid = std::size(patterns);
  constexpr int hollow = -1;

  const int hatch = reader.integer(shape.brush.hatch, hollow);
  const Color color = resolveColor(reader.integer(shape.brush.color));
  if (hatch == solid) return color;
  return hatch >= 0 && hatch < solid ? Brush::hatch(patterns[hatch], color) : Brush::null();
}

void readColors(AttributeReader& reader, const VnObject& object, Appearance& appearance) {
  if (const auto* textual = dynamic_cast<const VnTextual*>(&object)) {
    appearance.color = resolveColor(reader.integer(textual->color));
    readBackground(reader, textual->background, appearance,
                   object.type == VnObjectType::button ? int(vm::buttonFaceCode) : transparentColor);
  } else if (const auto* shape = dynamic_cast<const VnShape*>(&object)) {
    readBackground(reader, shape->background, appearance);
    appearance.brush = readBrush(reader, *shape);
  } else if (const auto* line = cast<VnLine>(&object)) {
    readBackground(reader, line->background, appearance);
  }
}

// An outline is the border of an object with text, or the pen of a shape.
void readOutline(AttributeReader& reader, const VnObject& object, Appearance& appearance) {
  const auto* column = cast<VnColumnObject>(&object);
  appearance.border = column && dropDownOptionsOf(column->style).useAsBorder ? boxBorder : reader.integer(object.border);

  if (const auto* shape = dynamic_cast<const VnShape*>(&object)) appearance.pen = readPen(reader, shape->pen);
  if (const auto* line = cast<VnLine>(&object)) appearance.pen = readPen(reader, line->pen);
}

void readAlignment(AttributeReader& reader, const VnObject& object, Appearance& appearance) {
  if (const auto* text = cast<VnText>(&object)) appearance.alignment = reader.integer(text->alignment);
  if (const auto* column = cast<VnColumnObject>(&object)) appearance.alignment = reader.integer(column->alignment);
  if (const auto* compute = cast<VnCompute>(&object)) appearance.alignment = reader.integer(compute->alignment);
}

Rect lineBounds(Point start, Point end) {
  return {std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x) + 1, std::max(start.y, end.y) + 1};
}

void readRect(AttributeReader& reader, const VnObject& object, Appearance& appearance) {
  if (const auto* line = cast<VnLine>(&object)) {
    const Point start{reader.pixelsX(line->x1), reader.pixelsY(line->y1)};
    const Point end{reader.pixelsX(line->x2), reader.pixelsY(line->y2)};
    appearance.rect = lineBounds(start, end);
    appearance.startsAtRight = start.x > end.x;
    appearance.startsAtBottom = start.y > end.y;
    return;
  }

  const int left = reader.pixelsX(object.x);
  const int top = reader.pixelsY(object.y);
  appearance.rect = {left, top, left + reader.pixelsX(object.width), top + reader.pixelsY(object.height)};
  if (const auto* rounded = cast<VnRoundRectangle>(&object)) {
    appearance.cornerEllipse = {reader.pixelsX(rounded->ellipseWidth), reader.pixelsY(rounded->ellipseHeight)};
  }
}

}  // namespace

int fontHeightInPixels(int height, const Scale& scale) {
  if (height == 0) return defaultFontHeight(scale);
  if (height > 0) return limitFontSize(scale.toPixelsY(height));
  return fontHeightFor(-limitFontSize(height), scale.printing ? scale.deviceDpiY : scale.screenDpiY, scale);
}

int fontWidthInPixels(int width, const Scale& scale) { return limitFontSize(scale.toPixelsX(width)); }

// A LogFont has the family (Roman, Swiss, modern, script or decorative) in its high four bits and the pitch (fixed or variable) below.
std::uint8_t pitchAndFamilyOf(int pitch, int family) {
  constexpr int lastFamily = 5;
  constexpr int lastPitch = 2;
  const int familyBits = family > 0 && family <= lastFamily ? family << 4 : 0;
  const int pitchBits = pitch > 0 && pitch <= lastPitch ? pitch : 0;
  return std::uint8_t(familyBits | pitchBits);
}

int lineSpacingOf(const Font& font) {
  const TextMetrics& metrics = font.getTextMetrics();
  return metrics.height + metrics.externalLeading;
}

bool showsText(const VnObject& object) {
  using enum VnObjectType;
  return object.type == column || object.type == compute || object.type == text;
}

LineEnds lineEndsOf(const Appearance& appearance, const Rect& rect) {
  LineEnds ends{{rect.left, rect.top}, {rect.right - 1, rect.bottom - 1}};
  if (appearance.startsAtRight) std::swap(ends.start.x, ends.end.x);
  if (appearance.startsAtBottom) std::swap(ends.start.y, ends.end.y);
  return ends;
}

Rect paintedBounds(const Appearance& appearance, const Rect& rect, const Scale& scale) {
  const int penOverhang = appearance.pen.width / 2;
  return withBorder(rect, appearance.border, scale).inflateRect(penOverhang, penOverhang);
}

Rect designRectOf(const VnObject& object, const Scale& scale) {
  const auto point = [&](const VnAttr& x, const VnAttr& y) { return Point{scale.toPixelsX(x.integer()), scale.toPixelsY(y.integer())}; };
  if (const auto* line = cast<VnLine>(&object)) return lineBounds(point(line->x1, line->y1), point(line->x2, line->y2));

  // The far edges are rounded as positions, so that objects which meet in the definition also meet in pixels.
  const long right = long(object.x.integer()) + object.width.integer();
  const long bottom = long(object.y.integer()) + object.height.integer();
  const Point origin = point(object.x, object.y);
  return {origin.x, origin.y, scale.toPixelsX(right), scale.toPixelsY(bottom)};
}

BandAppearances::BandAppearances(const VnInstance& vantile, const VnBand& band, const Target& target) : vantile_(vantile), target_(target) {
  for (const auto& object : band.objects) {
    Entry& entry = entries_[object.get()];
    const auto readConstants = [&](ReadFunction read, std::vector<ReadFunction>& varying) {
      AttributeReader reader{vantile_, target_};
      read(reader, *object, entry.appearance);
      if (reader.hasMetExpression) varying.push_back(read);
    };
    for (const ReadFunction read : {readRect, readOutline}) readConstants(read, entry.varyingFrame);
    for (const ReadFunction read : {readFont, readColors, readAlignment}) readConstants(read, entry.varyingStyle);
  }
  fitToGridColumns(band);
  for (const auto& object : band.objects) endWithNewspaperColumn(*object, entries_[object.get()].appearance);
}

// The next newspaper column would cover the rest of the field. Where the last column would leave the paper, all of them are narrower.
void BandAppearances::endWithNewspaperColumn(const VnObject& object, Appearance& appearance) const {
  Rect& rect = appearance.rect;
  const bool mayGoOn = target_.columnWidth == 0 || object.hideSnaked || !showsText(object);
  if (!mayGoOn && rect.left < target_.columnWidth) rect.right = std::min(rect.right, target_.columnWidth);
}

void BandAppearances::fitToGridColumns(const VnBand& band) {
  for (const GridColumn& column : gridColumnsOf(vantile_, target_)) {
    for (const VnObject* member : column.members) {
      if (member->band != &band) continue;
      Entry& entry = entries_[member];
      entry.appearance.isHidden = column.isHidden;
      if (column.isHidden || !movesWithGridColumn(*member)) continue;

      // A heading may span several columns, and the application may have moved it since the columns were placed.
      const int left = column.left + target_.scale.toPixelsX(long(member->x.integer()) - column.object->x.integer());
      entry.gridSpan = {left, left + std::max(target_.scale.toPixelsX(member->width.integer()), 0)};
      entry.applyGridSpan();
    }
  }
}

void BandAppearances::Entry::applyGridSpan() {
  if (!gridSpan) return;
  appearance.rect.left = gridSpan->left;
  appearance.rect.right = gridSpan->right;
}

void BandAppearances::reevaluate(Entry& entry, const std::vector<ReadFunction>& functions, const VnObject& object,
                                 Evaluation& evaluation) const {
  AttributeReader reader{vantile_, target_, &evaluation};
  for (const ReadFunction read : functions) read(reader, object, entry.appearance);
  entry.applyGridSpan();
  endWithNewspaperColumn(object, entry.appearance);
}

const Appearance& BandAppearances::frameOf(const VnObject& object, Evaluation& evaluation) {
  Entry& entry = entries_[&object];
  reevaluate(entry, entry.varyingFrame, object, evaluation);
  return entry.appearance;
}

const Appearance& BandAppearances::of(const VnObject& object, Evaluation& evaluation) {
  Entry& entry = entries_[&object];
  reevaluate(entry, entry.varyingFrame, object, evaluation);
  reevaluate(entry, entry.varyingStyle, object, evaluation);
  return entry.appearance;
}

}  // namespace vn
