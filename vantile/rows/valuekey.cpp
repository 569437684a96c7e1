#include "vantile/rows/valuekey.h"

#include <cstddef>
#include <cstdint>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/bytes.h"
#include "vantile/record/columns.h"
#include "vantile/rows/store/row.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// Adding 0 turns the negative zero into the positive one.
std::string numberKey(double number) {
  const double normalized = number + 0.0;
  return {reinterpret_cast<const char*>(&normalized), sizeof normalized};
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

// A column of whole numbers would cut 1.5 to 1, so every number is parsed as one with a fraction.
template <class Text>
std::optional<std::string> keyOfParsedText(Text text, VnValueType type) {
  const VnValueType parsedType = isNumericType(type) ? VnValueType::number : type;
  const std::optional<DbValue> value = parseValue(text, {parsedType}, NumberParsing::strict);
  return value ? std::optional(valueKey(cellOf(*value), type)) : std::nullopt;
}

}  // namespace

bool isNullValueText(std::string_view text) { return mbcs::compareNoCase(text, nullValueText) == 0; }

std::string valueKey(const Cell& value, VnValueType type) {
  if (value.isNull()) return {};
  if (isNumericType(type)) return numberKey(value.number());
  if (isDateTimeType(type)) return dateTimeKey(value.dateTime(), type);

  return std::string(vm::trimTrailingBlanks(value.text()));
}

std::optional<std::string> valueKey(vm::ProgramText text, VnValueType type) { return keyOfParsedText(text, type); }

std::optional<std::string> valueKey(vm::UserText text, VnValueType type) { return keyOfParsedText(text, type); }

std::string typedText(const std::string& written, VnColumnType type) {
  if (!isNumericType(type.type) && !isDateTimeType(type.type)) return written;

  const std::optional<std::string> key = valueKey(vm::ProgramText(written), type.type);
  if (!key || key == valueKey(vm::UserText(written), type.type)) return written;

  const std::optional<DbValue> value = parseValue(vm::ProgramText(written), type, NumberParsing::strict);
  return value ? rawText(cellOf(*value), type.type) : written;
}

std::string_view withoutPadding(std::string_view text, VnColumnType type) {
  const bool mayBePadded = type.type == VnValueType::character && type.size > 0 && text.size() == std::size_t(type.size);
  return mayBePadded ? vm::trimTrailingBlanks(text) : text;
}

}  // namespace vn
