#pragma once
// What a byte of text means: letters and their case, pairs of bytes that are one character, the order of words, the way to Unicode.

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

class CodePage {  // a character is its byte, or lead byte * 256 + trail byte
 public:
  static const CodePage& active();              // 1252 until setActive
  static void setActive(int number);            // by the program's start only, before any text is read; an unknown number changes nothing
  static const CodePage* byNumber(int number);  // for fonts of another character set; null when unknown
  int maxCharSize() const;                      // 1, or 2 for 932, 936, 949, 950 and 1361
  bool isLeadByte(unsigned char byte) const { return bytes_[byte].lead; }
  bool isTrailByte(unsigned char byte) const { return bytes_[byte].trail; }
  std::size_t charSize(std::string_view text, std::size_t offset) const {
    if (offset >= text.size()) return 0;
    const bool isPair = isLeadByte(static_cast<unsigned char>(text[offset])) && offset + 1 < text.size() &&
                        isTrailByte(static_cast<unsigned char>(text[offset + 1]));
    return isPair ? 2 : 1;
  }
  bool isCharAlpha(unsigned character) const;
  bool isCharAlphaNumeric(unsigned character) const;
  bool isSpace(unsigned character) const;
  unsigned charUpper(unsigned character) const;
  unsigned charLower(unsigned character) const;
  int compare(std::string_view a, std::string_view b) const;        // lstrcmp: order of words; -1, 0, 1
  int compareNoCase(std::string_view a, std::string_view b) const;  // names and keywords; -1, 0, 1
  void appendSortKey(std::string& key,
                     std::string_view text) const;  // appends bytes that order as `compare` does, closed by a byte lower than all others
  char16_t toUnicode(unsigned character) const;     // 0 for a pair that is no character
  std::string toUtf8(std::string_view text) const;
  std::string fromUtf8(std::string_view utf8) const;  // "?" for what the page lacks

 private:
  struct Byte {
    bool lead = false, trail = false, letter = false;
    unsigned char upper = 0, lower = 0;
    unsigned char order = 0;   // of its plain letter or sign; 0: counts only between texts that are otherwise equal
    unsigned char accent = 0;  // the plain letter is the lowest
    unsigned char capital = 0;
    char16_t unicode = 0;
  };
  explicit CodePage(int number);
  static CodePage& current();
  void readTables(int number);
  void findCases();
  void findOrder();
  unsigned fromUnicode(char32_t character) const;

  std::array<Byte, 256> bytes_{};
  std::vector<char16_t> pairs_;             // by lead byte * 256 + trail byte; none in a single-byte page
  std::vector<std::uint16_t> fromUnicode_;  // 0 for what the page lacks
};

}  // namespace platform
