#include "platform/sqlserver/values/convert.h"

#include <array>
#include <charconv>
#include <cmath>
#include <optional>
#include <utility>
#include <variant>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/datetext.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// The styles of CONVERT for numbers.
constexpr int defaultStyle = 0;
constexpr int moneyWithCommasStyle = 1;
constexpr int moneyWithAllPlacesStyle = 2;
constexpr int eightDigitFloatStyle = 1;
constexpr int sixteenDigitFloatStyle = 2;

// Any number beyond this rounds to infinity as a 4-byte float.
constexpr double realLimit = 3.4028235677973366e38;

// No two dates are this many days apart.
constexpr double dayCountLimit = 4e6;

constexpr std::int64_t smallDateTimeDays = 65536;

ServerError dateOutOfRange(const Type& type) { return ServerError(ErrorCode::dateOutOfRange, {typeName(type)}); }

ServerError unknownStyle(std::string_view kind, int style) { return notSupported(std::string(kind) + " style " + std::to_string(style)); }

// Formats a number with std::to_chars and the given format arguments.
template <typename... Arguments>
std::string toChars(Arguments... arguments) {
  std::array<char, 32> buffer;
  return {buffer.data(), std::to_chars(buffer.data(), buffer.data() + buffer.size(), arguments...).ptr};
}

std::string toBigEndian(std::uint64_t number, int size) {
  std::string bytes(size, '\0');
  for (int i = size - 1; i >= 0; i--) {
    bytes[i] = char(std::uint8_t(number));
    number >>= 8;
  }
  return bytes;
}

// Conversion to numbers

// A blank text is 0.
std::optional<double> parseFloat(std::string_view text) {
  text = trimBlanks(text);
  if (text.empty()) return 0.0;
  if (text.starts_with('+')) text.remove_prefix(1);

  double number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) return std::nullopt;
  return number;
}

// A blank text is 0, except as a decimal. Money may be written like "$1,250.50".
std::optional<Decimal> parseExactNumber(std::string text, const Type& to) {
  if (trimBlanks(text).empty() && !to.isDecimal()) return Decimal{};
  if (to.isInteger() && text.find('.') != std::string::npos) return std::nullopt;
  if (to.isMoney()) std::erase_if(text, [](char c) { return c == '$' || c == ','; });
  return parseDecimal(text);
}

template <typename Number>
Number requireParsed(const std::optional<Number>& number, const Datum& text, const Type& to) {
  if (!number) throw ServerError(ErrorCode::invalidNumberText, {std::get<std::string>(text), typeName(to)});
  return *number;
}

// A date counts as its number of days.
double asFloat(const Datum& value, const Type& from, const Type& to) {
  if (from.isText()) return requireParsed(parseFloat(std::get<std::string>(value)), value, to);
  return from.isDate() ? double(toTicks(value, from)) / double(ticksPerDay) : toFloat(value, from);
}

// The last bytes are the big-endian stored form of an integer or of money.
Decimal bytesAsDecimal(const Bytes& bytes, const Type& to) {
  std::uint64_t bits = 0;
  for (const char byte : bytes.value) bits = bits << 8 | std::uint8_t(byte);
  return {to.kind == TypeKind::integer ? std::int32_t(bits) : std::int64_t(bits), to.isMoney() ? to.scale : 0};
}

Datum convertToExact(const Datum& value, const Type& from, const Type& to) {
  if (from.isBinary()) return storeDecimal(bytesAsDecimal(std::get<Bytes>(value), to), to);

  if (from.isFloat() || from.isDate()) {
    double number = asFloat(value, from, to);
    if (from.isFloat() && to.kind == TypeKind::bit) return std::int64_t(number != 0);
    if (from.isFloat() && to.isInteger()) number = std::trunc(number);
    const auto decimal = fromDouble(number, to.scale);
    if (!decimal) throw arithmeticOverflow(to);
    return storeDecimal(*decimal, to);
  }

  const Decimal number =
      from.isText() ? requireParsed(parseExactNumber(std::get<std::string>(value), to), value, to) : toDecimal(value, from);
  if (to.kind == TypeKind::bit) return std::int64_t(number.digits != 0);

  // On the way to an integer, decimals are truncated but money is rounded.
  const bool truncates = to.isInteger() && !from.isMoney();
  return storeDecimal(truncates ? *rescale(number, 0, Rounding::towardsZero) : number, to);
}

