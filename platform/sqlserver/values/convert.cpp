#include "platform/sqlserver/values/convert.h"

#include <charconv>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

std::string_view withoutTrailing(std::string_view text, char c) {
  while (text.ends_with(c)) text.remove_suffix(1);
  return text;
}

std::string_view trimmed(std::string_view text) {
  while (text.starts_with(' ')) text.remove_prefix(1);
  return withoutTrailing(text, ' ');
}

std::optional<double> readReal(std::string_view text) {
  text = trimmed(text);
  if (text.empty()) return 0.0;
  if (text.starts_with('+')) text.remove_prefix(1);
  double number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) return {};
  return number;
}

std::optional<Decimal> readNumber(std::string_view text, const Type& to) {
  text = trimmed(text);
  if (text.empty()) return to.isDecimal() ? std::nullopt : std::optional(Decimal{});
  if (!to.isMoney()) {
    const auto number = parseDecimal(text);
    return number && to.isWhole() && text.find('.') != std::string_view::npos ? std::nullopt : number;
  }
  std::string plain;  // $1,250.50
  for (const char c : text) {
    if (c != '$' && c != ',') plain += c;
  }
  return parseDecimal(plain);
}

Datum toNumber(const Datum& value, const Type& from, const Type& to) {
  if (from.isExact()) {
    const Decimal number = toDecimal(value, from);
    if (to.kind == TypeKind::bit) return std::int64_t(number.digits != 0);
    if (!to.isWhole()) return storeDecimal(number, to);
    const auto whole = rescaled(number, 0, from.isMoney() ? Rounding::nearest : Rounding::towardsZero);
    return storeDecimal(*whole, to);
  }
  if (from.isReal()) {
    const double number = std::get<double>(value);
    if (to.kind == TypeKind::bit) return std::int64_t(number != 0);
    const auto exact = fromDouble(to.isWhole() ? std::trunc(number) : number, to.scale);
    if (!exact) throw ServerError(8115, {typeName(to)});
    return storeDecimal(*exact, to);
  }
  if (from.isText()) {
    const std::string& text = std::get<std::string>(value);
    const auto number = readNumber(text, to);
    if (!number) throw ServerError(245, {text, typeName(to)});
    return to.kind == TypeKind::bit ? Datum(std::int64_t(number->digits != 0)) : storeDecimal(*number, to);
  }
  if (from.isDate()) return storeDecimal(*fromDouble(double(ticksOf(value, from)) / double(ticksPerDay), to.isWhole() ? 0 : to.scale), to);
  const std::string& bytes = std::get<Bytes>(value).value;
  std::uint64_t number = 0;
  for (const char c : bytes.substr(bytes.size() > 8 ? bytes.size() - 8 : 0)) number = number << 8 | std::uint8_t(c);
  const std::int64_t whole = to.kind == TypeKind::integer ? std::int64_t(std::int32_t(number)) : std::int64_t(number);
  return storeDecimal({whole, to.isMoney() ? to.scale : 0}, to);
}

std::int64_t toTicks(const Datum& value, const Type& from, const Type& to, const ConversionOptions& how) {
  if (from.isDate()) return ticksOf(value, from);
  if (!from.isText()) {
    const double days = toFloat(value, from);
    if (std::abs(days) > 4e6) throw ServerError(242, {typeName(to)});
    return std::llround(days * double(ticksPerDay));
  }
  const ParsedDate date = parseDate(std::get<std::string>(value), how.dateOrder);
  if (date.result == ParsedDate::unreadable) throw ServerError(241);
  if (date.result == ParsedDate::outOfRange) throw ServerError(242, {typeName(to)});
  return date.ticks;
}

std::string hexadecimal(std::string_view bytes) {
  constexpr char digits[] = "0123456789ABCDEF";
  std::string text;
  for (const char c : bytes) text += {digits[std::uint8_t(c) >> 4], digits[c & 15]};
  return text;
}

