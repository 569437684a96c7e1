#pragma once
// Small services for texts.

#include <string>
#include <string_view>

namespace vm {

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }  // plain letters only, as in keywords
bool sameWord(std::string_view a, std::string_view b);                                         // keywords, whatever their case

std::string_view trimBlanks(std::string_view text);  // without the blanks at the end
std::string_view trimBoth(std::string_view text);
std::string hexText(std::string_view bytes);  // "0x0A00FF"
unsigned charFold(unsigned character);  // upper case, full-width forms as plain ones: the key that types it, the same for all its forms

}  // namespace vm
