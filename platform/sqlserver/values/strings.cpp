#include "platform/sqlserver/values/strings.h"

#include "platform/sqlserver/values/convert.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// LIKE: `%`, `_`, `[a-f]`, `[^a-f]`. Both texts are in lower case.
class Pattern {
 public:
  Pattern(std::string_view pattern, std::string_view escape) : pattern_(pattern), escape_(escape) {}

  bool matches(std::string_view text) const {
    std::size_t inText = 0, inPattern = 0, retryText = 0, retryPattern = std::string_view::npos;
    while (inText < text.size()) {
      if (inPattern < pattern_.size() && pattern_[inPattern] == '%') {
        retryPattern = ++inPattern;
        retryText = inText;
        continue;
      }
      const std::size_t next = characterOffset(text.substr(inText), 1);
      std::size_t after = inPattern;
      if (inPattern < pattern_.size() && matchesOne(text.substr(inText, next), after)) {
        inText += next;
        inPattern = after;
      } else if (retryPattern != std::string_view::npos) {
        retryText += characterOffset(text.substr(retryText), 1);
        inText = retryText;
        inPattern = retryPattern;
      } else {
        return false;
      }
    }
    while (inPattern < pattern_.size() && pattern_[inPattern] == '%') inPattern++;
    return inPattern == pattern_.size();
  }

 private:
  std::string_view take(std::size_t& at) const {
    const std::string_view character = pattern_.substr(at, characterOffset(pattern_.substr(at), 1));
    at += character.size();
    return character;
  }
  bool matchesOne(std::string_view character, std::size_t& at) const {
    const std::string_view wanted = take(at);
    if (!escape_.empty() && wanted == escape_) return take(at) == character;
    if (wanted == "_") return true;
    if (wanted != "[" || pattern_.find(']', at) == std::string_view::npos) return wanted == character;
    const bool inverted = at < pattern_.size() && pattern_[at] == '^';
    if (inverted) at++;
    bool found = false;
    for (bool first = true; at < pattern_.size() && (first || pattern_[at] != ']'); first = false) {
      const std::string_view low = take(at);
      std::string_view high = low;
      if (at + 1 < pattern_.size() && pattern_[at] == '-' && pattern_[at + 1] != ']') {
        at++;
        high = take(at);
      }
      found |= compareTexts(low, character) <= 0 && compareTexts(character, high) <= 0;
    }
    if (at < pattern_.size()) at++;
    return found != inverted;
  }

  std::string_view pattern_, escape_;
};

// Where a sign or small letter stands among the others; 0: only `compare` knows.
std::array<std::uint8_t, 128> orderOfAscii() {
  const CodePage& page = CodePage::active();
  std::vector<char> signs;
  for (char c = ' '; c < 127; c++) {
    if (c != '-' && c != '\'' && !(c >= 'A' && c <= 'Z')) signs.push_back(c);
  }
  std::sort(signs.begin(), signs.end(), [&](char a, char b) { return page.compare({&a, 1}, {&b, 1}) < 0; });
  std::array<std::uint8_t, 128> order{};
  for (std::size_t i = 0; i < signs.size(); i++) order[signs[i]] = std::uint8_t(i + 1);
  for (char c = 'A'; c <= 'Z'; c++) order[c] = order[c + 32];
  return order;
}

}  // namespace

std::size_t characterOffset(std::string_view text, std::int64_t character) {
  std::size_t at = 0;
  for (; character > 0 && at < text.size(); character--) {
    at++;
    while (at < text.size() && (text[at] & 0xc0) == 0x80) at++;
  }
  return at;
}
std::int64_t characterCount(std::string_view text) {
  return std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xc0) != 0x80; });
}
std::string_view substring(std::string_view text, std::int64_t begin, std::int64_t length) {
  if (begin < 1) length += begin - 1, begin = 1;
  const std::string_view rest = text.substr(characterOffset(text, begin - 1));
  return rest.substr(0, characterOffset(rest, std::max<std::int64_t>(length, 0)));
}

std::string changeCase(std::string_view text, bool upper) {
  std::string result(text);
  if (isAscii(text)) {
    for (char& c : result) c = char(upper ? toupper(c) : tolower(c));
    return result;
  }
  const CodePage& page = CodePage::active();
  result = page.fromUtf8(text);
  for (std::size_t i = 0; i < result.size(); i++) {
    const unsigned char c = result[i];
    if (page.isLeadByte(c)) {
      i++;
    } else {
      result[i] = char(upper ? page.charUpper(c) : page.charLower(c));
    }
  }
  return page.toUtf8(result);
}

std::string repeated(std::string_view text, std::int64_t count) {
  std::string result;
  for (; count > 0 && !text.empty() && result.size() <= 255; count--) result += text;
  return cutToCodePage(result, 255);
}

bool matchesPattern(std::string_view text, std::string_view pattern, std::string_view escape) {
  const std::string small = changeCase(pattern, false), smallEscape = changeCase(escape, false);
  return Pattern(small, smallEscape).matches(changeCase(text, false));
}

int compareTexts(std::string_view a, std::string_view b) {
  static const std::array<std::uint8_t, 128> order = orderOfAscii();
  while (a.ends_with(' ')) a.remove_suffix(1);
  while (b.ends_with(' ')) b.remove_suffix(1);
  const std::size_t shared = std::min(a.size(), b.size());
  std::size_t i = 0;
  // The first signs that differ decide, unless they are the kind that is only looked at when all else is equal.
  for (; i < shared; i++) {
    const std::uint8_t x = a[i], y = b[i];
    if (x == y) continue;
    if (x >= 128 || y >= 128 || order[x] == 0 || order[y] == 0) break;
    if (order[x] != order[y]) return order[x] < order[y] ? -1 : 1;
  }
  if (i == a.size() && i == b.size()) return 0;
  if (i == shared) {
    const std::uint8_t next = a.size() > i ? a[i] : b[i];
    if (next < 128 && order[next] != 0) return a.size() > i ? 1 : -1;
  }
  const CodePage& page = CodePage::active();
  return page.compare(page.fromUtf8(changeCase(a, false)), page.fromUtf8(changeCase(b, false)));
}

}  // namespace platform::sqlserver
