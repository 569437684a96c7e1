#pragma once
// The control words of RTF that stand for a single character. They are read in the active code page.

#include <string>
#include <string_view>

namespace richtext::rtf {

// Returns the character that a word such as "emdash" names, or a similar one that every code page has. For any other word the result is
// empty.
std::string namedCharacter(std::string_view word);

// Returns the character with the number that follows \u, or an empty text if the code page lacks it.
std::string unicodeCharacter(int number);

}  // namespace richtext::rtf
