#include "vantile/render/appearance.h"

#include "vantile/expr/attributes.h"
#include "vantile/render/border.h"
#include "vantile/render/gridcolumns.h"

namespace vn {

using namespace platform;

Color resolveColor(int given) {
  constexpr std::pair<int, int> marks[] = {{windowColor, COLOR_WINDOW},
                                           {0x10000000, COLOR_APPWORKSPACE},
                                           {transparentColor, COLOR_WINDOW},
                                           {0x04000000, COLOR_BTNFACE},
                                           {0x02000000, COLOR_WINDOWTEXT}};
  for (const auto& [mark, color] : marks)
    if (given & mark) return getSysColor(color);
  if (!(given & 0x08000000)) return Color(given) & 0xFFFFFF;

  const int number = given & 0xFFFF;
  if (number < 128) return getSysColor(number);
  constexpr Color ofLinks[] = {0xFF0000, 0x0000FF, 0x800080, 0x800080};
  return number < 132 ? ofLinks[number - 128] : 0xFFFFFF;
}

class BandAppearances::Reader {  // constants while there is no row; it remembers whether they will do for every row
 public:
  const VnInstance& vantile;
  const Target& target;
  Evaluation* at = nullptr;
  bool varies = false;

  int integer(const VnAttr& attr, int missing = 0) {
    varies |= attr && attr->expression;
    return at ? evalInt(attr, *at, missing) : attr.integer(missing);
  }
  int across(const HorizontalAttr& attr) { return target.scale.toPixelsX(integer(attr)); }
  int down(const VerticalAttr& attr) { return target.scale.toPixelsY(integer(attr)); }
  std::string_view text(const TextAttr& attr) {
    varies |= attr && attr->expression;
    return at ? evalText(attr, *at) : attr ? attr->constant() : std::string_view();
  }
};

namespace {

using Reader = BandAppearances::Reader;

int zoomed(int length, const Scale& scale) {
  if (scale.zoom) length = length * scale.zoom / 100;
  return scale.previewZoom ? length * scale.previewZoom / 100 : length;
}

// Text on the screen runs as wide as it will on paper.
int extraSpace(const LogFont& onScreen, int points, const Scale& scale) {
  LogFont onPaper = onScreen;
  onPaper.height = zoomed(-mulDiv(points, scale.deviceDpiY, 72), scale);
  onPaper.width = 0;
  const auto width = [](const LogFont& font, int resolution) { return Font(font).getTextMetrics().aveCharWidth * 1000 / resolution; };
  return ((width(onPaper, scale.deviceDpiX) - width(onScreen, scale.screenDpiX)) * scale.screenDpiX + 499) / 1000;
}

void readFont(Reader& from, const VnObject& object, Appearance& look) {
  const auto* textual = dynamic_cast<const VnTextual*>(&object);
  if (!textual) return;
  const VnFont& given = textual->font;
  const Scale& scale = from.target.scale;
  constexpr std::uint8_t families[] = {0, 0x10, 0x20, 0x30, 0x40, 0x50};
  const int family = from.integer(given.family), pitch = from.integer(given.pitch), height = from.integer(given.height);

  LogFont font;
  font.height =
      height < 0 ? zoomed(-mulDiv(-height, scale.printing ? scale.deviceDpiY : scale.screenDpiY, 72), scale) : scale.toPixelsY(height);
  font.width = from.across(given.width);
  font.escapement = from.integer(given.escapement);
  font.orientation = from.integer(given.orientation);
  font.weight = from.integer(given.weight);
  font.italic = from.integer(given.italic) != 0;
  font.underline = from.integer(given.underline) != 0;
  font.strikeOut = from.integer(given.strikethrough) != 0;
  font.charSet = std::uint8_t(from.integer(given.charset));
  font.pitchAndFamily = (family > 0 && family <= 5 ? families[family] : 0) | (pitch == 1 || pitch == 2 ? pitch : 0);
  font.faceName = from.text(given.face);
  const bool isSpaced = from.vantile.fontBias == 1 && from.target.mode == Target::preview && height < 0;
  look.font = Font(font, isSpaced ? extraSpace(font, -height, scale) : 0);
}

void readBackground(Reader& from, const VnBackground& background, Appearance& look, int missing = transparentColor) {
  const int color = from.integer(background.color, missing);
  look.opaque = from.integer(background.mode) != TRANSPARENT && !(color & transparentColor);
  look.background = resolveColor(color);
}

void readPen(Reader& from, const VnPen& pen, Appearance& look) {
  const int style = from.integer(pen.style);
  look.pen = {style > PS_SOLID && style <= PS_INSIDEFRAME ? style : PS_SOLID, std::max(from.across(pen.width), 1),
              resolveColor(from.integer(pen.color))};
}

Brush brushOf(int style, Color color) {
  constexpr int hatches[] = {HS_HORIZONTAL, HS_BDIAGONAL, HS_VERTICAL, HS_CROSS, HS_FDIAGONAL, HS_DIAGCROSS};
  if (style == 6) return color;
  return style >= 0 && style < 6 ? Brush::hatch(hatches[style], color) : Brush::null();
}

void readColors(Reader& from, const VnObject& object, Appearance& look) {
  if (const auto* textual = dynamic_cast<const VnTextual*>(&object)) {
    constexpr int buttonFace = 0x04000000;
    look.color = resolveColor(from.integer(textual->color));
    readBackground(from, textual->background, look, object.type == VnObjectType::button ? buttonFace : transparentColor);
  } else if (const auto* shape = dynamic_cast<const VnShape*>(&object)) {
    readPen(from, shape->pen, look);
    readBackground(from, shape->background, look);
    look.brush = brushOf(from.integer(shape->brush.hatch, -1), resolveColor(from.integer(shape->brush.color)));
  } else if (const auto* line = cast<VnLine>(&object)) {
    readPen(from, line->pen, look);
    readBackground(from, line->background, look);
  }
}

bool hasDropDownBorder(const VnObject& object) {
  const auto* column = cast<VnColumnObject>(&object);
  if (!column) return false;
  if (const auto* list = std::get_if<VnDropDownList>(&column->style)) return list->useAsBorder;
  const auto* vantile = std::get_if<VnDropDownVantile>(&column->style);
  return vantile && vantile->useAsBorder;
}

void readBorder(Reader& from, const VnObject& object, Appearance& look) {
  look.border = hasDropDownBorder(object) ? boxBorder : from.integer(object.border);
}

void readAlignment(Reader& from, const VnObject& object, Appearance& look) {
  if (const auto* text = cast<VnText>(&object)) look.alignment = from.integer(text->alignment);
  if (const auto* column = cast<VnColumnObject>(&object)) look.alignment = from.integer(column->alignment);
  if (const auto* compute = cast<VnCompute>(&object)) look.alignment = from.integer(compute->alignment);
}

void readPlace(Reader& from, const VnObject& object, Appearance& look) {
  if (const auto* line = cast<VnLine>(&object)) {
    const Point start{from.across(line->x1), from.down(line->y1)}, end{from.across(line->x2), from.down(line->y2)};
    look.rect = {std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x) + 1, std::max(start.y, end.y) + 1};
    look.startsAtRight = start.x > end.x;
    look.startsAtBottom = start.y > end.y;
    return;
  }
  if (const auto* rounded = cast<VnRoundRectangle>(&object))
    look.cornerEllipse = {from.across(rounded->ellipseWidth), from.down(rounded->ellipseHeight)};
  const int left = from.across(object.x), top = from.down(object.y);
  look.rect = {left, top, left + from.across(object.width), top + from.down(object.height)};
}

}  // namespace

