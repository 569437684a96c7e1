#pragma once
// Small services for texts.

#include <string_view>

namespace vm {

std::string_view trimBlanks(std::string_view text);  // without the blanks at the end
std::string_view trimBoth(std::string_view text);
unsigned charFold(unsigned character), mnemonicFold(unsigned character);  // without case, full-width forms as plain ones

}  // namespace vm
