#include "vantile/rows/valuekey.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/bytes.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// Adding 0 turns the negative zero into the positive one. The digits of a code that a double cannot hold follow the number.
std::string numberKey(const Cell& value) {
  const double normalized = vm::roundTo15Digits(value.number()) + 0.0;
  std::string key(reinterpret_cast<const char*>(&normalized), sizeof normalized);

  constexpr std::uint64_t exactUnits = 1'000'000'000'000'000;
  const Decimal decimal = value.decimal();
  const bool isExact = decimal.magnitude() < exactUnits || exactDecimal(value.number()) == decimal;
  return isExact ? key : key + vm::significantDigits(decimal.toString());
}

// The key has only the parts that the type has. A missing time is midnight.
std::string dateTimeKey(const VnDateTime& value, VnValueType type) {
  std::string key;
  platform::ByteWriter out(key);
  if (type != VnValueType::time) {
    out.put(std::int16_t(value.year));
    out.put(std::int16_t(value.month));
    out.put(std::int16_t(value.day));
  }
  if (type != VnValueType::date) {
    const VnDateTime time = hasTime(value) ? value : VnDateTime{};
    out.put(std::int32_t((time.hour * 60 + time.minute) * 60 + time.second));
    out.put(std::int32_t(time.microseconds));
  }
  return key;
}

std::optional<Decimal> parseDecimal(vm::ProgramText text) { return Decimal::parse(vm::trimSurroundingBlanks(text.text)); }

// A column of whole numbers would cut 1.5 to 1, so every number is parsed as one with a fraction.
template <class Text>
std::optional<std::string> keyOfParsedText(Text text, VnValueType type) {
  const std::optional<Decimal> decimal = type == VnValueType::decimal ? parseDecimal(text) : std::nullopt;
  if (decimal) return valueKey(Cell(*decimal), type);

  const VnValueType parsedType = isNumericType(type) ? VnValueType::number : type;
  const std::optional<DbValue> value = parseValue(text, {parsedType}, NumberParsing::strict);
  return value ? std::optional(valueKey(cellOf(*value), type)) : std::nullopt;
}

using Values = std::vector<std::optional<DbValue>>;

std::ptrdiff_t validCount(const Values& values) { return std::ranges::count_if(values, &Values::value_type::has_value); }

Values parseEach(std::span<const std::string> written, VnColumnType type) {
  // A double could not hold all the digits of a decimal.
  const bool isInexact = isNumericType(type.type) && type.type != VnValueType::decimal;
  const VnColumnType parsedType = isInexact ? VnColumnType{VnValueType::number} : type;
  Values values;
  for (const std::string& text : written) values.push_back(parseValue(vm::ProgramText(text), parsedType, NumberParsing::strict));
  return values;
}

}  // namespace

bool isNullValueText(std::string_view text) { return text.size() == nullValueText.size() && mbcs::compareNoCase(text, nullValueText) == 0; }

std::string valueKey(const Cell& value, VnValueType type) {
  if (value.isNull()) return {};
  if (isNumericType(type)) return numberKey(value);
  if (isDateTimeType(type)) return dateTimeKey(value.dateTime(), type);

  return std::string(vm::trimTrailingBlanks(value.text()));
}

std::optional<std::string> valueKey(vm::ProgramText text, VnValueType type) { return keyOfParsedText(text, type); }

std::optional<std::string> valueKey(vm::UserText text, VnValueType type) { return keyOfParsedText(text, type); }

std::vector<std::optional<DbValue>> parseWrittenValues(std::span<const std::string> written, VnColumnType type) {
  if (isDateTimeType(type.type)) {
    Values values;
    for (const std::optional<VnDateTime>& value : vm::parseDateTimes(written, dateKindOf(type.type)))
      values.push_back(value ? std::optional<DbValue>(*value) : std::nullopt);
    return values;
  }

  Values values = parseEach(written, type);
  if (!isNumericType(type.type)) return values;

  // Someone who writes a decimal comma does so in all the texts.
  std::vector<std::string> withPoints(written.begin(), written.end());
  for (std::string& text : withPoints) std::ranges::replace(text, ',', '.');
  Values others = parseEach(withPoints, type);
  return validCount(others) > validCount(values) ? others : values;
}

std::string typedText(const std::string& written, const DbValue& value, VnColumnType type) {
  if (!isNumericType(type.type) && !isDateTimeType(type.type)) return written;

  const Cell cell = cellOf(value);

  // Where another character separates the decimals, nobody types a point for them.
  const bool hasOtherPoint = isNumericType(type.type) && vm::localeSettings().decimalSeparator != '.' && written.find('.') != written.npos;
  const bool isTypedSo = !hasOtherPoint && valueKey(cell, type.type) == valueKey(vm::UserText(written), type.type);
  return isTypedSo ? written : rawText(cell, type.type);
}

std::string typedText(const std::string& written, VnColumnType type) {
  const std::optional<DbValue> value = parseWrittenValues({&written, 1}, type).front();
  return value ? typedText(written, *value, type) : written;
}

std::string_view withoutPadding(std::string_view text, VnColumnType type) {
  const bool mayBePadded = type.type == VnValueType::character && type.size > 0 && text.size() == std::size_t(type.size);
  return mayBePadded ? vm::trimTrailingBlanks(text) : text;
}

Cell withoutPadding(const Cell& value, VnColumnType type) {
  const std::string_view text = value.text();
  return text.empty() ? value : Cell::text(withoutPadding(text, type));
}

}  // namespace vn
