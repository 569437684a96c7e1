#pragma once
// The pattern matching of the LIKE operator.

#include <optional>
#include <string_view>

namespace vn {

// In the pattern, "_" matches any one character and "%" any number of characters. The first byte of `escape` makes the character after it
// literal. Unlike in SQL there is no backtracking: a "%" extends to the first occurrence of the literal characters that follow it, or, if
// these end the pattern, to their occurrence at the end of the text. A pattern with "%%" or a trailing escape character matches nothing.
bool matchesLikePattern(std::string_view text, std::string_view pattern, std::optional<std::string_view> escape);

}  // namespace vn
