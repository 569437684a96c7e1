#include "mbcs/mbcs.h"

#include <algorithm>

#include "platform/text/codepage.h"

namespace mbcs {
namespace {

using platform::CodePage;

bool isLeadByteAt(std::string_view text, std::size_t offset) {
  return CodePage::active().isLeadByte(static_cast<unsigned char>(text[offset]));
}

// The one or two bytes of a character, as a pattern for a byte search.
class EncodedCharacter {
 public:
  explicit EncodedCharacter(unsigned character) : bytes_{char(character >> 8), char(character)}, size_(character > 0xFF ? 2 : 1) {}

  std::string_view bytes() const { return {bytes_ + sizeof bytes_ - size_, size_}; }

  // Given that the bytes occur at `offset`, returns whether they are one whole character there.
  bool isWholeCharacterAt(std::string_view text, std::size_t offset) const {
    return charStart(text, offset) == offset && charSize(text, offset) == size_;
  }

 private:
  char bytes_[2];
  std::size_t size_;
};

std::string changeCase(std::string_view text, unsigned (CodePage::*convert)(unsigned) const) {
  const CodePage& page = CodePage::active();
  std::string result(text);
  for (std::size_t offset = 0; offset < text.size(); offset++) {
    if (page.charSize(text, offset) == 2) {
      offset++;
    } else {
      result[offset] = char((page.*convert)(static_cast<unsigned char>(text[offset])));
    }
  }
  return result;
}

}  // namespace

// ---- Character boundaries ----

Character charAt(std::string_view text, std::size_t offset) { return CodePage::active().charAt(text, offset); }
std::size_t charSize(std::string_view text, std::size_t offset) { return CodePage::active().charSize(text, offset); }

std::size_t charStart(std::string_view text, std::size_t offset) { return CodePage::active().charStart(text, offset); }

bool endsWithLoneLeadByte(std::string_view text) {
  if (text.empty()) return false;

  const std::size_t last = text.size() - 1;
  return isLeadByteAt(text, last) && charStart(text, last) == last;
}

ByteType byteType(std::string_view text, std::size_t offset) {
  if (text.empty()) return invalidByte;

  const CodePage& page = CodePage::active();
  ByteType type = singleByte;
  for (const unsigned char byte : text.substr(0, std::min(offset, text.size() - 1) + 1)) {
    if (type == leadByte) {
      type = page.isTrailByte(byte) ? trailByte : invalidByte;
    } else {
      type = page.isLeadByte(byte) ? leadByte : singleByte;
    }
  }
  return type;
}

// ---- Character classes and case ----

bool isAlpha(Character character) { return CodePage::active().isCharAlpha(character); }
bool isAlnum(Character character) { return CodePage::active().isCharAlphaNumeric(character); }
bool isSpace(Character character) { return CodePage::active().isSpace(character); }
bool isDigit(Character character) { return character >= '0' && character <= '9'; }

Character toUpper(Character character) { return CodePage::active().charUpper(character); }
Character toLower(Character character) { return CodePage::active().charLower(character); }
std::string upper(std::string_view text) { return changeCase(text, &CodePage::charUpper); }
std::string lower(std::string_view text) { return changeCase(text, &CodePage::charLower); }

// ---- Searching; a fast byte search finds the candidates, and only those are checked for character boundaries ----

std::size_t find(std::string_view text, Character character, std::size_t from) {
  const EncodedCharacter wanted(character);
  std::size_t found = text.find(wanted.bytes(), from);
  while (found != npos && !wanted.isWholeCharacterAt(text, found)) found = text.find(wanted.bytes(), found + 1);
  return found;
}

std::size_t rfind(std::string_view text, Character character) {
  const EncodedCharacter wanted(character);
  std::size_t found = text.rfind(wanted.bytes());
  while (found != npos && !wanted.isWholeCharacterAt(text, found)) found = found == 0 ? npos : text.rfind(wanted.bytes(), found - 1);
  return found;
}

std::size_t find(std::string_view text, std::string_view pattern, std::size_t from) {
  std::size_t found = text.find(pattern, from);
  while (found < text.size() && charStart(text, found) != found) found = text.find(pattern, found + 1);
  return found < text.size() ? found : npos;
}

std::size_t findFirstOf(std::string_view text, std::string_view set, std::size_t from) {
  for (std::size_t offset = from; offset < text.size(); offset += charSize(text, offset)) {
    if (find(set, charAt(text, offset)) != npos) return offset;
  }
  return npos;
}

// ---- Comparing ----

int compare(std::string_view a, std::string_view b) { return CodePage::active().compare(a, b); }
int compareNoCase(std::string_view a, std::string_view b) { return CodePage::active().compareNoCase(a, b); }
void appendSortKey(std::string& key, std::string_view text) { CodePage::active().appendSortKey(key, text); }

// ---- Counting; expressions call these functions for every row, hence the shortcuts for single-byte code pages ----

std::size_t charCount(std::string_view text) { return bytesToChars(text, text.size()); }

std::size_t charsToBytes(std::string_view text, std::size_t characters) {
  if (CodePage::active().maxCharSize() == 1) return std::min(characters, text.size());

  std::size_t bytes = 0;
  for (std::size_t count = 0; count < characters && bytes < text.size(); count++) bytes += charSize(text, bytes);
  return bytes;
}

std::size_t bytesToChars(std::string_view text, std::size_t bytes) {
  const std::string_view prefix = text.substr(0, bytes);
  if (CodePage::active().maxCharSize() == 1) return prefix.size();

  std::size_t characters = 0;
  for (std::size_t offset = 0; offset < prefix.size(); offset += charSize(prefix, offset)) characters++;
  return endsWithLoneLeadByte(prefix) ? characters - 1 : characters;
}

}  // namespace mbcs
