#include "vantile/rows/textvalue.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <limits>
#include <string_view>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/isodate.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "vantile/record/columns.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/truncate.h"

namespace vn {

namespace {

struct NumberLimits {
  double least;
  double greatest;
};

template <class T>
constexpr NumberLimits limitsOf{double(std::numeric_limits<T>::lowest()), double(std::numeric_limits<T>::max())};

NumberLimits limitsOfType(VnValueType type) {
  if (type == VnValueType::long_) return limitsOf<std::int32_t>;
  if (type == VnValueType::ulong) return limitsOf<std::uint32_t>;
  return type == VnValueType::real ? limitsOf<float> : limitsOf<double>;
}

bool isInteger(VnValueType type) { return type == VnValueType::long_ || type == VnValueType::ulong; }

// A double holds all decimals with fewer units than this.
constexpr std::uint64_t exactUnits = 1'000'000'000'000'000;

// Returns the decimal for a text that has been read as a double because it has more digits than a Decimal holds. Returns nullopt if the
// column would show digits that the double has lost, unless the parsing is lenient.
std::optional<Decimal> decimalOfLongText(double number, int places, NumberParsing parsing) {
  const std::optional<Decimal> decimal = exactDecimal(number);
  const std::optional<Decimal> rounded = decimal ? std::optional(roundToPlaces(*decimal, places)) : std::nullopt;
  const bool isExact = rounded && rounded->scale == places && rounded->magnitude() < exactUnits;
  return isExact || parsing == NumberParsing::lenient ? rounded : std::nullopt;
}

// The sign is left out, because -0.5 is 0 in a column of whole numbers.
std::string digitsBeforePoint(vm::Digits number) {
  number.negative = false;
  const std::string digits = number.toGeneralText('.', vm::Digits::Notation::fixed);
  return digits.substr(0, digits.find('.'));
}

// Converts a typed number for a column that holds doubles. Returns nullopt if that would change a digit before the point. `exact` is
// nullopt if the text has more digits than a Decimal holds.
std::optional<DbValue> fitTypedNumber(const std::optional<Decimal>& exact, double number, VnValueType type) {
  const std::optional<DbValue> value = numberValue(number, {type});
  if (!value) return value;

  // Comparing the texts would take most of the time of an import.
  const double stored = std::get<double>(*value);
  if (exact && exact->magnitude() < exactUnits && stored == number) return value;

  const vm::Digits typed = exact ? vm::Digits(*exact) : vm::Digits(number);
  return digitsBeforePoint(typed) == digitsBeforePoint(vm::Digits(stored)) ? value : std::nullopt;
}

// Converts a number that a display format has parsed.
std::optional<DbValue> fitNumber(const DbValue& number, VnColumnType type) {
  const auto* const decimal = std::get_if<Decimal>(&number);
  if (type.type != VnValueType::decimal)
    return decimal ? fitTypedNumber(*decimal, decimal->toDouble(), type.type)
                   : fitTypedNumber(std::nullopt, std::get<double>(number), type.type);

  const std::optional<Decimal> rounded =
      decimal ? roundToPlaces(*decimal, type.size) : decimalOfLongText(std::get<double>(number), type.size, NumberParsing::strict);
  return rounded ? std::optional<DbValue>(*rounded) : std::nullopt;
}

// The lenient forms read as far as the text is a number.
std::optional<DbValue> parseNumberValue(vm::UserText text, VnValueType type, NumberParsing parsing) {
  const NumberLimits limits = limitsOfType(type);
  if (parsing == NumberParsing::lenient)
    return numberValue(std::clamp(vm::parseLeadingNumber(text), limits.least, limits.greatest), {type});

  if (const std::optional<Decimal> exact = vm::parseDecimal(text)) return fitTypedNumber(exact, exact->toDouble(), type);

  const std::optional<double> number = vm::parseNumber(text);
  const bool isAsWritten = number && vm::isAsWritten(*number, vm::toNumberLiteral(text).value_or(""));
  return isAsWritten ? fitTypedNumber(std::nullopt, *number, type) : std::nullopt;
}

std::optional<DbValue> parseDecimalValue(vm::UserText text, int places, NumberParsing parsing) {
  std::optional<Decimal> decimal = vm::parseDecimal(text);
  if (!decimal && parsing == NumberParsing::lenient && !vm::isNumber(text)) decimal = Decimal::parse(text.text);

  if (decimal) {
    decimal = roundToPlaces(*decimal, places);
  } else if (const auto number = vm::parseNumber(text)) {
    decimal = decimalOfLongText(*number, places, parsing);
  }

  if (decimal) return *decimal;
  if (parsing == NumberParsing::lenient) return DbValue();
  return std::nullopt;
}

// Returns nullopt if the text is no number literal, or if the column cannot hold the number.
std::optional<DbValue> parseLiteral(vm::ProgramText text, VnColumnType type) {
  if (type.type == VnValueType::decimal) {
    // A double could not hold all the digits of a decimal.
    if (const std::optional<Decimal> exact = Decimal::parse(text.text)) return roundToPlaces(*exact, type.size);
  }
  const std::optional<double> number = vm::parseNumber(text);
  return number ? numberValue(*number, type) : std::nullopt;
}

// The notation of the text, which is ProgramText or UserText, decides how it is read. Databases write a date with its midnight, which a
// date column does not have.
template <class Text>
std::optional<DbValue> parseDateTimeValue(Text text, VnValueType type) {
  if (const auto value = vm::parseDateTime(text, dateKindOf(type))) return *value;
  if (type != VnValueType::date) return std::nullopt;

  const std::optional<VnDateTime> moment = vm::parseDateTime(text, vm::DateKind::dateTime);
  return moment && vm::isMidnight(*moment) ? std::optional<DbValue>(restrictToType(type, *moment)) : std::nullopt;
}

std::string rawDateTimeText(const VnDateTime& value, VnValueType type) {
  if (type == VnValueType::date) return vm::isoDateText(value);

  const int hour = vm::hasTime(value) ? value.hour : 0;
  const std::string time = vm::preciseTimeText(hour, value.minute, value.second, value.microseconds);
  return type == VnValueType::time || !vm::hasDate(value) ? time : vm::isoDateText(value) + " " + time;
}

}  // namespace

std::optional<DbValue> parseValue(vm::UserText text, VnColumnType type, NumberParsing parsing) {
  if (isDateTimeType(type.type)) return parseDateTimeValue(text, type.type);
  if (type.type == VnValueType::decimal) return parseDecimalValue(text, type.size, parsing);
  return isNumericType(type.type) ? parseNumberValue(text, type.type, parsing) : DbValue(std::string(text.text));
}

std::optional<DbValue> parseValue(vm::ProgramText text, VnColumnType type, NumberParsing parsing) {
  if (isDateTimeType(type.type)) return parseDateTimeValue(text, type.type);
  if (isNumericType(type.type)) {
    if (std::optional<DbValue> value = parseLiteral(vm::ProgramText(vm::trimSurroundingBlanks(text.text)), type)) return value;
  }
  return parseValue(vm::UserText(text.text), type, parsing);
}

std::optional<DbValue> parseDefinedValue(std::string_view text, VnColumnType type) {
  if (!isNumericType(type.type)) return parseValue(vm::ProgramText(text), type, NumberParsing::strict);

  // The default settings have the notation of definitions. A currency does not change the number, so the user's own is known too.
  const std::string_view number = vm::trimSurroundingBlanks(text);
  vm::LocaleSettings notation;
  if (number.find(notation.currencySymbol) == number.npos) notation.currencySymbol = vm::localeSettings().currencySymbol;
  if (const std::optional<std::string> literal = vm::toNumberLiteral(vm::UserText(number), notation)) {
    if (const auto value = parseLiteral(vm::ProgramText(*literal), type)) return value;
  }

  const NumberLimits limits = limitsOfType(type.type);
  return numberValue(std::clamp(vm::parseLeadingNumber(vm::ProgramText(number)), limits.least, limits.greatest), type);
}

vm::DateKind dateKindOf(VnValueType type) {
  if (type == VnValueType::date) return vm::DateKind::date;
  return type == VnValueType::time ? vm::DateKind::time : vm::DateKind::dateTime;
}

vm::MaskKind maskKindOf(VnValueType type) {
  switch (type) {
    case VnValueType::dateTime:
      return vm::MaskKind::dateTime;
    case VnValueType::date:
      return vm::MaskKind::date;
    case VnValueType::time:
      return vm::MaskKind::time;
    case VnValueType::decimal:
      return vm::MaskKind::decimal;
    default:
      return isNumericType(type) ? vm::MaskKind::number : vm::MaskKind::text;
  }
}

std::optional<DbValue> parseEditedText(std::string_view text, const ShownItem& shown, const DbValue& oldValue, VnColumnType type) {
  if (text == shown.text) return oldValue;

  const bool isText = !isNumericType(type.type) && !isDateTimeType(type.type);
  if (!isText) text = vm::withoutSurroundingSpace(text);

  // A list can show 100 as "100 %", which is 1 for a format. The number 1 is no correction of that, and an empty text is no number.
  const bool isNewNumber = shown.isListText && isNumericType(type.type);
  if (!shown.format || (isNewNumber && text.empty())) return parseValue(vm::UserText(text), type, NumberParsing::strict);

  const std::optional<DbValue> value =
      isNewNumber ? shown.format->parse(text, "", DbValue()) : shown.format->parse(text, shown.text, oldValue, dateKindOf(type.type));
  const bool isNumber = value && isNumericType(type.type) && !std::holds_alternative<std::monostate>(*value);
  return isNumber ? fitNumber(*value, type) : value;
}

Decimal roundToPlaces(const Decimal& number, int places) { return number.rescaled(places).value_or(number); }

std::optional<DbValue> numberValue(double number, VnColumnType type) {
  if (type.type == VnValueType::decimal) {
    const std::optional<Decimal> decimal = exactDecimal(number);
    return decimal ? std::optional<DbValue>(roundToPlaces(*decimal, type.size)) : std::nullopt;
  }

  // The lower limit applies before the fraction is cut off, so that -0.5 is not an unsigned number.
  const NumberLimits limits = limitsOfType(type.type);
  const double value = isInteger(type.type) ? std::trunc(number) + 0.0 : number;  // The sum is never -0.
  if (number < limits.least || value > limits.greatest) return std::nullopt;
  return type.type == VnValueType::real ? widenReal(float(value)) : value;
}

std::string rawText(const Cell& value, VnValueType type) {
  if (value.isNull()) return {};

  if (value.isDecimal()) {
    static const vm::DisplayFormat general = *vm::DisplayFormat::compile(vm::DisplayFormat::Kind::number, "[GENERAL]");
    return general.formatDecimal(value.decimal()).text;
  }
  if (isNumericType(type)) return vm::formatGeneralNumber(value.number());
  if (isDateTimeType(type)) return rawDateTimeText(value.dateTime(), type);
  return std::string(value.text());
}

std::optional<Decimal> exactDecimal(double number) {
  // The buffer holds the longest double in fixed notation.
  char digits[512];
  return Decimal::parse({digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr});
}

bool fitToColumn(DbValue& value, VnColumnType type) {
  // A length of 0 means that there is no limit.
  auto* const text = std::get_if<std::string>(&value);
  if (text && type.size > 0) text->resize(truncateText(*text, std::size_t(type.size)).size());

  auto* const decimal = std::get_if<Decimal>(&value);
  if (decimal && type.type == VnValueType::decimal) *decimal = roundToPlaces(*decimal, type.size);

  auto* const dateTime = std::get_if<VnDateTime>(&value);
  if (dateTime) *dateTime = restrictToType(type.type, *dateTime);
  return !dateTime || vm::isValidDateTime(*dateTime);
}

}  // namespace vn
