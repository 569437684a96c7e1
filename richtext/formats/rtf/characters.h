#pragma once
// Characters that RTF gives by number or by name, and the code pages in which it gives all others.

#include <optional>
#include <string>
#include <string_view>

#include "platform/text/codepage.h"

namespace richtext::rtf {

// The character set of a font that has signs in the place of letters.
inline constexpr int symbolCharSet = 2;

// The usual fonts of this kind.
inline constexpr std::string_view symbolFace = "Symbol";
inline constexpr std::string_view wingdingsFace = "Wingdings";

inline constexpr int macintoshCodePage = 10000;

// Returns the code page of a font's character set, or null if the character set does not determine one. The characters of symbol fonts are
// not converted, so theirs is the active one.
const platform::CodePage* codePageOfCharSet(int charSet);

// Returns the character set of a code page, or 0 if no character set belongs to it. 0 also is that of the code page 1252.
int charSetOfCodePage(int number);

// Returns the code page that \ansicpg names, or null if RTF does not use one of this number.
const platform::CodePage* codePageOfNumber(int number);

// Returns the character for which a control word such as "emdash" stands. The result is empty for any other word.
std::string namedCharacter(std::string_view word, const platform::CodePage& codePage);

// Returns the character of a \u word. If the code page lacks it, the result is a similar one, or empty if there is none.
std::string unicodeCharacter(int number, const platform::CodePage& codePage);

// Appends the character of a \u word to a text, whose last letter an accent changes. Returns false if the code page has nothing similar.
bool appendUnicodeCharacter(std::string& text, int number, const platform::CodePage& codePage);

// Returns the byte of a symbol font for which the number of a \u word stands, or nullopt if it stands for an ordinary character.
std::optional<char> symbolOfFont(int number);

// Returns whether a byte of Wingdings is one that is used as a bullet: a dot, a square, a diamond or an arrowhead.
bool isBulletOfWingdings(char symbol);

// What stands for the boxes of a form and for check marks, which few code pages have.
inline constexpr std::string_view emptyBox = "[ ]";
inline constexpr std::string_view tickedBox = "[x]";

// Returns one of these two for a byte of Wingdings that is such a sign, and otherwise an empty text.
std::string_view boxOfWingdings(char symbol);

// Returns whether the number of a \u word is the second half of a character beyond U+FFFF.
bool isTrailSurrogate(int number);

}  // namespace richtext::rtf
