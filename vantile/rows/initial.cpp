#include "vantile/rows/initial.h"

#include "hostapi/datetime.h"
#include "hostapi/number.h"
#include "hostapi/text.h"
#include "vantile/expr/expression.h"

namespace vn {

namespace {

using enum VnValueType;

std::optional<DateKind> dateKindOf(VnValueType type) {
  switch (type) {
    case dateTime:
      return DateKind::dateTime;
    case date:
      return DateKind::date;
    case time:
      return DateKind::time;
    default:
      return {};
  }
}

VnDateTime today(DateKind kind) {
  VnDateTime now = dateTimeNow();
  if (kind == DateKind::date) now = {0, now.year, now.month, now.day, noTime, 0, 0, 0};
  if (kind == DateKind::time) now.year = noDate;
  return now;
}

DbValue numberFrom(const VnColumnType& type, const std::string& text) {
  const std::string digits = plainNumber(text).value_or(text);
  const double value = std::strtod(digits.c_str(), nullptr);  // as far as it is a number
  switch (type.type) {
    case number:
      return value;
    case real:
      return double(float(value));
    case long_:
      return double(toInt(value));
    case ulong:
      return double(std::uint32_t(std::clamp(value, 0.0, double(UINT32_MAX))));
    case decimal: {
      const auto exact = Decimal::fromText(digits);
      const auto scaled = exact ? exact->rescaled(type.size) : std::nullopt;
      return scaled ? DbValue(*scaled) : DbValue();
    }
    default:
      return {};
  }
}

}  // namespace

DbValue initialValue(const VnColumn& column) {
  const std::string& text = column.initial;
  const auto kind = dateKindOf(column.type.type);
  const bool isText = column.type.type == character;
  if (text.empty() || sameWord(text, "null")) return {};
  if (sameWord(text, "spaces")) return isText ? DbValue(std::string(std::size_t(column.type.size), ' ')) : DbValue();
  if (sameWord(text, "empty")) return isText ? DbValue(std::string()) : DbValue();
  if (sameWord(text, "today")) return kind ? DbValue(today(*kind)) : DbValue();
  if (isText) return text;
  if (!kind) return numberFrom(column.type, text);
  const auto moment = dateTimeParse(text, *kind);
  return moment ? DbValue(*moment) : DbValue();
}

}  // namespace vn
