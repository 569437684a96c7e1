#pragma once
// Interprets the bytes of a text in a Windows code page: which bytes form a double-byte character, which characters are letters, their
// case, their sort order, and their Unicode values. No locale is consulted, so the results are the same on every machine.
// A character is passed as an unsigned number: its byte, or lead byte * 256 + trail byte. Code above the platform layer normally uses
// mbcs.h instead, and needs this class only to convert to and from UTF-8.

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Returns whether the bytes are valid UTF-8 throughout.
bool isValidUtf8(std::string_view bytes);

class CodePage {
 public:
  // Returns the code page in which all texts of the process are encoded. It is 1252 until setActive is called.
  static const CodePage& active();

  // Call this only at program start, because existing texts are not converted. An unknown number is ignored.
  static void setActive(int number);

  // Returns any code page, for example that of a font's character set, or null if the number is unknown. It is never destroyed.
  static const CodePage* byNumber(int number);

  // The number of the encoding that the typeface Symbol has instead of a code page. It cannot be the active one.
  static constexpr int symbolNumber = 42;

  int number() const { return number_; }

  // ---- Double-byte characters ----

  // Returns 2 for the double-byte code pages 932, 936, 949, 950 and 1361, and 1 for all others.
  int maxCharSize() const;

  bool isLeadByte(unsigned char byte) const { return bytes_[byte].isLead; }
  bool isTrailByte(unsigned char byte) const { return bytes_[byte].isTrail; }

  // Returns the size in bytes of the character that starts at `offset`, or 0 at the end of the text. A lead byte that is not followed by
  // a valid trail byte is a character by itself, so it can never swallow a quote or a line break.
  std::size_t charSize(std::string_view text, std::size_t offset) const {
    if (offset >= text.size()) return 0;
    const bool isDoubleByte = isLeadByte(static_cast<unsigned char>(text[offset])) && offset + 1 < text.size() &&
                              isTrailByte(static_cast<unsigned char>(text[offset + 1]));
    return isDoubleByte ? 2 : 1;
  }

  // Returns the character that starts at `offset`, or 0 at the end of the text.
  unsigned charAt(std::string_view text, std::size_t offset) const;

  // Returns the start of the character that contains the byte at `offset`, which may be any offset.
  std::size_t charStart(std::string_view text, std::size_t offset) const;

  // Appends the one or two bytes of a character.
  static void appendCharacter(std::string& text, unsigned character);

  // ---- Character classes and case ----

  bool isCharAlpha(unsigned character) const;
  bool isCharAlphaNumeric(unsigned character) const;
  bool isSpace(unsigned character) const;

  // These return the character unchanged if it has two bytes or if the code page lacks its other case.
  unsigned charUpper(unsigned character) const;
  unsigned charLower(unsigned character) const;

  // ---- Comparing; the results are -1, 0 and 1 ----

  // Compares in dictionary order: the blank comes first, then symbols, digits and letters. Accents count only if the texts are otherwise
  // equal, then case, then hyphens and apostrophes. Only identical bytes compare equal. Double-byte code pages compare byte by byte.
  int compare(std::string_view a, std::string_view b) const;

  // Compares the bytes of both texts in lower case. This is meant for names and keywords.
  int compareNoCase(std::string_view a, std::string_view b) const;

  // Appends a sort key for `text`. Comparing two keys byte by byte gives the same result as compare() on their texts. The key ends with its
  // only zero byte, so further keys can be appended to sort by several texts.
  void appendSortKey(std::string& key, std::string_view text) const;

  // ---- Unicode ----

  // Returns 0 for a pair of bytes to which the code page assigns no character.
  char16_t toUnicode(unsigned character) const;

  // Returns 0 if the code page lacks the character. One that it has only in full width gives that.
  unsigned fromUnicode(char32_t unicode) const;

  // Every single byte survives the round trip through UTF-8, even an unassigned one. An unassigned pair of bytes becomes U+FFFD.
  std::string toUtf8(std::string_view text) const;

  // A character that the code page lacks becomes "?", and so does each byte of invalid UTF-8. Texts that people have written in other
  // programs are converted by foreigntext.h, which finds more characters.
  std::string fromUtf8(std::string_view utf8) const;

  // How many characters fromUtf8 has replaced by "?" since the program began. It tells a program that copies texts whether any was lost.
  static long lostCharacterCount() { return lostCharacterCount_; }

  // Returns whether the character is a blank of any width, including the no-break blank.
  bool isBlank(unsigned character) const;

 private:
  struct ByteInfo {
    bool isLead = false;
    bool isTrail = false;
    bool isLetter = false;
    unsigned char upper = 0;
    unsigned char lower = 0;

    // The sort weight of the base letter or symbol. It is 0 for the hyphen and the apostrophe, which a comparison skips at first.
    unsigned char primaryWeight = 0;

    // Orders the accented forms of one base letter. For the hyphen and the apostrophe it orders these two.
    unsigned char accentWeight = 0;

    // Puts lower case before upper case.
    unsigned char caseWeight = 0;

    char16_t unicode = 0;

    bool isIgnorable() const { return primaryWeight == 0; }
  };

  static long lostCharacterCount_;

  explicit CodePage(int number);
  static CodePage& mutableActive();

  // These are the steps of the constructor.
  void markDoubleByteRanges(int number);
  void buildUnicodeTables(int number);
  void buildCaseTable();
  void buildSortWeights();

  const ByteInfo& infoOf(char byte) const { return bytes_[static_cast<unsigned char>(byte)]; }
  int compareIgnorables(std::string_view a, std::string_view b) const;
  void appendTieBreakers(std::string& key, std::string_view text) const;

  int number_;
  std::array<ByteInfo, 256> bytes_{};

  // The Unicode value of each double-byte character. The vector is empty in a single-byte code page.
  std::vector<char16_t> doubleByteToUnicode_;

  // The character for each Unicode value up to U+FFFF, or 0 if the code page lacks it.
  std::vector<std::uint16_t> fromUnicode_;
};

}  // namespace platform
