#include "platform/draw/font.h"

#include <cairo.h>

#include <deque>

#include "platform/draw/fontrecord.h"
#include "platform/draw/textlines.h"

namespace platform {
namespace {

constexpr int systemHeight = 16, tallest = 16000;  // no character is wider than a width can say

int roundHalfUp(std::int64_t value, std::int64_t by, std::int64_t parts) { return int((2 * value * by + parts) / (2 * parts)); }
int roundUp(std::int64_t value, std::int64_t by, std::int64_t parts) { return int((value * by + parts - 1) / parts); }

const CodePage& pageOf(std::uint8_t charSet) {
  constexpr std::pair<int, int> pages[] = {{161, 1253}, {162, 1254}, {204, 1251}, {238, 1250}};
  for (const auto& [set, number] : pages) {
    if (set != charSet) continue;
    if (const CodePage* page = CodePage::byNumber(number)) return *page;
  }
  return CodePage::active();
}

// Characters that are told apart by what they do, not by a picture.
bool isControl(char16_t character) {
  constexpr char16_t meaningless = 0xF7A0;  // and above: bytes that the code page leaves out
  return character < ' ' || (character >= 0x7F && character < 0xA0) || (character >= meaningless && character < 0xF800);
}

_cairo_scaled_font* scaledFont(const FontFace& face, double emWidth, double emHeight) {
  cairo_matrix_t size, identity;
  cairo_matrix_init_scale(&size, emWidth, emHeight);
  cairo_matrix_init_identity(&identity);
  const std::unique_ptr<cairo_font_options_t, decltype(&cairo_font_options_destroy)> options(cairo_font_options_create(),
                                                                                             cairo_font_options_destroy);
  cairo_font_options_set_antialias(options.get(), CAIRO_ANTIALIAS_GRAY);
  cairo_font_options_set_hint_style(options.get(), CAIRO_HINT_STYLE_SLIGHT);
  cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_OFF);
  return cairo_scaled_font_create(face.cairo, &size, &identity, options.get());
}

struct Key {
  LogFont description;
  int characterExtra;
  bool operator==(const Key&) const = default;
};
struct Hash {
  std::size_t operator()(const Key& key) const {
    const LogFont& font = key.description;
    std::size_t hash = std::hash<std::string_view>()(font.faceName);
    for (const int member :
         {font.height, font.width, font.escapement, font.weight, font.italic | font.underline << 8 | font.strikeOut << 16,
          font.charSet | font.pitchAndFamily << 8, key.characterExtra}) {
      hash = hash * 1000003 + std::size_t(member);
    }
    return hash;
  }
};

// Never destroyed: fonts are in use until the last window has gone.
std::deque<FontRecord>& records() {
  static auto& all = *new std::deque<FontRecord>;
  return all;
}

const FontRecord& recordOf(const LogFont& description, int characterExtra) {
  static auto& known = *new std::unordered_map<Key, const FontRecord*, Hash>;
  const FontRecord*& record = known[{description, characterExtra}];
  if (!record) record = &records().emplace_back(description, characterExtra, Param(records().size()));
  return *record;
}

const FontRecord& systemFont() {
  static const FontRecord& record = recordOf({.height = systemHeight, .weight = 700, .faceName = "System"}, 0);
  return record;
}

}  // namespace

