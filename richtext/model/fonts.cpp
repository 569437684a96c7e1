#include "richtext/model/fonts.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "mbcs/mbcs.h"
#include "platform/draw/lengthunits.h"

namespace richtext {
namespace {

using platform::Font;
using platform::LogFont;

// The largest indexes are reserved for indexAtCaret and for error results.
constexpr std::size_t maxFonts = 0xFFFD;

// Sizes are stored in 16 bits.
constexpr int maxFontSize = 0x7FFF;

constexpr std::uint8_t trueTypePrecision = 4;
constexpr std::uint8_t romanVariablePitch = 0x12;

Font fontOfSize(LogFont font, int size, const platform::Device& device) {
  font.height = -std::max(quarterPointsToPixels(size, device.logPixelsY), 1);
  return Font(font);
}

// Returns the screen's counterpart of a printer font, with the family and the pitch that the printer font has turned out to have.
Font screenFontFor(const Font& printer, int size) {
  constexpr int familyBits = 0xF0;
  constexpr int hasVariablePitch = 1;
  constexpr int fixedPitch = 1;
  constexpr int variablePitch = 2;

  const int found = printer.getTextMetrics().pitchAndFamily;
  LogFont font = printer.logFont();
  font.pitchAndFamily = static_cast<std::uint8_t>((found & familyBits) | (found & hasVariablePitch ? variablePitch : fixedPitch));
  return fontOfSize(font, size, platform::screenDevice());
}

int sizeOf(const FontDescription& description, int unit, const PrinterPage& page) {
  if (description.size != 0) return std::abs(std::clamp(description.size, -maxFontSize, maxFontSize));

  // A height of 0 stands for the default one, as it does in any description of a font.
  const platform::Device& screen = platform::screenDevice();
  if (description.font.height == 0) {
    const platform::TextMetrics metrics = Font(description.font).getTextMetrics();
    return pixelsToQuarterPoints(metrics.height - metrics.internalLeading, screen.logPixelsY);
  }

  const int height = std::abs(std::clamp(description.font.height, -maxFontSize, maxFontSize));
  if (unit >= quarterPoints) return height;
  const platform::Device& device = unit == screenPixels ? screen : page.device;
  return std::min(pixelsToQuarterPoints(height, device.logPixelsY), maxFontSize);
}

struct Script {
  std::uint8_t charSet;
  std::string_view suffix;
};

constexpr Script scripts[] = {{238, " CE"}, {204, " CYR"}, {161, " Greek"}, {162, " TUR"}};

// Returns the script whose suffix ends the name, or the end of `scripts`.
const Script* scriptOfFace(std::string_view face) {
  return std::ranges::find_if(scripts, [&](const Script& script) {
    return face.size() > script.suffix.size() && mbcs::compareNoCase(face.substr(face.size() - script.suffix.size()), script.suffix) == 0;
  });
}

}  // namespace

int quarterPointsToPixels(int size, int pixelsPerInch) {
  return static_cast<int>((std::llabs(size) * pixelsPerInch * 10 / quartersPerPoint + 5) / platform::pointsPerInch / 10);
}

int pixelsToQuarterPoints(int height, int pixelsPerInch) {
  constexpr int roundsUpFrom = 38;
  const long long hundredths = std::llabs(height) * platform::pointsPerInch * 100 / pixelsPerInch;
  return static_cast<int>(hundredths / 100 + (hundredths % 100 >= roundsUpFrom ? 1 : 0)) * quartersPerPoint;
}

std::uint8_t styleOf(const LogFont& font) {
  int style = 0;
  if (font.weight > platform::FW_NORMAL) style |= bold;
  if (font.underline) style |= underline;
  if (font.italic) style |= italic;
  if (font.strikeOut) style |= strikeOut;
  return static_cast<std::uint8_t>(style);
}

LogFont withStyle(LogFont font, std::uint8_t style) {
  font.weight = style & bold ? platform::FW_BOLD : platform::FW_NORMAL;
  font.italic = (style & italic) != 0;
  font.underline = (style & underline) != 0;
  font.strikeOut = (style & strikeOut) != 0;
  return font;
}

std::uint8_t charSetOfFace(std::string_view face) {
  const Script* const script = scriptOfFace(face);
  return script == std::end(scripts) ? defaultCharSet : script->charSet;
}

std::string faceForCharSet(std::string face, int charSet) {
  if (const Script* former = scriptOfFace(face); former != std::end(scripts)) face.resize(face.size() - former->suffix.size());
  if (const Script* wanted = std::ranges::find(scripts, charSet, &Script::charSet); wanted != std::end(scripts)) face += wanted->suffix;
  return face;
}

const platform::CodePage& codePageOf(const FontEntry& font) {
  const platform::CodePage& codePage = font.printer.codePage();
  return codePage.number() == platform::CodePage::symbolNumber ? platform::CodePage::active() : codePage;
}

FontDescription defaultFontDescription() {
  return {
      .size = 40,
      .font = {.charSet = defaultCharSet, .outPrecision = trueTypePrecision, .pitchAndFamily = romanVariablePitch, .faceName = "Tms Rmn"}};
}

FontEntry makeFontEntry(const FontDescription& description, std::uint8_t style, int unit, const PrinterPage& page, bool asDescribed) {
  const LogFont font = withStyle(description.font, style);
  FontEntry entry{.size = sizeOf(description, unit, page), .style = style, .asDescribed = asDescribed && unit == screenPixels};
  entry.printer = fontOfSize(font, entry.size, page.device);
  entry.screen = entry.asDescribed ? Font(font) : screenFontFor(entry.printer, entry.size);
  return entry;
}

FontEntry restyled(const FontEntry& entry, std::uint8_t style) {
  FontEntry result = entry;
  result.style = style;
  result.screen = Font(withStyle(entry.screen.logFont(), style));
  result.printer = Font(withStyle(entry.printer.logFont(), style));
  return result;
}

std::optional<std::uint16_t> findOrAddFont(FontTable& fonts, const FontEntry& entry) {
  const auto isSame = [&](const FontEntry& other) {
    return other.size == entry.size && other.style == entry.style && mbcs::compareNoCase(other.face(), entry.face()) == 0;
  };
  const std::size_t index = std::ranges::find_if(fonts, isSame) - fonts.begin();
  if (index >= maxFonts) return std::nullopt;

  if (index == fonts.size()) fonts.push_back(entry);
  return static_cast<std::uint16_t>(index);
}

std::uint16_t fontForActiveCodePage(FontTable& fonts, std::uint16_t index) {
  if (index >= fonts.size() || codePageOf(fonts[index]).number() == platform::CodePage::active().number()) return index;

  FontEntry entry = fonts[index];
  for (Font* const font : {&entry.screen, &entry.printer}) {
    LogFont description = font->logFont();
    description.charSet = defaultCharSet;
    description.faceName = faceForCharSet(description.faceName, defaultCharSet);
    *font = Font(description);
  }
  return findOrAddFont(fonts, entry).value_or(index);
}

void remakeFonts(FontTable& fonts, const PrinterPage& page) {
  for (FontEntry& entry : fonts) {
    entry.printer = fontOfSize(entry.printer.logFont(), entry.size, page.device);
    if (!entry.asDescribed) entry.screen = screenFontFor(entry.printer, entry.size);
  }
}

}  // namespace richtext
