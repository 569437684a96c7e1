#pragma once
// Small text functions that the libraries share. The ASCII functions are meant for keywords and digits; use mbcs/ for the user's text.

#include <string>
#include <string_view>

namespace vm {

constexpr bool isAscii(char c) { return static_cast<unsigned char>(c) < 0x80; }
constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr char asciiLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
constexpr bool isAsciiLetter(char c) { return asciiLower(c) >= 'a' && asciiLower(c) <= 'z'; }
bool equalsIgnoringAsciiCase(std::string_view a, std::string_view b);

// These remove only the space character, not tabs or line breaks.
std::string_view trimLeadingBlanks(std::string_view text);
std::string_view trimTrailingBlanks(std::string_view text);
std::string_view trimSurroundingBlanks(std::string_view text);

// Makes a heading of a column's name: "emp_name" becomes "Emp Name". A word also begins after a blank or a line break.
std::string textToHeading(std::string_view name);

// Writes the bytes as a binary literal of SQL, such as "0x0A00FF".
std::string toHexLiteral(std::string_view bytes);

// Appends `item` between double quotes, and doubles those inside it.
void appendInDoubleQuotes(std::string& text, std::string_view item);

constexpr bool endsTabSeparatedItem(char c) { return c == '\t' || c == '\r' || c == '\n'; }

// Appends one item of tab-separated text, without a separator. An item that contains a tab or a line break, or starts with a double quote,
// is enclosed in double quotes, and the double quotes inside it are doubled.
void appendTabSeparatedItem(std::string& text, std::string_view item);

// Maps a character of the active code page to upper case, and its full-width form to the ASCII one. Characters that are typed with the same
// key thus compare equal, as accelerators need.
unsigned foldCharacter(unsigned character);

}  // namespace vm
