#include "platform/sqlserver/values/strings.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

#include "platform/sqlserver/values/names.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// True for every byte of a UTF-8 character but the first.
bool isContinuationByte(char byte) { return (byte & 0xc0) == 0x80; }

// For each byte, the rank of the ASCII character in the collation. It is 0 for bytes that only CodePage::compare can place: those
// outside printable ASCII, and the hyphen and apostrophe, which count only between texts that are otherwise equal.
using AsciiRanks = std::array<std::uint8_t, 256>;

AsciiRanks computeAsciiRanks() {
  std::vector<char> characters;
  for (char c = ' '; c <= '~'; c++) {
    if (c != '-' && c != '\'' && c == asciiLower(c)) characters.push_back(c);
  }
  const CodePage& page = CodePage::active();
  std::ranges::sort(characters, [&](char a, char b) { return page.compare({&a, 1}, {&b, 1}) < 0; });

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

// Applies CodePage::charUpper or charLower to the single-byte characters of `text`.
std::string mapCase(std::string_view text, unsigned (CodePage::*map)(unsigned) const) {
  const CodePage& page = CodePage::active();
  std::string bytes = page.fromUtf8(text);

  for (std::size_t offset = 0; offset < bytes.size();) {
    const std::size_t size = page.charSize(bytes, offset);
    if (size == 1) bytes[offset] = char((page.*map)(std::uint8_t(bytes[offset])));
    offset += size;
  }
  return page.toUtf8(bytes);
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

std::size_t codePageLength(std::string_view text) { return isAscii(text) ? text.size() : CodePage::active().fromUtf8(text).size(); }

std::string truncateToCodePageLength(std::string_view text, std::size_t length) {
  if (isAscii(text)) return std::string(text.substr(0, length));

  const CodePage& page = CodePage::active();
  const std::string bytes = page.fromUtf8(text);
  std::size_t end = 0;
  while (end < bytes.size() && end + page.charSize(bytes, end) <= length) end += page.charSize(bytes, end);
  return page.toUtf8(std::string_view(bytes).substr(0, end));
}

void padToCodePageLength(std::string& text, std::size_t length) {
  const std::size_t currentLength = codePageLength(text);
  if (currentLength < length) text.append(length - currentLength, ' ');
}

std::string toUpperCase(std::string_view text) {
  if (!isAscii(text)) return mapCase(text, &CodePage::charUpper);

  std::string result(text);
  for (char& c : result) {
    if (c >= 'a' && c <= 'z') c = char(c - 'a' + 'A');
  }
  return result;
}

std::string toLowerCase(std::string_view text) { return isAscii(text) ? lowerCase(text) : mapCase(text, &CodePage::charLower); }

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

  const CodePage& page = CodePage::active();
  return page.compare(page.fromUtf8(toLowerCase(a)), page.fromUtf8(toLowerCase(b)));
}

}  // namespace platform::sqlserver
