#include "vantile/storage/values.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "hostapi/formats/datetime.h"
#include "vantile/record/columns.h"

namespace vn {

namespace {

constexpr std::size_t timestampSize = 32;
constexpr std::size_t decimalPaddingSize = 4;

// ---- Writing ----

void putTimestamp(ByteWriter& out, std::string_view text) {
  out.putBytes(text);
  if (text.size() < timestampSize) out.putZeros(timestampSize - text.size());
}

void putDateTime(ByteWriter& out, const VnDateTime& value) {
  out.put<std::uint32_t>(value.microseconds);
  out.put<std::int16_t>(value.year);
  for (const std::uint8_t field : {value.month, value.day, value.hour, value.minute, value.second}) out.put(field);
  out.putZeros(1);
}

void putDecimal(ByteWriter& out, const Decimal& value) {
  out.put<std::uint16_t>(value.units < 0);
  out.put<std::uint16_t>(value.scale);
  out.put<std::uint64_t>(value.magnitude());
  out.putZeros(decimalPaddingSize);
}

template <class Integer>
void putInteger(ByteWriter& out, double number) {
  const bool isInRange = number >= std::numeric_limits<Integer>::min() && number <= std::numeric_limits<Integer>::max();
  if (isInRange && Integer(number) == number)
    out.put(Integer(number));
  else
    out.put(number);
}

// ---- Reading ----

Cell takeText(ByteReader& in) {
  const std::string_view text = in.take(in.left() - 1);
  if (in.take<char>() != '\0') in.fail();
  return Cell::text(text);
}

Cell takeTimestamp(ByteReader& in) {
  const std::string_view padded = in.take(std::max(in.left(), timestampSize));
  return Cell::text(padded.substr(0, padded.find_last_not_of('\0') + 1));
}

Cell takeDateTime(ByteReader& in) {
  VnDateTime value{};
  value.microseconds = in.take<std::uint32_t>();
  value.year = in.take<std::int16_t>();
  for (std::uint8_t* field : {&value.month, &value.day, &value.hour, &value.minute, &value.second}) *field = in.take<std::uint8_t>();
  in.take(1);
  if (!vm::isValidDateTime(value)) in.fail();
  return value;
}

Cell takeDecimal(ByteReader& in) {
  const auto sign = in.take<std::uint16_t>();
  const auto scale = in.take<std::uint16_t>();
  const auto magnitude = in.take<std::uint64_t>();
  in.take(decimalPaddingSize);

  // The range of negative numbers is larger by one.
  const std::uint64_t maxMagnitude = std::uint64_t(std::numeric_limits<std::int64_t>::max()) + sign;
  if (sign > 1 || scale > Decimal::maxDigits || magnitude > maxMagnitude) in.fail();
  return Decimal{std::int64_t(sign ? 0 - magnitude : magnitude), std::uint8_t(scale)};
}

Cell takeCell(ByteReader& in, VnValueType type) {
  const bool isDouble = in.left() == sizeof(double);
  switch (type) {
    case VnValueType::character:
      return takeText(in);
    case VnValueType::timestamp:
      return takeTimestamp(in);
    case VnValueType::dateTime:
    case VnValueType::date:
    case VnValueType::time:
      return takeDateTime(in);
    case VnValueType::number:
      return Cell::ofNumber(in.take<double>());
    case VnValueType::real:
      return widenReal(in.take<float>());
    case VnValueType::decimal:
      return isDouble ? Cell::ofNumber(in.take<double>()) : takeDecimal(in);
    case VnValueType::long_:
      return isDouble ? in.take<double>() : in.take<std::int32_t>();
    case VnValueType::ulong:
      return isDouble ? in.take<double>() : in.take<std::uint32_t>();
    default:
      in.fail();
      return {};
  }
}

}  // namespace

std::uint32_t valueSizeOf(const VnColumnType& type) {
  constexpr std::uint32_t decimalSize = 16;
  if (type.type == VnValueType::character) return std::uint32_t(type.size) + 1;
  if (type.type == VnValueType::number) return sizeof(double);
  if (type.type == VnValueType::decimal) return decimalSize;
  if (isDateTimeType(type.type)) return sizeof(VnDateTime);
  return isNumericType(type.type) ? sizeof(std::uint32_t) : 0;
}

bool hasValueBytes(const Cell& value, VnValueType type) {
  return !value.isNull() && type != VnValueType::none && type != VnValueType::blob;
}

void putValue(ByteWriter& out, const Cell& value, VnValueType type) {
  switch (type) {
    case VnValueType::character:
      out.putBytes(value.text());
      return out.put('\0');
    case VnValueType::timestamp:
      return putTimestamp(out, value.text());
    case VnValueType::dateTime:
    case VnValueType::date:
    case VnValueType::time:
      return putDateTime(out, value.dateTime());
    case VnValueType::decimal:
      return value.isDecimal() ? putDecimal(out, value.decimal()) : out.put(value.number());
    case VnValueType::real:
      return out.put(float(value.number()));
    case VnValueType::long_:
      return putInteger<std::int32_t>(out, value.number());
    case VnValueType::ulong:
      return putInteger<std::uint32_t>(out, value.number());
    default:
      return out.put(value.number());
  }
}

std::optional<Cell> takeValue(std::string_view bytes, VnValueType type, ByteOrder order) {
  ByteReader in(bytes, order);
  const Cell value = takeCell(in, type);
  if (!in || in.left() != 0) return std::nullopt;
  return value;
}

}  // namespace vn