Datum convertToFloat(const Datum& value, const Type& from, const Type& to) {
  if (from.isBinary()) throw incompatibleTypes(from, to);

  const double number = asFloat(value, from, to);
  if (to.kind == TypeKind::floating) return number;
  if (std::abs(number) >= realLimit) throw arithmeticOverflow(to);

  // A real is stored as the shortest number that it stands for: 0.1, not 0.10000000149011612.
  return *parseFloat(toChars(float(number)));
}

// Conversion to dates

Datum convertToDate(const Datum& value, const Type& from, const Type& to, const ConversionOptions& options) {
  if (from.isBinary()) throw incompatibleTypes(from, to);
  if (from.isDate()) return storeTicks(toTicks(value, from), to);
  if (from.isNumber()) return storeTicks(daysToTicks(toFloat(value, from), to), to);

  const auto dateOrder = options.style == defaultStyle ? std::string(options.dateOrder) : dateOrderOfStyle(options.style);
  if (!dateOrder) throw unknownStyle("date", options.style);

  const ParsedDate date = parseDate(std::get<std::string>(value), *dateOrder);
  if (date.status == ParsedDate::Status::malformed) throw ServerError(ErrorCode::invalidDateText);
  if (date.status == ParsedDate::Status::outOfRange) throw dateOutOfRange(to);
  return storeTicks(date.ticks, to);
}

// Conversion to texts

std::string formatMoney(const Decimal& amount, int style) {
  if (style == moneyWithAllPlacesStyle) return formatDecimal(amount);
  if (style != defaultStyle && style != moneyWithCommasStyle) throw unknownStyle("money", style);

  std::string text = formatDecimal(*rescale(amount, 2));
  if (style == moneyWithCommasStyle) {
    const int firstDigit = text.starts_with('-') ? 1 : 0;
    for (int position = int(text.find('.')) - 3; position > firstDigit; position -= 3) text.insert(position, ",");
  }
  return text;
}

std::string formatFloatInStyle(double number, int style) {
  if (style == defaultStyle) return formatFloat(number);
  if (style != eightDigitFloatStyle && style != sixteenDigitFloatStyle) throw unknownStyle("float", style);

  // These styles write three digits of exponent, like "1.2345000e+003".
  std::string text = toChars(number, std::chars_format::scientific, style == eightDigitFloatStyle ? 7 : 15);
  if (text.find('e') == text.size() - 4) text.insert(text.size() - 2, "0");
  return text;
}

std::string formatValue(const Datum& value, const Type& from, int style) {
  if (from.isText()) return std::get<std::string>(value);
  if (from.isMoney()) return formatMoney(toDecimal(value, from), style);
  if (from.isExact()) return formatDecimal(toDecimal(value, from));
  if (from.isFloat()) return formatFloatInStyle(std::get<double>(value), style);
  if (from.kind == TypeKind::timestamp) return toHexadecimal(std::get<Bytes>(value).value);
  if (from.isBinary()) return CodePage::active().toUtf8(std::get<Bytes>(value).value);

  const auto text = formatDate(toTicks(value, from), style);
  if (!text) throw unknownStyle("date", style);
  return *text;
}

Datum convertToText(const Datum& value, const Type& from, const Type& to, const ConversionOptions& options) {
  std::string text = formatValue(value, from, options.style);
  if (to.kind == TypeKind::text) return text;

  const bool isStored = !options.targetColumn.empty();
  const std::size_t length = to.length;
  if (codePageLength(text) > length) {
    if (isStored && codePageLength(trimTrailingBlanks(text)) > length) throw ServerError(ErrorCode::textTooLong, {options.targetColumn});
    if (from.isNumber()) throw arithmeticOverflow(to);
    text = truncateToCodePageLength(text, length);
  }

  // A char column is stored without its trailing blanks, but a char expression has them.
  if (to.kind == TypeKind::chars && isStored) text.resize(trimTrailingBlanks(text).size());
  if (to.kind == TypeKind::chars && !isStored) padToCodePageLength(text, length);
  return text;
}

// Conversion to binary types

