#pragma once
// The templates that an expression editor offers for the built-in functions, such as "left( s, n )". Their spelling and spacing are
// irregular, and must stay so because tools compare these texts.

#include <span>
#include <string>
#include <string_view>

namespace vn {

// In the template of an aggregate function, "%s" stands for the range.
std::span<const std::string_view> functionTemplates();

// Inserts the range into a template. `range` is a group level from 1, Aggregate::pageRows, Aggregate::objectRows for "crosstab", or any
// other number for "all".
std::string withRange(std::string_view functionTemplate, int range);

}  // namespace vn
