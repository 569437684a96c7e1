#pragma once
// The clipboard holds one block of bytes for each format. While a screen is open, text is shared with other programs;
// the other formats stay within this process.

#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// Text in the active code page, without a terminating zero. What this program copies has CR LF between lines, but the text of another one
// has its own line breaks, which are mostly LF.
constexpr unsigned CF_TEXT = 1;

// Both of these formats are a packed device-independent bitmap, so data stored as either can be read as the other.
constexpr unsigned CF_BITMAP = 2;
constexpr unsigned CF_DIB = 8;

constexpr unsigned CF_METAFILEPICT = 3;
constexpr unsigned CF_OWNERDISPLAY = 0x80;

// Returns the number of a format of the application. The same name always gives the same number.
unsigned registerClipboardFormat(std::string_view name);

// Returns the data in this format, or nullopt if there is none. Every call checks whether another program has copied something.
std::optional<std::string> getClipboardData(unsigned format);

// Returns whether characters have been copied that the active code page lacks. The text in CF_TEXT has "?" in their place.
bool hasClipboardLostCharacters();

// Returns the text for a user who pastes, or nullopt if there is none. Nor is there one if it has lost characters, because nobody would
// notice question marks that are stored in their place.
std::optional<std::string> textToPaste();

// Returns whether getClipboardData would return data in this format.
bool isClipboardFormatAvailable(unsigned format);

// Replaces the whole contents of the clipboard. Other programs get the text with LF between lines.
void setClipboardData(std::map<unsigned, std::string> dataByFormat);

// Does the same with a text in UTF-8, from which CF_TEXT is made. Other programs also get the characters that the active code page lacks.
void setClipboardUtf8(const std::string& utf8, std::map<unsigned, std::string> otherFormats);

// Does the same with a table as CF_TEXT: rows that end with CR LF, and items with tabs between them. Other programs get it with LF between
// rows. The line breaks of an item in quotes are a part of its value, so they stay as they are.
void setClipboardRows(std::string rows);

}  // namespace platform
