#pragma once

#include <string>
#include <string_view>

namespace platform {

class CodePage {  // a character is its byte, or lead byte * 256 + trail byte
 public:
  static const CodePage& active();    // 1252 until setActive
  static void setActive(int number);  // by the program's start only, before any text is read
  int maxCharSize() const;            // 1, or 2 for 932, 936, 949, 950 and 1361
  bool isLeadByte(unsigned char byte) const;
  bool isTrailByte(unsigned char byte) const;
  bool isCharAlpha(unsigned character) const;
  bool isCharAlphaNumeric(unsigned character) const;
  bool isSpace(unsigned character) const;
  unsigned charUpper(unsigned character) const;
  unsigned charLower(unsigned character) const;
  int compare(std::string_view a, std::string_view b) const;        // lstrcmp: order of words; -1, 0, 1
  int compareNoCase(std::string_view a, std::string_view b) const;  // names and keywords; -1, 0, 1
  void sortKey(std::string& key,
               std::string_view text) const;  // appends bytes that order as `compare` does, closed by a byte lower than all others
  char16_t toUnicode(unsigned character) const;
  std::string toUtf8(std::string_view text) const;
  std::string fromUtf8(std::string_view utf8) const;
};

}  // namespace platform
