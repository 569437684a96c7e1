#pragma once
// Texts in UTF-8 as people count them: by characters, without regard to letter case.

#include <cstdint>
#include <string>
#include <string_view>

namespace platform::sqlserver {

std::size_t characterOffset(std::string_view text, std::int64_t character);  // from 0; behind the last one: the text's size
std::int64_t characterCount(std::string_view text);
std::string_view substring(std::string_view text, std::int64_t begin, std::int64_t length);  // begin from 1
std::string changeCase(std::string_view text, bool upper);
std::string repeated(std::string_view text, std::int64_t count);  // at most 255 bytes of the code page

int compareTexts(std::string_view a, std::string_view b);  // the order of words; letter case and trailing blanks do not count
bool matchesPattern(std::string_view text, std::string_view pattern, std::string_view escape);  // LIKE: `%`, `_`, `[a-f]`, `[^a-f]`

}  // namespace platform::sqlserver
