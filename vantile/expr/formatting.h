#pragma once
// Values as texts.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/format.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

constexpr std::size_t longestText = 64000;  // that operations put together; null beyond it

const DisplayFormat* formatOf(Evaluation& at, DisplayFormat::Kind kind, std::string_view mask);  // null when the mask is invalid
std::string formatted(Evaluation& at, const VnDateTime& value, std::string_view mask);
std::string_view textOf(const Expression& expression, Evaluation& at);  // of any type, as "+" takes it
std::string_view joined(const Expression& left, const Expression& right, Evaluation& at);

}  // namespace vn
