#pragma once
// The colors that a display format names in brackets, as in "[RED]-0.00".

#include <optional>
#include <string_view>

#include "platform/draw/style.h"

namespace vm {

// Accepts the word between the brackets: the name of a color, or its value as a decimal number.
std::optional<platform::Color> parseColorKeyword(std::string_view word);

}  // namespace vm
