#include "vantile/rows/initialvalues.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "vantile/record/columns.h"
#include "vantile/rows/dateformat.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

VnDateTime withoutHiddenTime(VnDateTime value, const vm::DisplayFormat& format) {
  using PieceKind = vm::DisplayFormat::PieceKind;
  const auto hides = [&pieces = format.sections().front().pieces](PieceKind kind) {
    return std::ranges::find(pieces, kind, &vm::DisplayFormat::Piece::kind) == pieces.end();
  };
  if (hides(PieceKind::hour)) value.hour = 0;
  if (hides(PieceKind::minute)) value.minute = 0;
  if (hides(PieceKind::second)) value.second = 0;
  if (hides(PieceKind::subsecond)) value.microseconds = 0;
  return value;
}

VnDateTime todayFor(const VnColumn& column, Evaluation& evaluation) {
  VnDateTime now = vm::currentDateTime();
  if (column.type.type == VnValueType::date) {
    now.minute = 0;
    now.second = 0;
    now.microseconds = 0;
  } else if (const std::optional<vm::DisplayFormat> format = dateFormatOf(column, evaluation)) {
    now = withoutHiddenTime(now, *format);
  }
  return restrictToType(column.type.type, now);
}

// Whether this follows a number as a word such as " m2", and not as " e3", which may belong to the number.
bool isUnitWithDigits(std::string_view text) {
  const std::string_view word = vm::trimLeadingBlanks(text);
  if (word.size() == text.size() || word.find(' ') != word.npos) return false;
  return (vm::isAsciiLetter(word.front()) || !vm::isAscii(word.front())) && !vm::parseExponent(word, std::numeric_limits<int>::max());
}

// Returns the number in a text such as "2.5 kg", "3 m2" or "5 % p.a.", or the whole text if it has digits elsewhere.
std::string_view withoutUnit(std::string_view text) {
  text = vm::trimSurroundingBlanks(text);
  std::string_view unit = text.substr(std::min(text.find_first_not_of("+-.,0123456789"), text.size()));
  if (const std::string_view sign = vm::trimLeadingBlanks(unit); sign.starts_with('%')) unit = sign.substr(1);

  const bool hasDigits = std::ranges::any_of(unit, vm::isDigit);
  return hasDigits && !isUnitWithDigits(unit) ? text : text.substr(0, text.size() - unit.size());
}

}  // namespace

DbValue initialValue(const VnColumn& column, Evaluation& evaluation) {
  const VnValueType type = column.type.type;
  const bool isText = type == VnValueType::character;
  const auto isKeyword = [&](std::string_view keyword) { return vm::equalsIgnoringAsciiCase(column.initial, keyword); };

  if (column.initial.empty() || isKeyword("null")) return {};
  if (isKeyword("spaces")) return isText ? DbValue(std::string(std::size_t(column.type.size), ' ')) : DbValue();
  if (isKeyword("empty")) return isText ? DbValue(std::string()) : DbValue();
  if (isKeyword("today")) return isDateTimeType(type) ? DbValue(todayFor(column, evaluation)) : DbValue();

  if (!isText && !isNumericType(type) && !isDateTimeType(type)) return {};
  if (const std::optional<DbValue> value = parseDefinedValue(column.initial, column.type)) return *value;
  return isNumericType(type) ? parseDefinedValue(withoutUnit(column.initial), column.type).value_or(DbValue()) : DbValue();
}

bool suitsInitialValue(const VnColumn& column, Evaluation& evaluation) {
  const auto isInitial = [&](std::string_view text) { return vm::equalsIgnoringAsciiCase(column.initial, text); };
  const bool isMeantEmpty = isInitial("") || isInitial("null") || isInitial("spaces") || isInitial("empty");
  return isMeantEmpty || !std::holds_alternative<std::monostate>(initialValue(column, evaluation));
}

}  // namespace vn
