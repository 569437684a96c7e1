#pragma once
// String functions for text in the active code page, in which a character may consist of a lead byte and a trail byte (a multibyte
// character set, MBCS). Use them instead of those of std::string wherever a trail byte could be mistaken for an ASCII character, such as
// a backslash or a bracket. A lead byte without a valid trail byte counts as a character by itself.
// Offsets and sizes count bytes. An offset that is passed in must be the start of a character, unless the function says otherwise.

#include <cstddef>
#include <string>
#include <string_view>

namespace mbcs {

constexpr std::size_t npos = std::string_view::npos;

// The code of a character: its byte, or lead byte * 256 + trail byte. Unlike an integer, it can be made from a negative char safely.
struct Character {
  unsigned code;

  constexpr Character(char byte) : code(static_cast<unsigned char>(byte)) {}
  constexpr Character(int character) : code(static_cast<unsigned>(character)) {}
  constexpr Character(unsigned character) : code(character) {}
  constexpr operator unsigned() const { return code; }
};

// ---- Character boundaries ----

// Both return 0 at the end of the text.
Character charAt(std::string_view text, std::size_t offset);
std::size_t charSize(std::string_view text, std::size_t offset);

// Returns the start of the character that contains the byte at `offset`, which may be any offset.
std::size_t charStart(std::string_view text, std::size_t offset);

// Returns whether the text ends with the first half of a character, which could combine with a byte that is appended.
bool endsWithLoneLeadByte(std::string_view text);

// `invalidByte` is a byte that follows a lead byte but is not a valid trail byte.
enum ByteType { invalidByte = -1, singleByte, leadByte, trailByte };

// Classifies the byte at any offset. Past the end it classifies the last byte, and for an empty text it returns invalidByte.
ByteType byteType(std::string_view text, std::size_t offset);

// ---- Character classes and case; double-byte characters have no case ----

bool isAlpha(Character character);
bool isAlnum(Character character);
bool isSpace(Character character);

// Accepts only the ASCII digits.
bool isDigit(Character character);

Character toUpper(Character character);
Character toLower(Character character);
std::string upper(std::string_view text);
std::string lower(std::string_view text);

// ---- Searching; a match begins at the start of a character, and npos means that there is none ----

std::size_t find(std::string_view text, Character character, std::size_t from = 0);
std::size_t rfind(std::string_view text, Character character);

// Unlike std::string::find, this never matches at the end of the text, not even with an empty pattern.
std::size_t find(std::string_view text, std::string_view pattern, std::size_t from = 0);

// Finds the first character that occurs in `set`.
std::size_t findFirstOf(std::string_view text, std::string_view set, std::size_t from = 0);

// ---- Comparing; the results are -1, 0 and 1 ----

// Compares in dictionary order. Only identical bytes compare equal.
int compare(std::string_view a, std::string_view b);

// Compares names and keywords, ignoring case.
int compareNoCase(std::string_view a, std::string_view b);

// Appends a key whose bytes sort as compare() sorts the text. This is faster for texts that are compared many times.
void appendSortKey(std::string& key, std::string_view text);

// ---- Counting ----

// A lone lead byte at the end of the text is not counted.
std::size_t charCount(std::string_view text);

// Returns the size in bytes of the first `characters` characters, or of the whole text if it is shorter.
std::size_t charsToBytes(std::string_view text, std::size_t characters);

// Returns the number of complete characters in the first `bytes` bytes.
std::size_t bytesToChars(std::string_view text, std::size_t bytes);

}  // namespace mbcs