std::string toText(const Datum& value, const Type& from, const ConversionOptions& how) {
  if (from.isText()) return std::get<std::string>(value);
  if (from.isMoney()) return formatDecimal(*rescaled(toDecimal(value, from), 2));
  if (from.isExact()) return formatDecimal(toDecimal(value, from));
  if (from.isReal()) return formatFloat(std::get<double>(value));
  if (from.isBytes())
    return from.kind == TypeKind::timestamp ? hexadecimal(std::get<Bytes>(value).value)
                                            : CodePage::active().toUtf8(std::get<Bytes>(value).value);
  const auto text = formatDate(ticksOf(value, from), how.style);
  if (!text) throw ServerError(40000, {"date style " + std::to_string(how.style)});
  return *text;
}

Datum fittingText(std::string text, const Type& from, const Type& to, const ConversionOptions& how) {
  if (to.kind == TypeKind::text) return text;
  const bool stored = !how.column.empty();
  if (stored && to.kind == TypeKind::chars) text.resize(withoutTrailing(text, ' ').size());
  std::size_t length = codePageLength(text);
  if (length > std::size_t(to.length)) {
    if (stored && codePageLength(withoutTrailing(text, ' ')) > std::size_t(to.length)) throw ServerError(8152, {how.column});
    if (!from.isText() && !from.isBytes() && !from.isDate()) throw ServerError(8115, {typeName(to)});
    text = cutToCodePage(text, to.length);
    length = codePageLength(text);
  }
  if (to.kind == TypeKind::chars && !stored) text.append(to.length - length, ' ');
  return text;
}

Datum toBytes(const Datum& value, const Type& from, const Type& to, const ConversionOptions& how) {
  std::string bytes;
  if (from.isBytes()) {
    bytes = std::get<Bytes>(value).value;
  } else if (from.isText()) {
    bytes = CodePage::active().fromUtf8(std::get<std::string>(value));
  } else if (from.isWhole() || from.isMoney()) {
    const std::uint64_t number = std::get<std::int64_t>(value);
    const int size = to.length < 8 && to.kind != TypeKind::image ? to.length : from.length;
    for (int i = size - 1; i >= 0; i--) bytes += char(std::uint8_t(i < 8 ? number >> (8 * i) : 0));
  } else {
    throw ServerError(257, {typeName(from), typeName(to)});
  }
  if (to.kind == TypeKind::image) return Bytes{std::move(bytes)};
  if (bytes.size() > std::size_t(to.length)) {
    if (!how.column.empty()) throw ServerError(8152, {how.column});
    bytes.resize(to.length);
  }
  if (to.kind == TypeKind::binary && !(to.nullable && !how.column.empty())) bytes.resize(to.length);
  return Bytes{std::move(bytes)};
}

}  // namespace

bool isAscii(std::string_view text) {
  constexpr std::uint64_t highBits = 0x8080808080808080;
  std::uint64_t found = 0, eight = 0;
  std::size_t i = 0;
  for (; i + 8 <= text.size(); i += 8) {
    std::memcpy(&eight, text.data() + i, 8);
    found |= eight;
  }
  for (; i < text.size(); i++) found |= std::uint64_t(std::uint8_t(text[i]));
  return (found & highBits) == 0;
}

std::size_t codePageLength(std::string_view utf8) { return isAscii(utf8) ? utf8.size() : CodePage::active().fromUtf8(utf8).size(); }

std::string cutToCodePage(std::string_view utf8, std::size_t length) {
  if (isAscii(utf8)) return std::string(utf8.substr(0, length));
  const CodePage& page = CodePage::active();
  const std::string bytes = page.fromUtf8(utf8);
  std::size_t end = 0;
  while (end < bytes.size()) {
    const std::size_t next = end + (page.isLeadByte(bytes[end]) && end + 1 < bytes.size() ? 2 : 1);
    if (next > length) break;
    end = next;
  }
  return page.toUtf8(std::string_view(bytes).substr(0, end));
}

