#include "hostapi/text.h"

#include <algorithm>
#include <climits>

#include "mbcs/mbcs.h"
#include "platform/text/codepage.h"

namespace vm {

bool equalsIgnoringAsciiCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) { return asciiLower(x) == asciiLower(y); });
}

std::string_view trimLeadingBlanks(std::string_view text) { return text.substr(std::min(text.find_first_not_of(' '), text.size())); }

std::string_view trimTrailingBlanks(std::string_view text) { return text.substr(0, text.find_last_not_of(' ') + 1); }

std::string_view trimSurroundingBlanks(std::string_view text) { return trimLeadingBlanks(trimTrailingBlanks(text)); }

std::string textToHeading(std::string_view name) {
  std::string heading = mbcs::lower(name);
  bool beginsWord = true;
  for (std::size_t offset = 0; offset < heading.size(); offset += mbcs::charSize(heading, offset)) {
    if (heading[offset] == '_') heading[offset] = ' ';
    if (beginsWord && mbcs::charSize(heading, offset) == 1) heading[offset] = mbcs::upper(heading.substr(offset, 1))[0];
    beginsWord = mbcs::isSpace(heading[offset]);
  }
  return heading;
}

std::string toHexLiteral(std::string_view bytes) {
  constexpr std::string_view hexDigits = "0123456789ABCDEF";
  std::string literal = "0x";
  for (const unsigned char byte : bytes) {
    literal += hexDigits[byte / 16];
    literal += hexDigits[byte % 16];
  }
  return literal;
}

void appendInDoubleQuotes(std::string& text, std::string_view item) {
  text += '"';
  for (const char c : item) text.append(c == '"' ? 2 : 1, c);
  text += '"';
}

void appendTabSeparatedItem(std::string& text, std::string_view item) {
  if (item.starts_with('"') || std::ranges::any_of(item, endsTabSeparatedItem))
    appendInDoubleQuotes(text, item);
  else
    text += item;
}

unsigned foldCharacter(unsigned character) {
  // Unicode has the full-width forms of the characters from "!" to "~" in the same order as ASCII.
  constexpr unsigned firstFullWidth = 0xFF01;
  constexpr unsigned lastFullWidth = 0xFF5E;

  const auto& codePage = platform::CodePage::active();
  if (character > UCHAR_MAX) {
    const unsigned unicode = codePage.toUnicode(character);
    if (unicode >= firstFullWidth && unicode <= lastFullWidth) character = unicode - firstFullWidth + '!';
  }
  return codePage.charUpper(character);
}

}  // namespace vm
