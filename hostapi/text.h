#pragma once
// Small services for texts.

#include <string>
#include <string_view>

namespace vm {

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr char asciiLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }  // plain letters only, as in keywords
bool equalsIgnoringAsciiCase(std::string_view a, std::string_view b);                               // keywords, whatever their case

std::string_view trimTrailingBlanks(std::string_view text);  // without the blanks at the end
std::string_view trimSurroundingBlanks(std::string_view text);
std::string toHexLiteral(std::string_view bytes);  // "0x0A00FF"
unsigned foldCharacter(
    unsigned character);  // upper case, full-width forms as plain ones: the key that types it, the same for all its forms

// Appends one item of tab-separated text, without a separator. An item that contains a tab or a line break, or starts with a double quote,
// is enclosed in double quotes, and the double quotes inside it are doubled.
void appendTabSeparatedItem(std::string& text, std::string_view item);

}  // namespace vm
