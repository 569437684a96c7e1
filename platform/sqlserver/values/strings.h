#pragma once
// Operations on the server's texts, which are UTF-8. Positions count characters. Declared lengths count bytes of the active code page, in
// which a letter that the page lacks takes one. Comparisons do not depend on the page.

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform::sqlserver {

bool isAscii(std::string_view text);

std::string_view trimLeadingBlanks(std::string_view text);
std::string_view trimTrailingBlanks(std::string_view text);
std::string_view trimBlanks(std::string_view text);

std::int64_t characterCount(std::string_view text);

// The byte offset of the character with this index, counted from 0, or the text's size if it has fewer characters.
std::size_t characterOffset(std::string_view text, std::int64_t index);

// The part of `text` that lies within `length` characters from position `start`, counted from 1.
std::string_view substring(std::string_view text, std::int64_t start, std::int64_t length);

// The longest run of whole characters from the start of `text` that has at most `size` bytes.
std::string_view truncateUtf8(std::string_view text, std::size_t size);

// The number of bytes that `text` takes in the active code page.
std::size_t codePageLength(std::string_view text);

// The longest run of whole characters from the start of `text` that takes at most `length` bytes in the active code page.
std::string truncateToCodePageLength(std::string_view text, std::size_t length);

// Appends blanks until `text` takes `length` bytes in the active code page.
void padToCodePageLength(std::string& text, std::size_t length);

std::string toUpperCase(std::string_view text);
std::string toLowerCase(std::string_view text);

// Two upper-case hexadecimal digits for each byte.
std::string toHexadecimal(std::string_view bytes);

std::string join(std::string_view separator, const std::vector<std::string>& parts);

// The server's collation: compareWords without trailing blanks. Returns -1, 0 or 1.
int compareTexts(std::string_view a, std::string_view b);

}  // namespace platform::sqlserver
