#pragma once
// Converts values to text inside expressions, for STRING and for the "+" operator.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "hostapi/formats/displayformat.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

// An operation whose result would be longer than this many bytes returns null.
constexpr std::size_t maxResultTextLength = 64000;

// The display formats of values for which an expression names none.
constexpr std::string_view defaultGeneralMask = "[GENERAL]";
constexpr std::string_view defaultDateMask = "[SHORTDATE]";
constexpr std::string_view defaultTimeMask = "[TIME]";
constexpr std::string_view defaultDateTimeMask = "[SHORTDATE] [TIME]";

// Compiles the mask, or finds it in the evaluation's cache. Returns null if the mask is invalid. The format is valid until the next call.
const DisplayFormat* cachedDisplayFormat(Evaluation& evaluation, DisplayFormat::Kind kind, std::string_view mask);

// Returns the empty text if the mask is invalid.
std::string formatDateTimeWithMask(Evaluation& evaluation, const VnDateTime& value, std::string_view mask);

// Evaluates an expression of any type and converts the value with its default format. A null value and a bitmap give a null text. The limit
// applies to numbers: people read `readableDigits`, and what is parsed or compared again needs `allDigits`.
std::string_view coerceToText(const Expression& expression, Evaluation& evaluation, vm::DigitLimit limit);

// Evaluates an expression of any type for another program, which must read the same value under all locale settings: numbers have a decimal
// point, and dates and times are written like "2024-02-05 09:05:00". Returns nullopt for null.
std::optional<std::string> textForPrograms(const Expression& expression, Evaluation& evaluation);

// Carries out "+" on operands of which at least one is a text. If `left` is null, `right` is not evaluated.
std::string_view concatenateOperands(const Expression& left, const Expression& right, Evaluation& evaluation);

}  // namespace vn
