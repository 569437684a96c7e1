#pragma once
// Values as texts.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/formats/displayformat.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

constexpr std::size_t maxResultTextLength = 64000;  // that operations put together; null beyond it

const DisplayFormat* cachedDisplayFormat(Evaluation& at, DisplayFormat::Kind kind, std::string_view mask);  // null when the mask is invalid
std::string formatDateTimeWithMask(Evaluation& at, const VnDateTime& value, std::string_view mask);
std::string_view coerceToText(const Expression& expression, Evaluation& at);  // of any type, as "+" takes it
std::string_view concatenateOperands(const Expression& left, const Expression& right, Evaluation& at);

}  // namespace vn
