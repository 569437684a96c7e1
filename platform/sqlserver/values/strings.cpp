#include "platform/sqlserver/values/strings.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

#include "platform/sqlserver/values/names.h"
#include "platform/text/codepage.h"
#include "platform/text/collation.h"
#include "platform/text/letters.h"
#include "platform/text/utf8.h"

namespace platform::sqlserver {
namespace {

// True for every byte of a UTF-8 character but the first.
bool isContinuationByte(char byte) { return (byte & 0xc0) == 0x80; }

// For each byte, the rank of the ASCII character in the collation. It is 0 for bytes that only compareWords can place: those outside
// printable ASCII, and the hyphen and apostrophe, which count only between texts that are otherwise equal.
using AsciiRanks = std::array<std::uint8_t, 256>;

AsciiRanks computeAsciiRanks() {
  std::vector<char> characters;
  for (char c = ' '; c <= '~'; c++) {
    if (c != '-' && c != '\'' && c == asciiLower(c)) characters.push_back(c);
  }
  std::ranges::sort(characters, {}, [](char c) { return sortPositionOf(c); });

  AsciiRanks ranks{};
  for (std::size_t i = 0; i < characters.size(); i++) ranks[characters[i]] = std::uint8_t(i + 1);
  for (char c = 'A'; c <= 'Z'; c++) ranks[c] = ranks[asciiLower(c)];
  return ranks;
}

// Compares without converting the texts. Returns nullopt if the first difference is at a character that has no rank.
std::optional<int> compareByAsciiRanks(std::string_view a, std::string_view b) {
  static const AsciiRanks ranks = computeAsciiRanks();

  const std::size_t sharedLength = std::min(a.size(), b.size());
  for (std::size_t i = 0; i < sharedLength; i++) {
    if (a[i] == b[i]) continue;
    const int rankA = ranks[std::uint8_t(a[i])];
    const int rankB = ranks[std::uint8_t(b[i])];
    if (rankA == 0 || rankB == 0) return std::nullopt;
    if (rankA != rankB) return rankA < rankB ? -1 : 1;
  }
  if (a.size() == b.size()) return 0;

  const std::string_view longer = a.size() > b.size() ? a : b;
  if (ranks[std::uint8_t(longer[sharedLength])] == 0) return std::nullopt;
  return a.size() > b.size() ? 1 : -1;
}

// Replaces each character by what `map` returns for it.
template <typename Map>
std::string mapCharacters(std::string_view text, Map map) {
  std::string result;
  for (std::size_t begin = 0, end = 0; begin < text.size(); begin = end) {
    const char32_t character = decodeUtf8(text, end);
    const char32_t mapped = character > UINT16_MAX ? character : map(char16_t(character));
    if (mapped == character) {
      result += text.substr(begin, end - begin);
    } else {
      appendUtf8(result, char16_t(mapped));
    }
  }
  return result;
}

// The Arabic code page, for example, has only the lower case of the letters that French needs. They stay as they are, to be readable.
char16_t readableUpperCase(char16_t character) {
  const CodePage& page = CodePage::active();
  const char16_t upper = letterForms(character).upper;
  const bool isLost = page.fromUnicode(upper) == 0 && page.fromUnicode(character) != 0;
  return isLost ? character : upper;
}

// The number of bytes that the character at `offset` takes in the active code page. One that the page lacks counts as a single byte. The
// function advances past the character.
std::size_t takeCodePageSize(std::string_view text, std::size_t& offset) {
  return CodePage::active().fromUnicode(decodeUtf8(text, offset)) > UINT8_MAX ? 2 : 1;
}

}  // namespace

// Every text of every result row passes through here, so eight bytes are tested at a time.
bool isAscii(std::string_view text) {
  constexpr std::uint64_t highBits = 0x8080808080808080;
  std::uint64_t allBits = 0;
  std::size_t offset = 0;
  for (std::uint64_t word = 0; offset + sizeof word <= text.size(); offset += sizeof word) {
    std::memcpy(&word, text.data() + offset, sizeof word);
    allBits |= word;
  }
  for (; offset < text.size(); offset++) allBits |= std::uint8_t(text[offset]);
  return (allBits & highBits) == 0;
}

std::string_view trimLeadingBlanks(std::string_view text) {
  while (text.starts_with(' ')) text.remove_prefix(1);
  return text;
}

std::string_view trimTrailingBlanks(std::string_view text) {
  while (text.ends_with(' ')) text.remove_suffix(1);
  return text;
}

std::string_view trimBlanks(std::string_view text) { return trimLeadingBlanks(trimTrailingBlanks(text)); }

std::int64_t characterCount(std::string_view text) { return std::ssize(text) - std::ranges::count_if(text, isContinuationByte); }

std::size_t characterOffset(std::string_view text, std::int64_t index) {
  std::size_t offset = 0;
  for (; index > 0 && offset < text.size(); index--) {
    offset++;
    while (offset < text.size() && isContinuationByte(text[offset])) offset++;
  }
  return offset;
}

std::string_view substring(std::string_view text, std::int64_t start, std::int64_t length) {
  if (start < 1) {
    length -= 1 - start;
    start = 1;
  }
  const std::string_view rest = text.substr(characterOffset(text, start - 1));
  return rest.substr(0, characterOffset(rest, length));
}

std::string_view truncateUtf8(std::string_view text, std::size_t size) {
  while (size > 0 && size < text.size() && isContinuationByte(text[size])) size--;
  return text.substr(0, size);
}

std::size_t codePageLength(std::string_view text) {
  if (isAscii(text)) return text.size();

  std::size_t length = 0;
  for (std::size_t offset = 0; offset < text.size();) length += takeCodePageSize(text, offset);
  return length;
}

std::string truncateToCodePageLength(std::string_view text, std::size_t length) {
  std::size_t end = 0;
  for (std::size_t next = 0; end < text.size(); end = next) {
    const std::size_t size = takeCodePageSize(text, next);
    if (size > length) break;
    length -= size;
  }
  return std::string(text.substr(0, end));
}

void padToCodePageLength(std::string& text, std::size_t length) {
  const std::size_t currentLength = codePageLength(text);
  if (currentLength < length) text.append(length - currentLength, ' ');
}

std::string toUpperCase(std::string_view text) {
  if (!isAscii(text)) return mapCharacters(text, readableUpperCase);

  std::string result(text);
  for (char& c : result) {
    if (c >= 'a' && c <= 'z') c = char(c - 'a' + 'A');
  }
  return result;
}

std::string toLowerCase(std::string_view text) {
  return isAscii(text) ? lowerCase(text) : mapCharacters(text, [](char16_t character) { return letterForms(character).lower; });
}

std::string toHexadecimal(std::string_view bytes) {
  constexpr std::string_view digits = "0123456789ABCDEF";
  std::string text;
  for (const std::uint8_t byte : bytes) text += {digits[byte / 16], digits[byte % 16]};
  return text;
}

std::string join(std::string_view separator, const std::vector<std::string>& parts) {
  std::string result;
  for (std::size_t i = 0; i < parts.size(); i++) {
    if (i > 0) result += separator;
    result += parts[i];
  }
  return result;
}

int compareTexts(std::string_view a, std::string_view b) {
  a = trimTrailingBlanks(a);
  b = trimTrailingBlanks(b);
  if (const auto order = compareByAsciiRanks(a, b)) return *order;
  return compareWords(a, b);
}

}  // namespace platform::sqlserver