std::string formatFloat(double number) {
  char buffer[32];
  return {buffer, std::to_chars(buffer, buffer + sizeof buffer, number).ptr};
}

bool convertsImplicitly(const Type& from, const Type& to) {
  if (from.isBytes() || to.isBytes()) return from.isBytes() == to.isBytes() || (from.isBytes() && to.isExact());
  return !(from.isDate() && to.isNumber());
}

Decimal toDecimal(const Datum& value, const Type& type) {
  if (const auto* wide = std::get_if<Bytes>(&value)) return {decodeWideDecimal(wide->value), type.scale};
  return {std::get<std::int64_t>(value), type.scale};
}

Datum storeDecimal(const Decimal& number, const Type& to, int tooLarge) {
  const auto scaled = rescaled(number, to.scale);
  const TypeInfo& limits = info(to.kind);
  if (to.isDecimal()) {
    if (!scaled || !fitsDigits(scaled->digits, to.precision)) throw ServerError(8115, {typeName(to)});
    if (to.isWide()) return Bytes{encodeWideDecimal(scaled->digits)};
  } else if (!scaled || scaled->digits < limits.smallest || scaled->digits > limits.largest) {
    throw ServerError(to.isWhole() ? tooLarge : 8115, {typeName(to)});
  }
  return std::int64_t(scaled->digits);
}

double toFloat(const Datum& value, const Type& type) { return type.isExact() ? toDouble(toDecimal(value, type)) : std::get<double>(value); }

std::int64_t ticksOf(const Datum& value, const Type& type) {
  return std::get<std::int64_t>(value) * (type.kind == TypeKind::smallDateTime ? ticksPerMinute : 1);
}

Datum storeTicks(std::int64_t ticks, const Type& type) {
  static const std::int64_t first = ticksOf(CivilTime{1753, 1, 1}), end = ticksOf(CivilTime{10000, 1, 1});
  constexpr std::int64_t mostMinutes = 65536 * 1440;
  if (type.kind == TypeKind::dateTime) {
    if (ticks < first || ticks >= end) throw ServerError(242, {typeName(type)});
    return ticks;
  }
  if (ticks < 0 || ticks + ticksPerMinute / 2 >= mostMinutes * ticksPerMinute) throw ServerError(242, {typeName(type)});
  return (ticks + ticksPerMinute / 2) / ticksPerMinute;
}

// A real is kept as the plainest number that it stands for: 0.1, not 0.10000000149011612.
static double shortestOf(float number) {
  char digits[32];
  double plain = number;
  std::from_chars(digits, std::to_chars(digits, digits + sizeof digits, number).ptr, plain);
  return plain;
}

Datum convert(const Datum& value, const Type& from, const Type& to, const ConversionOptions& how) {
  if (isNull(value)) return {};
  if (from.isBytes() && (to.isReal() || to.isDate())) throw ServerError(257, {typeName(from), typeName(to)});
  if (to.isExact()) return toNumber(value, from, to);
  if (to.isDate()) return storeTicks(toTicks(value, from, to, how), to);
  if (to.isText()) return fittingText(toText(value, from, how), from, to, how);
  if (to.isBytes()) return toBytes(value, from, to, how);
  double number = 0;
  if (from.isText()) {
    const auto read = readReal(std::get<std::string>(value));
    if (!read) throw ServerError(245, {std::get<std::string>(value), typeName(to)});
    number = *read;
  } else {
    number = from.isDate() ? double(ticksOf(value, from)) / double(ticksPerDay) : toFloat(value, from);
  }
  if (to.kind == TypeKind::real) {
    if (std::abs(number) > 3.4028235677973366e38) throw ServerError(8115, {typeName(to)});
    number = shortestOf(float(number));
  }
  return number;
}

}  // namespace platform::sqlserver
