#pragma once
// Text under the active code page, where a character may be a pair of bytes. Positions and sizes count bytes. Nothing here stops inside a
// pair, and a trail byte is never taken for a character of its own, even where it has the value of a backslash.
// Walks go forward: a position handed in is the start of a character.

#include <string>
#include <string_view>

namespace mbcs {

constexpr std::size_t npos = std::string_view::npos;

struct Character {  // its byte, or lead byte * 256 + trail byte
  unsigned code;
  constexpr Character(char byte) : code(static_cast<unsigned char>(byte)) {}
  constexpr Character(int character) : code(static_cast<unsigned>(character)) {}
  constexpr Character(unsigned character) : code(character) {}
  constexpr operator unsigned() const { return code; }
};

Character charAt(std::string_view text, std::size_t at);
std::size_t charSize(std::string_view text, std::size_t at);   // 1 or 2; 0 at the end
std::size_t charStart(std::string_view text, std::size_t at);  // of the character that holds this byte: `at`, or one less

enum ByteType { invalidByte = -1, singleByte, leadByte, trailByte };
ByteType byteType(std::string_view text, std::size_t at);  // past the end: of the last byte

bool isAlpha(Character character);
bool isAlnum(Character character);
bool isDigit(Character character);  // "0" to "9" only
bool isSpace(Character character);
Character toUpper(Character character);
Character toLower(Character character);
std::string upper(std::string_view text);
std::string lower(std::string_view text);

std::size_t find(std::string_view text, Character character, std::size_t from = 0);  // npos when there is none
std::size_t find(std::string_view text, std::string_view pattern, std::size_t from = 0);
std::size_t rfind(std::string_view text, Character character);
std::size_t findFirstOf(std::string_view text, std::string_view set, std::size_t from = 0);

int compare(std::string_view a, std::string_view b);          // the order of words; 0 only for equal bytes
int compareNoCase(std::string_view a, std::string_view b);    // names and keywords
void appendSortKey(std::string& key, std::string_view text);  // bytes that order as `compare` does, for texts compared many times

std::size_t charCount(std::string_view text);                             // a lead byte alone at the end counts for nothing
std::size_t charsToBytes(std::string_view text, std::size_t characters);  // size of the first characters
std::size_t bytesToChars(std::string_view text, std::size_t bytes);       // whole characters within the first bytes

}  // namespace mbcs