std::string asBytes(const Datum& value, const Type& from, const Type& to) {
  if (from.isBinary()) return std::get<Bytes>(value).value;
  if (from.isText()) return CodePage::active().fromUtf8(std::get<std::string>(value));
  if (!from.isInteger() && !from.isMoney()) throw incompatibleTypes(from, to);

  const std::int64_t number = std::get<std::int64_t>(value);
  return toBigEndian(number, to.length < int(sizeof number) ? to.length : from.length);
}

Datum convertToBinary(const Datum& value, const Type& from, const Type& to, const ConversionOptions& options) {
  std::string bytes = asBytes(value, from, to);
  const bool isStored = !options.targetColumn.empty();
  const bool isTooLong = bytes.size() > std::size_t(to.length);
  if (isTooLong && isStored) throw ServerError(ErrorCode::textTooLong, {options.targetColumn});

  // A nullable binary column behaves like varbinary.
  const bool isZeroPadded = to.kind == TypeKind::binary && !(isStored && to.nullable);
  if (isTooLong || isZeroPadded) bytes.resize(to.length);
  return Bytes{std::move(bytes)};
}

}  // namespace

Datum convert(const Datum& value, const Type& from, const Type& to, const ConversionOptions& options) {
  if (isNull(value)) return {};
  if (to.isExact()) return convertToExact(value, from, to);
  if (to.isFloat()) return convertToFloat(value, from, to);
  if (to.isDate()) return convertToDate(value, from, to, options);
  if (to.isText()) return convertToText(value, from, to, options);
  return convertToBinary(value, from, to, options);
}

bool convertsImplicitly(const Type& from, const Type& to) {
  if (from.isBinary()) return to.isBinary() || to.isExact();
  if (to.isBinary()) return false;
  return !(from.isDate() && to.isNumber());
}

Decimal toDecimal(const Datum& value, const Type& type) {
  if (const auto* wide = std::get_if<Bytes>(&value)) return {decodeWideDecimal(wide->value), type.scale};

  // SQLite turns an integer that overflows 64 bits into a float.
  if (std::holds_alternative<double>(value)) throw arithmeticOverflow(type);
  return {std::get<std::int64_t>(value), type.scale};
}

double toFloat(const Datum& value, const Type& type) { return type.isExact() ? toDouble(toDecimal(value, type)) : std::get<double>(value); }

std::int64_t toTicks(const Datum& value, const Type& type) {
  return std::get<std::int64_t>(value) * (type.kind == TypeKind::smallDateTime ? ticksPerMinute : 1);
}

Datum storeDecimal(const Decimal& number, const Type& type, ErrorCode integerError) {
  const auto scaled = rescale(number, type.scale);
  const TypeInfo& info = typeInfo(type.kind);
  const bool fits = scaled && (type.isDecimal() ? fitsDigits(scaled->digits, type.precision)
                                                : scaled->digits >= info.minimum && scaled->digits <= info.maximum);
  if (!fits) throw ServerError(type.isInteger() ? integerError : ErrorCode::arithmeticOverflow, {typeName(type)});

  if (type.isWideDecimal()) return Bytes{encodeWideDecimal(scaled->digits)};
  return std::int64_t(scaled->digits);
}

Datum storeTicks(std::int64_t ticks, const Type& type) {
  if (type.kind == TypeKind::dateTime) {
    static const std::int64_t first = toTicks(CivilTime{firstYear, 1, 1});
    static const std::int64_t end = toTicks(CivilTime{lastYear + 1, 1, 1});
    if (ticks < first || ticks >= end) throw dateOutOfRange(type);
    return ticks;
  }

  const std::int64_t minutes = (ticks + ticksPerMinute / 2) / ticksPerMinute;
  if (ticks < 0 || minutes >= smallDateTimeDays * minutesPerDay) throw dateOutOfRange(type);
  return minutes;
}

Bytes storeTimestamp(std::int64_t counter) { return {toBigEndian(counter, sizeof counter)}; }

std::int64_t daysToTicks(double days, const Type& dateType) {
  if (std::abs(days) > dayCountLimit) throw dateOutOfRange(dateType);
  return std::llround(days * double(ticksPerDay));
}

std::string formatFloat(double number) { return toChars(number); }

}  // namespace platform::sqlserver
