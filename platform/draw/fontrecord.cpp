#include "platform/draw/fontrecord.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/draw/cairohandles.h"

namespace platform {
namespace {

// The height of a line if the description gives none.
constexpr int defaultLineHeight = 16;

// Up to this size, the width of every character fits into 16 bits.
constexpr int maxFontSize = 16000;

struct CharSetCodePage {
  int charSet;
  int codePage;
};
constexpr CharSetCodePage charSetCodePages[] = {
    {161, 1253},  // GREEK_CHARSET
    {162, 1254},  // TURKISH_CHARSET
    {204, 1251},  // RUSSIAN_CHARSET
    {238, 1250},  // EASTEUROPE_CHARSET
};

const CodePage& codePageOf(const LogFont& font) {
  if (CodePage::active().compareNoCase(font.faceName, "Symbol") == 0) return *CodePage::byNumber(CodePage::symbolNumber);

  const auto found = std::ranges::find(charSetCodePages, font.charSet, &CharSetCodePage::charSet);
  const CodePage* const page = found == std::end(charSetCodePages) ? nullptr : CodePage::byNumber(found->codePage);
  return page ? *page : CodePage::active();
}

// Control characters take no space, and neither do the private use characters that CodePage gives to unassigned bytes.
bool isInvisible(char16_t unicode) {
  const bool isControl = unicode < ' ' || (unicode >= 0x7F && unicode <= 0x9F);
  const bool isUnassignedByte = unicode >= 0xF7A0 && unicode <= 0xF7FF;
  return isControl || isUnassignedByte;
}

cairo_scaled_font_t* createScreenFont(const FontRecord& font) {
  const cairo_matrix_t glyphs = font.glyphMatrix();
  cairo_matrix_t identity;
  cairo_matrix_init_identity(&identity);
  const CairoFontOptions options = makeFontOptions(CAIRO_ANTIALIAS_GRAY, CAIRO_HINT_STYLE_SLIGHT);

  // Without this, cairo takes some letters for lower than they are, and cuts them off when they overlap their neighbors.
  cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_ON);
  return cairo_scaled_font_create(font.face.cairoFace, &glyphs, &identity, options.get());
}

int designWidthOf(const FontFace& face, char16_t unicode) { return face.glyphMetrics(face.glyph(unicode)).advance; }

}  // namespace

FontRecord::FontRecord(const LogFont& description, int characterExtra, Param index, MissingCharacters missingCharacters)
    : logFont(description),
      characterExtra(characterExtra),
      index(index),
      face(fontFaceFor(description)),
      codePage(codePageOf(description)),
      missingCharacters_(missingCharacters) {
  computeSize();
  screenFont = createScreenFont(*this);
  buildCharacterTable();
  computeWidthMetrics();
  computeDecorations();
}

cairo_matrix_t FontRecord::glyphMatrix() const {
  cairo_matrix_t matrix;
  cairo_matrix_init(&matrix, /*xx=*/emWidth, /*yx=*/0, /*xy=*/-face.syntheticSlant * emWidth, /*yy=*/emHeight, /*x0=*/0, /*y0=*/0);
  return matrix;
}

int FontRecord::scaleRounded(int designUnits) const {
  return int((2 * std::int64_t(designUnits) * std::int64_t(emHeight) + face.unitsPerEm) / (2 * face.unitsPerEm));
}

int FontRecord::scaleRoundedUp(int designUnits) const {
  return int((designUnits * std::int64_t(emHeight) + face.unitsPerEm - 1) / face.unitsPerEm);
}

void FontRecord::computeSize() {
  const int requested = logFont.height == 0 ? defaultLineHeight : std::clamp(logFont.height, -maxFontSize, maxFontSize);
  const bool isLineHeight = requested > 0;
  const int em = std::max(1, isLineHeight ? int(std::int64_t(requested) * face.unitsPerEm / (face.ascent + face.descent)) : -requested);
  emHeight = em;

  // A requested line height is met exactly, and the ascent absorbs the rounding.
  metrics.descent = scaleRoundedUp(face.descent);
  metrics.ascent = isLineHeight ? requested - metrics.descent : scaleRoundedUp(face.ascent);
  metrics.height = metrics.ascent + metrics.descent;
  metrics.internalLeading = metrics.height - em;
  metrics.externalLeading = scaleRounded(face.lineGap);

  // A requested width stretches the font until "x" has that width.
  const double requestedWidth = std::abs(std::clamp(logFont.width, -maxFontSize, maxFontSize));
  emWidth = requestedWidth == 0 ? em : requestedWidth * face.unitsPerEm / std::max(1, designWidthOf(face, 'x'));
}

