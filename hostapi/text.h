#pragma once
// Small services for texts.

#include <string_view>

namespace vm {

std::string_view trimBlanks(std::string_view text);  // without the blanks at the end
std::string_view trimBoth(std::string_view text);
unsigned charFold(unsigned character);  // upper case, full-width forms as plain ones: the key that types it, the same for all its forms

}  // namespace vm
