#pragma once
// The pattern matching of the LIKE operator.

#include <optional>
#include <string_view>

namespace vn {

// In the pattern, "_" matches any one character and "%" any number of characters. The first byte of `escape` makes the character after it
// literal. A pattern with a trailing escape character matches nothing. More blanks may follow in the text, because the database pads texts
// of a fixed length.
bool matchesLikePattern(std::string_view text, std::string_view pattern, std::optional<std::string_view> escape);

}  // namespace vn