BandAppearances::BandAppearances(const VnInstance& vantile, const VnBand& band, const Target& target) : vantile_(vantile), target_(target) {
  for (const auto& object : band.objects) {
    Entry& entry = entries_[object.get()];
    const auto read = [&](Part part, std::vector<Part>& varying) {
      Reader constants{vantile_, target_};
      part(constants, *object, entry.appearance);
      if (constants.varies) varying.push_back(part);
    };
    for (const Part part : {readPlace, readBorder}) read(part, entry.varyingFrame);
    for (const Part part : {readFont, readColors, readAlignment}) read(part, entry.varyingRest);
  }
  placeInGrid(band);
}

void BandAppearances::placeInGrid(const VnBand& band) {
  for (const GridColumn& column : gridColumnsOf(vantile_, target_)) {
    for (const VnObject* member : column.members) {
      const bool isTextual = member->type == VnObjectType::column || member->type == VnObjectType::compute ||
                             member->type == VnObjectType::text || member->type == VnObjectType::tableBlob;
      if (member->band != &band) continue;
      Entry& entry = entries_[member];
      entry.appearance.isHidden = column.isHidden;
      if (!isTextual || column.isHidden) continue;
      const bool spansColumns = band.kind == VnBand::header && &band != vantile_.headers.back().get();
      const int width = spansColumns ? entry.appearance.rect.width() : column.width;
      entry.gridSpan = {column.left, column.left + width};
      std::tie(entry.appearance.rect.left, entry.appearance.rect.right) = *entry.gridSpan;
    }
  }
}

const Appearance& BandAppearances::update(Entry& entry, const std::vector<Part>& parts, const VnObject& object, Evaluation& at) const {
  for (const Part part : parts) {
    Reader row{vantile_, target_, &at};
    part(row, object, entry.appearance);
  }
  if (entry.gridSpan) std::tie(entry.appearance.rect.left, entry.appearance.rect.right) = *entry.gridSpan;
  return entry.appearance;
}

const Appearance& BandAppearances::frameOf(const VnObject& object, Evaluation& at) {
  Entry& entry = entries_[&object];
  return update(entry, entry.varyingFrame, object, at);
}

const Appearance& BandAppearances::of(const VnObject& object, Evaluation& at) {
  Entry& entry = entries_[&object];
  update(entry, entry.varyingFrame, object, at);
  return update(entry, entry.varyingRest, object, at);
}

}  // namespace vn
