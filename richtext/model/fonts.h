#pragma once
// The font table of a document. Each entry is a face, a size and a style, made once for the screen and once for the printer. Runs name
// their font by its index. Entries are never removed, so an index stays valid; entry 0 is the default font.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/font.h"
#include "platform/text/codepage.h"
#include "richtext/model/page.h"
#include "richtext/protocol.h"

namespace richtext {

struct FontEntry {
  // In quarter points.
  int size = 0;

  // Style flags. Entries that differ only in subscript or superscript have the same fonts.
  std::uint8_t style = 0;

  platform::Font screen{};
  platform::Font printer{};

  // The screen font has the height in pixels that its description gave, instead of one that follows from the size.
  bool asDescribed = false;

  const std::string& face() const { return printer.logFont().faceName; }
};

using FontTable = std::vector<FontEntry>;

// These convert between a size in quarter points and the height of the characters in pixels. The second rounds to whole points.
int quarterPointsToPixels(int size, int pixelsPerInch);
int pixelsToQuarterPoints(int height, int pixelsPerInch);

// Returns the bold, underline, italic and strikeOut flags that describe a font.
std::uint8_t styleOf(const platform::LogFont& font);
platform::LogFont withStyle(platform::LogFont font, std::uint8_t style);

// The variants of a face for other scripts are named with a suffix, such as " CE". A name without one has the default character set.
inline constexpr std::uint8_t defaultCharSet = 1;
std::uint8_t charSetOfFace(std::string_view face);
std::string faceForCharSet(std::string face, int charSet);

// Returns the code page in which such a variant shows the bytes of a text. It is the active one for all other fonts.
const platform::CodePage& codePageOf(const FontEntry& font);

// Returns the description of a new document's font, which is Tms Rmn of 10 points.
FontDescription defaultFontDescription();

// Makes an entry without adding it to a table; `style` overrides the weight and so on of the description. If the description has no size,
// `unit` (screenPixels, printerPixels or quarterPoints) says how its height is meant. `asDescribed` is Options::fontsAsDescribed.
FontEntry makeFontEntry(const FontDescription& description, std::uint8_t style, int unit, const PrinterPage& page,
                        bool asDescribed = false);

// Returns a copy of the entry in another style.
FontEntry restyled(const FontEntry& entry, std::uint8_t style);

// Returns the index of the first entry with the same face (in any case), size and style, and appends `entry` if there is none.
// Returns nullopt if the table is full.
std::optional<std::uint16_t> findOrAddFont(FontTable& fonts, const FontEntry& entry);

// Returns the index of the font without a script that looks like this one. It is added if necessary.
std::uint16_t fontForActiveCodePage(FontTable& fonts, std::uint16_t index);

// Makes all fonts anew for another printer.
void remakeFonts(FontTable& fonts, const PrinterPage& page);

}  // namespace richtext
