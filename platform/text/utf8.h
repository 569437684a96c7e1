#pragma once
// Reads and writes single characters of UTF-8.

#include <cstddef>
#include <string>
#include <string_view>

namespace platform {

// What stands for bytes that are no character.
constexpr char16_t replacementCharacter = 0xFFFD;

// Decodes the character at `offset` and advances past it. Invalid UTF-8 gives the replacement character and advances by one byte.
char32_t decodeUtf8(std::string_view utf8, std::size_t& offset);

void appendUtf8(std::string& utf8, char16_t character);

// Appends the ASCII characters at `offset` to another text, and advances past them. They are the same in UTF-8 and in every code page but
// that of symbol fonts.
void appendAscii(std::string_view from, std::size_t& offset, std::string& to);

}  // namespace platform