void FontRecord::buildCharacterTable() {
  for (unsigned byte = 0; byte < singleByteCharacters_.size(); byte++) {
    // A lone lead byte is invisible, like the character 0.
    const char16_t unicode = face.isSymbolFont ? char16_t(byte) : codePage.toUnicode(byte);
    singleByteCharacters_[byte] = makeCharacter(codePage.isLeadByte(static_cast<unsigned char>(byte)) ? char16_t(0) : unicode);
  }
  singleByteCharacters_['\t'] = singleByteCharacters_[' '];

  // Check boxes draw their mark with a byte of Wingdings, and the criteria dialog an arrow, so these must also work with a replacement
  // font. Nearly every font has the square root sign, which looks similar to the mark.
  const bool replacesWingdings = !face.isSymbolFont && CodePage::active().compareNoCase(logFont.faceName, "Wingdings") == 0;
  if (replacesWingdings) {
    constexpr unsigned char wingdingsDownArrow = 0xF2;
    constexpr char16_t downArrow = 0x21E9;
    singleByteCharacters_[wingdingsDownArrow] = makeCharacter(downArrow);

    constexpr unsigned char wingdingsCheckMark = 0xFC;
    constexpr char16_t checkMark = 0x2713;
    constexpr char16_t squareRoot = 0x221A;
    singleByteCharacters_[wingdingsCheckMark] = makeCharacter(face.glyph(checkMark) != 0 ? checkMark : squareRoot);
  }
}

void FontRecord::computeWidthMetrics() {
  for (std::size_t byte = 0; byte < widths.size(); byte++) {
    widths[byte] = std::int16_t(std::min<int>(singleByteCharacters_[byte].width, std::numeric_limits<std::int16_t>::max()));
  }
  metrics.aveCharWidth = singleByteCharacters_['x'].width - characterExtra;
  metrics.maxCharWidth = std::ranges::max(widths) - characterExtra;

  constexpr int variablePitchFlag = 1;
  constexpr int trueTypeFlags = 6;
  const bool hasVariablePitch = designWidthOf(face, 'i') != designWidthOf(face, 'W');
  metrics.pitchAndFamily =
      std::uint8_t((logFont.pitchAndFamily & fontFamilyMask) | trueTypeFlags | (hasVariablePitch ? variablePitchFlag : 0));
}

void FontRecord::computeDecorations() {
  decorationThickness = std::max(1, scaleRounded(face.decorationThickness));
  strikeOutTop = metrics.ascent - scaleRounded(face.strikeOutPosition) - decorationThickness / 2;

  // The underline keeps at least one pixel of distance from the baseline, but it never leaves the line.
  const int belowBaseline = std::max(1, scaleRounded(-face.underlinePosition) - decorationThickness / 2);
  underlineTop = std::min(metrics.ascent + belowBaseline, metrics.height - decorationThickness);
}

FontRecord::Character FontRecord::makeCharacter(char16_t unicode) const {
  if (isInvisible(unicode)) return {.width = 0, .glyph = face.glyph(' ')};

  const std::uint32_t glyph = face.glyph(unicode);
  if (glyph == 0) {
    if (const std::optional<Character> found = findInOtherFonts(unicode)) return *found;
  }

  const FontFace::GlyphMetrics& design = face.glyphMetrics(glyph);
  const double scale = emWidth / face.unitsPerEm;
  return {.width = int(std::floor(design.advance * scale + 0.5)) + characterExtra,
          .glyph = glyph,
          .inkLeft = int(std::floor(design.inkLeft * scale)),
          .inkRight = int(std::ceil(design.inkRight * scale))};
}

std::optional<FontRecord::Character> FontRecord::findInOtherFonts(char16_t unicode) const {
  if (missingCharacters_ == MissingCharacters::stayMissing) return std::nullopt;

  const std::vector<std::string>& faces = facesForMissingCharacters(codePage);
  for (std::size_t i = 0; i < faces.size(); i++) {
    if (i == otherFonts_.size()) {
      LogFont other = logFont;
      other.faceName = faces[i];
      other.height = -int(emHeight);
      otherFonts_.push_back(std::make_unique<const FontRecord>(other, characterExtra, index, MissingCharacters::stayMissing));
    }

    Character character = otherFonts_[i]->makeCharacter(unicode);
    character.otherFont = otherFonts_[i].get();
    if (character.glyph != 0) return character;
  }
  return std::nullopt;
}

const FontRecord::Character& FontRecord::doubleByteCharacter(unsigned code) const {
  const auto [cached, isNew] = doubleByteCharacters_.try_emplace(code);
  if (isNew) cached->second = makeCharacter(codePage.toUnicode(code));
  return cached->second;
}

int FontRecord::width(std::string_view text) const {
  int sum = 0;
  if (codePage.maxCharSize() == 1) {
    for (const unsigned char byte : text) sum += widths[byte];
  } else {
    forEachCharacter(text, [&](const Character& character, std::size_t /*offset*/, std::size_t /*size*/) { sum += character.width; });
  }
  return sum;
}

HorizontalExtent FontRecord::inkExtent(std::string_view text) const {
  std::optional<HorizontalExtent> extent;
  int x = 0;
  forEachCharacter(text, [&](const Character& character, std::size_t /*offset*/, std::size_t /*size*/) {
    const HorizontalExtent ink{x + character.inkLeft, x + character.inkRight};
    const bool isVisible = ink.left < ink.right;
    if (isVisible) extent = extent ? HorizontalExtent{std::min(extent->left, ink.left), std::max(extent->right, ink.right)} : ink;
    x += character.width;
  });
  return extent.value_or(HorizontalExtent{});
}

}  // namespace platform
