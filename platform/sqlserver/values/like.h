#pragma once
// The pattern matching of the LIKE operator.

#include <string_view>

namespace platform::sqlserver {

// True if `text` matches `pattern`, which may contain `%`, `_`, `[a-f]` and `[^a-f]`. All texts are UTF-8, and letter case does not count.
// Blanks at the end of the text are ignored, except that the text must have those with which the pattern ends.
// `escape` is the character that makes the next one of the pattern literal, or it is empty.
bool matchesLikePattern(std::string_view text, std::string_view pattern, std::string_view escape);

}  // namespace platform::sqlserver
