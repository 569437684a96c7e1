#include "hostapi/text.h"

#include "platform/text/codepage.h"

namespace vm {

bool equalsIgnoringAsciiCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) { return asciiLower(x) == asciiLower(y); });
}

std::string_view trimTrailingBlanks(std::string_view text) { return text.substr(0, text.find_last_not_of(' ') + 1); }

std::string_view trimSurroundingBlanks(std::string_view text) {
  text = trimTrailingBlanks(text);
  return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

std::string toHexLiteral(std::string_view bytes) {
  std::string text = "0x";
  for (const char byte : bytes) {
    for (const int digit : {(byte >> 4) & 15, byte & 15}) text += "0123456789ABCDEF"[digit];
  }
  return text;
}

unsigned foldCharacter(unsigned character) {
  const auto& page = platform::CodePage::active();
  if (character > 255) {
    constexpr unsigned fullWidth = 0xFF00 - 0x20;
    const unsigned unicode = page.toUnicode(character);
    if (unicode > fullWidth + 0x20 && unicode < fullWidth + 0x7F) character = unicode - fullWidth;
  }
  return page.charUpper(character);
}

void appendTabSeparatedItem(std::string& text, std::string_view item) {
  const bool needsQuotes = item.find_first_of("\t\r\n") != item.npos || item.starts_with('"');
  if (!needsQuotes) {
    text += item;
    return;
  }

  text += '"';
  for (const char c : item) text.append(c == '"' ? 2 : 1, c);
  text += '"';
}

}  // namespace vm
