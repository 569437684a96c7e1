#pragma once

#include <optional>
#include <string_view>

namespace vn {

// "_" is any character, "%" any number of them. Each "%" ends at the first place where what follows it fits; nothing is tried twice.
bool matchesLikePattern(std::string_view text, std::string_view pattern, std::optional<std::string_view> escape);

}  // namespace vn
