#include "vantile/expr/attributes.h"

#include <cmath>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "vantile/expr/formatting.h"
#include "vantile/expr/nesting.h"

namespace vn {

namespace {

const Expression* expressionOf(const VnAttr& attr) { return attr ? attr->expression.get() : nullptr; }

// An attribute whose whole source is an expression has no constant, not even an empty one.
bool hasConstantPart(const VnAttr& attr) {
  return attr && (attr->constantSize == attr->source.size() || attr->source[attr->constantSize] == '\t');
}

// Returns ":25" for a quarter of a second, and the empty text for whole seconds.
std::string fractionOfSecond(const VnDateTime& value) {
  if (!hasTime(value) || value.microseconds == 0) return {};

  // Adding a second and dropping its digit pads the number with leading zeros.
  std::string digits = std::to_string(vm::microsecondsPerSecond + value.microseconds).substr(1);
  digits.erase(digits.find_last_not_of('0') + 1);
  return vm::localeSettings().timeSeparator + digits;
}

std::string_view maskWithAllParts(const VnDateTime& value) {
  if (!hasDate(value)) return defaultTimeMask;
  return hasTime(value) ? defaultDateTimeMask : defaultDateMask;
}

}  // namespace

int evalInt(const VnAttr& attr, Evaluation& evaluation, int missing) {
  const Expression* expression = expressionOf(attr);
  const double value = expression ? expression->number(evaluation) : nullNumber;
  if (isNull(value) || std::isnan(value)) return attr.integer(missing);
  return toInt(value);
}

bool evalBool(const VnAttr& attr, Evaluation& evaluation, bool missing) {
  const Expression* expression = expressionOf(attr);
  if (!expression) return attr.integer(missing) != 0;
  return expression->type() == ResultType::number ? evalInt(attr, evaluation, missing) != 0 : expression->boolean(evaluation);
}

double evalNumber(const VnAttr& attr, Evaluation& evaluation) {
  const Expression* expression = expressionOf(attr);
  const double value = expression ? expression->number(evaluation) : nullNumber;
  return isNull(value) && attr ? attr->number : value;
}

VnDateTime evalDateTime(const VnAttr& attr, Evaluation& evaluation) {
  if (const Expression* expression = expressionOf(attr)) return expression->dateTime(evaluation);
  return attr ? vm::parseDateTime(vm::ProgramText(attr->constant()), vm::DateKind::dateTime).value_or(nullDateTime) : nullDateTime;
}

std::string_view evalText(const VnAttr& attr, Evaluation& evaluation) {
  const Expression* expression = expressionOf(attr);
  const std::string_view text = expression ? expression->text(evaluation) : std::string_view();
  return isNull(text) && hasConstantPart(attr) ? attr->constant() : text;
}

std::string dateTimeToText(const VnDateTime& value, Evaluation& evaluation) {
  if (!hasDate(value) && !hasTime(value)) return {};

  const DisplayFormat* format = cachedDisplayFormat(evaluation, DisplayFormat::Kind::dateTime, maskWithAllParts(value));
  return format ? format->forEditing().formatDateTime(value).text + fractionOfSecond(value) : std::string();
}

std::string evaluateToText(const Expression& expression, Evaluation& evaluation, vm::DigitLimit limit) {
  // Through DESCRIBE, this function is called from inside other expressions.
  const DepthReservation depth(expression.height);
  if (!depth.isGranted()) return {};

  switch (expression.type()) {
    case ResultType::time:
      return dateTimeToText(expression.dateTime(evaluation), evaluation);
    case ResultType::date: {
      const VnDateTime value = expression.dateTime(evaluation);
      return hasDate(value) ? dateTimeToText(value, evaluation) : std::string();
    }
    case ResultType::bitmap:
      return std::string(expression.text(evaluation));
    default:
      return std::string(coerceToText(expression, evaluation, limit));
  }
}

std::span<const ExpressionPtr> listItemsOf(const ListAttr& list) {
  return list && list->expression ? std::span(list->expression->operands) : std::span<const ExpressionPtr>();
}

}  // namespace vn
