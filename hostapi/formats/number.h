#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vm {

bool isUserNumber(std::string_view);
std::optional<std::string> normalizeUserNumber(std::string_view);  // the same number with "." and no decoration
std::optional<double> parseUserNumber(std::string_view);           // whole text; nothing beyond the range
std::string formatGeneralNumber(double);                           // the "[GENERAL]" text
std::string withDecimalPoint(std::string_view);                    // locale decimal character -> "."

}  // namespace vm
