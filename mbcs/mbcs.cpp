#include "mbcs/mbcs.h"

#include "platform/text/codepage.h"

namespace mbcs {
namespace {

const platform::CodePage& page() { return platform::CodePage::active(); }
unsigned char byteAt(std::string_view text, std::size_t at) { return static_cast<unsigned char>(text[at]); }

class Bytes {  // of one character
  char bytes_[2];
  std::size_t size_;

 public:
  explicit Bytes(unsigned character)
      : bytes_{char(character > 0xFF ? character >> 8 : character), char(character)}, size_(character > 0xFF ? 2 : 1) {}
  operator std::string_view() const { return {bytes_, size_}; }
  bool standAt(std::string_view text, std::size_t at) const { return charStart(text, at) == at && charSize(text, at) == size_; }
};

std::string changeCase(std::string_view text, unsigned (platform::CodePage::*change)(unsigned) const) {
  std::string changed(text);
  const platform::CodePage& codePage = page();
  for (std::size_t i = 0; i < text.size(); i++) {
    if (codePage.isLeadByte(byteAt(text, i))) {
      i++;
    } else {
      changed[i] = char((codePage.*change)(byteAt(text, i)));
    }
  }
  return changed;
}

}  // namespace

std::size_t charSize(std::string_view text, std::size_t at) {
  if (at >= text.size()) return 0;
  return at + 1 < text.size() && page().isLeadByte(byteAt(text, at)) ? 2 : 1;
}
Character charAt(std::string_view text, std::size_t at) {
  if (at >= text.size()) return 0;
  return charSize(text, at) == 2 ? byteAt(text, at) << 8 | byteAt(text, at + 1) : byteAt(text, at);
}
std::size_t charStart(std::string_view text, std::size_t at) {
  // Only an unbroken row of lead bytes before it can make this byte the second of a pair.
  std::size_t first = std::min(at, text.size());
  while (first > 0 && page().isLeadByte(byteAt(text, first - 1))) first--;
  return at - (std::min(at, text.size()) - first) % 2;
}

ByteType byteType(std::string_view text, std::size_t at) {
  if (text.empty()) return invalidByte;
  ByteType type = singleByte;
  for (std::size_t i = 0; i <= std::min(at, text.size() - 1); i++) {
    if (type == leadByte) {
      type = page().isTrailByte(byteAt(text, i)) ? trailByte : invalidByte;
    } else {
      type = page().isLeadByte(byteAt(text, i)) ? leadByte : singleByte;
    }
  }
  return type;
}

bool isAlpha(Character character) { return page().isCharAlpha(character); }
bool isAlnum(Character character) { return page().isCharAlphaNumeric(character); }
bool isDigit(Character character) { return character >= '0' && character <= '9'; }
bool isSpace(Character character) { return page().isSpace(character); }
Character toUpper(Character character) { return page().charUpper(character); }
Character toLower(Character character) { return page().charLower(character); }
std::string upper(std::string_view text) { return changeCase(text, &platform::CodePage::charUpper); }
std::string lower(std::string_view text) { return changeCase(text, &platform::CodePage::charLower); }

std::size_t find(std::string_view text, Character character, std::size_t from) {
  const Bytes bytes(character);
  std::size_t i = text.find(bytes, from);
  while (i != npos && !bytes.standAt(text, i)) i = text.find(bytes, i + 1);
  return i;
}
std::size_t rfind(std::string_view text, Character character) {
  const Bytes bytes(character);
  std::size_t i = text.rfind(bytes);
  while (i != npos && !bytes.standAt(text, i)) i = i == 0 ? npos : text.rfind(bytes, i - 1);
  return i;
}
std::size_t find(std::string_view text, std::string_view pattern, std::size_t from) {
  std::size_t i = text.find(pattern, from);
  while (i < text.size() && charStart(text, i) != i) i = text.find(pattern, i + 1);
  return i < text.size() ? i : npos;
}
std::size_t findFirstOf(std::string_view text, std::string_view set, std::size_t from) {
  for (std::size_t i = from; i < text.size(); i += charSize(text, i)) {
    if (find(set, charAt(text, i)) != npos) return i;
  }
  return npos;
}

int compare(std::string_view a, std::string_view b) { return page().compare(a, b); }
int compareNoCase(std::string_view a, std::string_view b) { return page().compareNoCase(a, b); }
void appendSortKey(std::string& key, std::string_view text) { page().appendSortKey(key, text); }

std::size_t charCount(std::string_view text) { return bytesToChars(text, text.size()); }
std::size_t charsToBytes(std::string_view text, std::size_t characters) {
  if (page().maxCharSize() == 1) return std::min(characters, text.size());  // at once: expressions cut texts in every row
  std::size_t bytes = 0;
  for (; characters > 0 && bytes < text.size(); characters--) bytes += charSize(text, bytes);
  return bytes;
}
std::size_t bytesToChars(std::string_view text, std::size_t bytes) {
  text = text.substr(0, bytes);
  if (page().maxCharSize() == 1) return text.size();
  std::size_t characters = 0;
  for (std::size_t i = 0; i < text.size(); i += charSize(text, i)) {
    if (charSize(text, i) == 2 || !page().isLeadByte(byteAt(text, i))) characters++;
  }
  return characters;
}

}  // namespace mbcs
