#pragma once
// kqrun holds its texts in UTF-8, while the libraries use the active code page. These functions convert at that boundary.

#include <string>
#include <string_view>

namespace app {

// Some programs write it in front of a text in UTF-8.
constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";

// Converts a text for the libraries. Throws Failure if the code page lacks one of its characters, so that no "?" is stored in its place.
std::string toCodePage(const std::string& utf8);

// Returns the first character that the code page lacks, or a byte that is not valid UTF-8. Returns an empty string if there is none.
std::string firstMissingCharacter(const std::string& utf8);

// Does the same as toCodePage for rows from another program, as vmFromForeignText does.
std::string rowsToCodePage(const std::string& utf8);

// Converts the text of a file with one of the functions above. A Failure then names the line that cannot be converted.
std::string convertLines(const std::string& utf8, std::string (*convert)(const std::string&));

// Converts the name of a file or a folder for the libraries. If the code page lacks a character of an absolute path, the name that leads
// there from the working folder is used. Throws Failure if it cannot express that either.
std::string toFileName(const std::string& file);

// Converts a text that is only displayed. A character that the code page lacks becomes "?".
std::string toCodePageLossy(const std::string& utf8);

// Converts a text from the libraries; null gives an empty string.
std::string toUtf8(const char* text);

// Encloses a text in UTF-8 in double quotes, as a value for vnModify.
std::string quoteForModify(const std::string& utf8);

// Returns whether the bytes are meant as UTF-8, although some may be wrong: they are unless more of those beyond ASCII are wrong than
// right.
bool isMeantAsUtf8(const std::string& bytes);

// Returns the UTF-8 of a text that a file holds in UTF-8, with or without a byte order mark, or in the active code page.
std::string textOfFile(const std::string& bytes);

// Whether this byte of a UTF-8 text continues a character rather than starting one.
constexpr bool isContinuationByte(char byte) { return (byte & 0xC0) == 0x80; }

}  // namespace app
