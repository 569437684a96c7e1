#include "hostapi/formats/formatcolor.h"

#include <algorithm>

#include "hostapi/formats/number.h"
#include "hostapi/text.h"

namespace vm {

std::optional<platform::Color> parseColorKeyword(std::string_view word) {
  struct NamedColor {
    std::string_view name;
    platform::Color color;
  };
  static constexpr NamedColor namedColors[] = {{"BLACK", 0x000000},   {"BLUE", 0xFF0000}, {"CYAN", 0xFFFF00},  {"GREEN", 0x00FF00},
                                               {"MAGENTA", 0xFF00FF}, {"RED", 0x0000FF},  {"WHITE", 0xFFFFFF}, {"YELLOW", 0x00FFFF}};
  for (const auto& [name, color] : namedColors) {
    if (equalsIgnoringAsciiCase(word, name)) return color;
  }

  constexpr int maxColor = 0xFFFFFF;
  if (word.empty() || !std::ranges::all_of(word, isDigit) || parseLeadingInteger(word) > maxColor) return std::nullopt;
  return platform::Color(parseLeadingInteger(word));
}

}  // namespace vm
