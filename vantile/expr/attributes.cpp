#include "vantile/expr/attributes.h"

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "vantile/expr/formatting.h"

namespace vn {

using namespace vm;

namespace {

const Expression* expressionOf(const VnAttr& attr) { return attr ? attr->expression.get() : nullptr; }

// A value that is all expression has no constant, not even an empty one.
bool hasConstant(const AttrValue& value) { return value.constantSize == value.source.size() || value.source[value.constantSize] == '\t'; }

std::string fraction(const VnDateTime& value) {
  if (!hasTime(value) || !value.microseconds) return {};
  std::string digits = std::to_string(1000000 + value.microseconds).substr(1);
  digits.erase(digits.find_last_not_of('0') + 1);
  return localeSettings().timeSeparator + digits;
}

std::string editText(Evaluation& at, const VnDateTime& value, std::string_view mask) {
  const DisplayFormat* format = cachedDisplayFormat(at, DisplayFormat::Kind::dateTime, mask);
  return format ? format->forEditing().formatDateTime(value).text + fraction(value) : std::string();
}

}  // namespace

int evalInt(const VnAttr& attr, Evaluation& at, int missing) {
  const Expression* expression = expressionOf(attr);
  const double value = expression ? expression->number(at) : nullNumber;
  if (isNull(value) || std::isnan(value)) return attr.integer(missing);
  return toInt(value);
}

bool evalBool(const VnAttr& attr, Evaluation& at, bool missing) {
  const Expression* expression = expressionOf(attr);
  if (!expression) return attr.integer(missing) != 0;
  return expression->type() == ResultType::number ? evalInt(attr, at, missing) != 0 : expression->boolean(at);
}

double evalNumber(const VnAttr& attr, Evaluation& at) {
  const Expression* expression = expressionOf(attr);
  const double value = expression ? expression->number(at) : nullNumber;
  return isNull(value) && attr ? attr->number : value;
}

VnDateTime evalDateTime(const VnAttr& attr, Evaluation& at) {
  if (const Expression* expression = expressionOf(attr)) return expression->dateTime(at);
  return attr ? parseDateTime(attr->constant(), DateKind::dateTime).value_or(nullDateTime) : nullDateTime;
}

std::string_view evalText(const VnAttr& attr, Evaluation& at) {
  const Expression* expression = expressionOf(attr);
  const std::string_view text = expression ? expression->text(at) : std::string_view();
  return isNull(text) && attr && hasConstant(*attr.operator->()) ? attr->constant() : text;
}

std::string evaluateToText(const Expression& expression, Evaluation& at) {
  if (expression.type() == ResultType::date || expression.type() == ResultType::time) {
    const VnDateTime value = expression.dateTime(at);
    if (expression.type() == ResultType::time) return hasTime(value) ? editText(at, value, "[TIME]") : "";
    return hasDate(value) ? editText(at, value, hasTime(value) ? "[SHORTDATE] [TIME]" : "[SHORTDATE]") : "";
  }
  if (expression.type() == ResultType::bitmap) return std::string(expression.text(at));
  return std::string(coerceToText(expression, at));
}

}  // namespace vn
