#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vm {

bool isNumberText(std::string_view);
std::optional<std::string> plainNumber(std::string_view);  // the same number with "." and no decoration
std::optional<double> toDouble(std::string_view);          // whole text; nothing beyond the range
std::string numberText(double);                            // the "[GENERAL]" text
std::string numberForSql(std::string_view);                // locale decimal character -> "."

}  // namespace vm