FontRecord::FontRecord(const LogFont& description, int extra, Param place)
    : logFont(description), characterExtra(extra), number(place), face(fontFaceFor(description)), codePage(pageOf(description.charSet)) {
  const int asked = std::clamp(description.height, -tallest, tallest), cell = asked == 0 ? systemHeight : asked;
  const int em = std::max(1, cell < 0 ? -cell : int(std::int64_t(cell) * face.unitsPerEm / (face.ascent + face.descent)));
  metrics.descent = roundUp(face.descent, em, face.unitsPerEm);
  metrics.ascent = cell < 0 ? roundUp(face.ascent, em, face.unitsPerEm) : cell - metrics.descent;
  metrics.height = metrics.ascent + metrics.descent;
  metrics.internalLeading = metrics.height - em;
  metrics.externalLeading = roundHalfUp(face.lineGap, em, face.unitsPerEm);

  const int average = std::max(1, face.glyphMetrics(face.glyph('x')).advance);
  emHeight = emWidth = em;
  if (description.width != 0) emWidth = std::abs(double(std::clamp(description.width, -tallest, tallest))) * face.unitsPerEm / average;
  screenFont = scaledFont(face, emWidth, emHeight);

  for (int byte = 0; byte < 256; byte++) {
    const bool alone = !codePage.isLeadByte(static_cast<unsigned char>(byte));
    singleByteCharacters[byte] = character(!alone ? char16_t(0) : face.isSymbolFont ? char16_t(byte) : codePage.toUnicode(byte));
  }
  singleByteCharacters['\t'] = singleByteCharacters[' '];
  if (!face.isSymbolFont && CodePage::active().compareNoCase(description.faceName, "Wingdings") == 0) {
    constexpr char16_t checkMark = 0x2713, root = 0x221A;  // much alike; nearly every font has the second
    singleByteCharacters[0xFC] = character(face.glyph(checkMark) != 0 ? checkMark : root);
  }
  for (int byte = 0; byte < 256; byte++) widths[byte] = std::int16_t(std::min(singleByteCharacters[byte].width, 0x7FFF));
  metrics.aveCharWidth = singleByteCharacters['x'].width - extra;
  metrics.maxCharWidth = *std::max_element(widths.begin(), widths.end()) - extra;
  const bool isFixed = face.glyphMetrics(face.glyph('i')).advance == face.glyphMetrics(face.glyph('W')).advance;
  constexpr int variablePitch = 1, trueType = 6, family = 0xF0;
  metrics.pitchAndFamily = std::uint8_t((description.pitchAndFamily & family) | trueType | (isFixed ? 0 : variablePitch));

  decorationThickness = std::max(1, roundHalfUp(face.thickness, em, face.unitsPerEm));
  underlineTop = std::min(metrics.ascent + std::max(1, roundHalfUp(-face.underline, em, face.unitsPerEm) - decorationThickness / 2),
                          metrics.height - decorationThickness);
  strikeOutTop = metrics.ascent - roundHalfUp(face.strikeOut, em, face.unitsPerEm) - decorationThickness / 2;
}

FontRecord::Character FontRecord::character(char16_t unicode) const {
  if (isControl(unicode)) return {0, face.glyph(' ')};
  const std::uint32_t glyph = face.glyph(unicode);
  const FontFace::GlyphMetrics& measure = face.glyphMetrics(glyph);
  const double scale = emWidth / face.unitsPerEm;
  return {int(std::floor(measure.advance * scale + 0.5)) + characterExtra, glyph, int(std::floor(measure.left * scale)),
          int(std::ceil(measure.right * scale))};
}

const FontRecord::Character& FontRecord::doubleByteCharacter(unsigned leadAndTrail) const {
  const auto [found, isNew] = doubleByteCharacters.try_emplace(leadAndTrail);
  if (isNew) found->second = character(codePage.toUnicode(leadAndTrail));
  return found->second;
}

int FontRecord::width(std::string_view text) const {
  int sum = 0;
  if (codePage.maxCharSize() == 1) {
    for (const char byte : text) sum += widths[static_cast<unsigned char>(byte)];
  } else {
    forEachCharacter(text, [&](const Character& character, std::size_t, int) { sum += character.width; });
  }
  return sum;
}

Font::Font() : record_(&systemFont()) {}
Font::Font(const LogFont& description, int characterExtra) : record_(&recordOf(description, characterExtra)) {}
const LogFont& Font::logFont() const { return record_->logFont; }
const TextMetrics& Font::getTextMetrics() const { return record_->metrics; }
const std::array<std::int16_t, 256>& Font::getCharWidth() const { return record_->widths; }
Size Font::getTextExtent(std::string_view text) const { return {record_->width(text), record_->metrics.height}; }
Param Font::handle() const { return record_ == &systemFont() ? 0 : record_->number + 1; }

Font Font::fromHandle(Param handle) {
  Font font;
  if (handle > 0 && handle <= Param(records().size())) font.record_ = &records()[std::size_t(handle - 1)];
  return font;
}

Size Font::calcRect(std::string_view text, int width, unsigned format) const {
  Size size;
  for (const TextLine& line : breakIntoLines(*record_, MnemonicText(text, format).text, width, format)) {
    size.cx = std::max(size.cx, line.width);
    size.cy += record_->metrics.height;
  }
  return size;
}

}  // namespace platform
