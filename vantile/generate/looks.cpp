#include "vantile/generate/looks.h"

#include <algorithm>
#include <string>

#include "hostapi/formats/number.h"
#include "vantile/generate/copying.h"

namespace vn::generator {
namespace {

constexpr int familyBitsShift = 4;
constexpr int highestFamily = 5;

// Writes name="value" and a blank.
void writeAttribute(Draft& draft, std::string_view name, std::string_view value) { draft << name << "=" << Quoted{value} << " "; }
void writeAttribute(Draft& draft, std::string_view name, int value) { draft << name << "=\"" << value << "\" "; }

// ---- The look of the style

enum class Weight { own, bold };

// The definition language numbers the pitches as their bits do.
int pitchOf(const platform::LogFont& font) {
  constexpr int fixedPitch = 1;
  constexpr int variablePitch = 2;
  return font.pitchAndFamily & fixedPitch ? fixedPitch : font.pitchAndFamily & variablePitch;
}

void writeStyleLook(Draft& draft, const MeasuredFont& measured, const Look& look, Weight weight) {
  const platform::LogFont& font = measured.description;
  const int family = font.pitchAndFamily >> familyBitsShift;
  writeAttribute(draft, "font.face", font.faceName);
  writeAttribute(draft, "font.height", -measured.points);
  writeAttribute(draft, "font.weight", weight == Weight::bold ? platform::FW_BOLD : font.weight);
  writeAttribute(draft, "font.charset", font.charSet);
  writeAttribute(draft, "font.pitch", pitchOf(font));
  writeAttribute(draft, "font.family", family <= highestFamily ? family : 0);
  writeAttribute(draft, "font.underline", font.underline != 0);
  writeAttribute(draft, "font.italic", font.italic != 0);
  if (weight == Weight::own) writeAttribute(draft, "font.strikethrough", font.strikeOut != 0);
  writeAttribute(draft, "border", look.border);
  writeAttribute(draft, "color", look.color);
  writeAttribute(draft, "background.mode", look.backgroundMode);
  writeAttribute(draft, "background.color", look.backgroundColor);
}

// ---- The caller's texts

bool isSet(const std::string& flag) { return !flag.empty() && flag[0] != '0'; }

void writeFontTexts(Draft& draft, const FontTexts& font, Weight weight) {
  const auto writeNumber = [&](std::string_view name, const std::string& text) { writeAttribute(draft, name, text.empty() ? "0" : text); };
  writeAttribute(draft, "font.face", font.face);
  writeNumber("font.height", font.height);
  writeNumber("font.weight", weight == Weight::bold ? std::to_string(platform::FW_BOLD) : font.weight);
  writeNumber("font.charset", font.charset);
  writeNumber("font.pitch", font.pitch);
  writeNumber("font.family", font.family);
  if (isSet(font.underline)) draft << "font.underline=\"1\"";
  if (isSet(font.italic)) draft << "font.italic=\"1\"";
}

void writeFont(Draft& draft, const Appearance& given, const MeasuredFont& measured, const Look& look) {
  given.font ? writeFontTexts(draft, *given.font, Weight::own) : writeStyleLook(draft, measured, look, Weight::own);
}

void writeBackground(Draft& draft, const Appearance& appearance) {
  if (appearance.backgroundMode.empty() || appearance.backgroundColor.empty()) return;
  draft << " background.mode=" << Quoted{appearance.backgroundMode} << " background.color=" << Quoted{appearance.backgroundColor} << " ";
}

// The caller's color and border have a blank before their equals sign.
void writeColor(Draft& draft, const Appearance& appearance) {
  if (!appearance.color.empty()) writeAttribute(draft, "color ", appearance.color);
}

// ---- Other objects

std::string textOf(const VnAttr& attribute, std::string_view missing = "0") { return attribute ? attribute->source : std::string(missing); }

// Returns the member that column objects and computed fields both have, or an empty attribute for any other object.
VnAttr memberOf(const VnTextual& object, const auto ofColumn, const auto ofCompute) {
  if (const auto* column = cast<VnColumnObject>(&object)) return column->*ofColumn;
  if (const auto* compute = cast<VnCompute>(&object)) return compute->*ofCompute;
  return {};
}

void copyFormat(Draft& draft, const VnTextual& object) {
  if (const VnAttr format = memberOf(object, &VnColumnObject::format, &VnCompute::format)) writeAttribute(draft, "format", format->source);
}

void copyAlignment(Draft& draft, const VnTextual& object) {
  writeAttribute(draft, "alignment", textOf(memberOf(object, &VnColumnObject::alignment, &VnCompute::alignment)));
}

}  // namespace

Appearance appearanceOf(const VnTextual& object) {
  const VnFont& font = object.font;
  return {.font = FontTexts{.face = textOf(font.face, ""),
                            .height = textOf(font.height),
                            .weight = textOf(font.weight),
                            .italic = textOf(font.italic),
                            .underline = textOf(font.underline),
                            .charset = textOf(font.charset),
                            .pitch = textOf(font.pitch),
                            .family = textOf(font.family)},
          .backgroundMode = textOf(object.background.mode, "1"),
          .backgroundColor = textOf(object.background.color),
          .color = textOf(object.color),
          .border = textOf(object.border)};
}

void writeEmptyIsNull(Draft& draft, const Field& field) {
  if (draft.style.nilIsNull && field.type.type != VnValueType::character) draft << "edit.nilisnull=yes ";
}

void writeColumnLook(Draft& draft, const Field& field) {
  const Style& style = draft.style;
  if (!field.comment.empty()) draft << "tag=" << Quoted{field.comment};
  writeFont(draft, draft.description.columns, draft.columnFont, style.columns);
  if (!field.editStyle) {
    draft << " edit.autoselect=" << YesNo{style.autoSelect} << " edit.autohscroll=" << YesNo{style.autoHScroll};
    draft << " edit.autovscroll=" << YesNo{style.autoVScroll} << " edit.focusrectangle=" << YesNo{style.focusRectangle} << " ";
    writeEmptyIsNull(draft, field);
  }
  writeColors(draft, draft.description.columns);
  writeBorder(draft, draft.description.columns);
}

void writeBoldLook(Draft& draft) { writeStyleLook(draft, draft.columnFont, draft.style.columns, Weight::bold); }

void writeTextLook(Draft& draft, std::optional<int> alignment) {
  writeFont(draft, draft.description.texts, draft.textFont, draft.style.texts);
  writeAttribute(draft, "alignment", alignment.value_or(draft.style.textAlignment));
  writeColors(draft, draft.description.texts);
  writeBorder(draft, draft.description.texts);
}

void writeBoldFont(Draft& draft, const Appearance& appearance) {
  appearance.font ? writeFontTexts(draft, *appearance.font, Weight::bold) : writeBoldLook(draft);
}

void writeColors(Draft& draft, const Appearance& appearance) {
  writeBackground(draft, appearance);
  writeColor(draft, appearance);
}

void writeBorder(Draft& draft, const Appearance& appearance) {
  if (!appearance.border.empty()) writeAttribute(draft, "border ", appearance.border);
}

int copyObject(Draft& draft, const Field& field, long x, int width) {
  const VnTextual& look = *field.look;
  const Appearance appearance = appearanceOf(look);
  width = std::max({width, look.width.integer(), widthInCallersFont(draft, field.heading)});

  if (!field.isComputedField()) draft << "id=" << field.id << " ";
  draft << "x=\"" << x << "\" y=" << Quoted{textOf(look.y)} << " height=" << Quoted{textOf(look.height)};
  draft << (field.isComputedField() ? "  width= \"" : " width=\"") << width << "\" ";
  copyFormat(draft, look);
  copyProperties(draft, look, field.isComputedField() ? VnObjectType::compute : VnObjectType::column);

  writeFontTexts(draft, *appearance.font, Weight::own);
  writeAttribute(draft, "border", appearance.border);
  copyAlignment(draft, look);
  writeAttribute(draft, "color", appearance.color);
  writeAttribute(draft, "background.mode", appearance.backgroundMode);
  writeAttribute(draft, "background.color", appearance.backgroundColor);
  return width;
}

void copyLookForTotal(Draft& draft, const VnTextual& look) {
  const Appearance appearance = appearanceOf(look);
  writeBoldFont(draft, appearance);
  writeBackground(draft, appearance);
  copyFormat(draft, look);
  copyAlignment(draft, look);
  writeColor(draft, appearance);
  writeBorder(draft, appearance);
  copyProperties(draft, look, VnObjectType::compute);
}

int widthInCallersFont(const Draft& draft, std::string_view text) {
  const std::optional<FontTexts>& given = draft.description.texts.font;
  if (!given) return 0;

  constexpr int largestSize = 2000;
  const int height = std::clamp(vm::parseLeadingInteger(given->height), -largestSize, largestSize);
  platform::LogFont font{.height = height < 0 ? fontHeightOfPoints(-height) : pixelsOfStoredHeight(height),
                         .width = draft.style.scale().toPixelsX(std::clamp(vm::parseLeadingInteger(given->width), 0, largestSize)),
                         .weight = vm::parseLeadingInteger(given->weight),
                         .italic = isSet(given->italic),
                         .underline = isSet(given->underline),
                         .charSet = std::uint8_t(vm::parseLeadingInteger(given->charset)),
                         .faceName = given->face};
  setPitch(font, vm::parseLeadingInteger(given->pitch));
  setFamily(font, vm::parseLeadingInteger(given->family));
  return draft.sizeOf(text, {.font = platform::Font(font)}).cx;
}

}  // namespace vn::generator
