#pragma once
// Numbers and dates as other programs copy them.

#include <string_view>

namespace vm {

// Returns whether the character is a blank of any width, including the no-break blank.
bool isAnyBlank(char c);

// Removes the tabs, line breaks and blanks of any kind around the text. Web pages and PDF files often have a no-break blank there.
std::string_view withoutSurroundingSpace(std::string_view text);

// Removes these characters around the text. A spreadsheet ends each copied cell with a line break, which does not belong to the value.
std::string_view withoutSurrounding(std::string_view text, std::string_view characters);

// Removes the blanks in front of the text if another program has put them there. Ordinary blanks alone can be typed, and are kept.
std::string_view withoutCopiedIndent(std::string_view text);

}  // namespace vm
