#include "platform/sqlserver/network/column.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ratio>
#include <string>
#include <utility>
#include <variant>

#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// The library is asked for texts in UTF-8, and therefore announces four bytes for each character.
constexpr int bytesPerCharacter = 4;

// A longer column is a varchar(max) or varbinary(max).
constexpr int maxDeclaredLength = 8000;

constexpr int timestampUserType = 80;
constexpr int guidTextLength = 36;

// That of a text like "2024-05-06 10:20:30.1234567 +02:00".
constexpr int dateWithZoneLength = 34;

// Types of the protocol that sybdb.h does not name.
enum { uniqueIdentifierToken = 36, variantToken = 98, wideVarCharToken = 231, wideCharToken = 239, xmlToken = 241 };

struct TokenType {
  int token;
  TypeKind kind;
};

constexpr TokenType tokenTypes[] = {
    {SYBBIT, TypeKind::bit},
    {SYBBITN, TypeKind::bit},
    {SYBINT1, TypeKind::tinyInt},
    {SYBINT2, TypeKind::smallInt},
    {SYBINT4, TypeKind::integer},
    {SYBINT8, TypeKind::decimal},
    {SYBREAL, TypeKind::real},
    {SYBFLT8, TypeKind::floating},
    {SYBMONEY4, TypeKind::smallMoney},
    {SYBMONEY, TypeKind::money},
    {SYBNUMERIC, TypeKind::numeric},
    {SYBDECIMAL, TypeKind::decimal},
    {SYBDATETIME4, TypeKind::smallDateTime},
    {SYBDATETIME, TypeKind::dateTime},
    {SYBMSDATE, TypeKind::dateTime},
    {SYBMSTIME, TypeKind::dateTime},
    {SYBMSDATETIME2, TypeKind::dateTime},
    {SYBMSDATETIMEOFFSET, TypeKind::varChars},
    {SYBBINARY, TypeKind::binary},
    {SYBVARBINARY, TypeKind::varBinary},
    {SYBIMAGE, TypeKind::image},
    {SYBCHAR, TypeKind::chars},
    {wideCharToken, TypeKind::chars},
    {SYBTEXT, TypeKind::text},
    {SYBNTEXT, TypeKind::text},
    {xmlToken, TypeKind::text},
};

// Types without a row, such as uniqueidentifier and sql_variant, are read as texts.
TypeKind kindOfToken(int token) {
  const auto* const found = std::ranges::find(tokenTypes, token, &TokenType::token);
  return found == std::end(tokenTypes) ? TypeKind::varChars : found->kind;
}

bool isTextToken(int token) {
  constexpr int variableTokens[] = {SYBVARCHAR, SYBNVARCHAR, wideVarCharToken};
  return std::ranges::count(variableTokens, token) > 0 || (kindOfToken(token) != TypeKind::varChars && typeOf(kindOfToken(token)).isText());
}

Type typeFor(int token, int length, int precision, int scale) {
  constexpr int bigintPrecision = 19;
  Type type = typeOf(kindOfToken(token));
  if (token == SYBINT8) return decimalType(bigintPrecision, 0);
  if (type.isDecimal()) {
    const TypeKind kind = type.kind;
    type = decimalType(precision, scale);
    type.kind = kind;
  }
  if (!type.hasDeclaredLength()) return type;

  if (token == uniqueIdentifierToken) length = guidTextLength;
  if (token == SYBMSDATETIMEOFFSET) length = dateWithZoneLength;
  if (length > maxDeclaredLength) return typeOf(type.isText() ? TypeKind::text : TypeKind::image);
  type.length = length;
  return type;
}

template <typename Number>
Number load(const BYTE* bytes) {
  Number number;
  std::memcpy(&number, bytes, sizeof number);
  return number;
}

std::string convertToText(int token, const BYTE* bytes, int length) {
  constexpr int longestNumber = 256;
  std::string text(std::size_t(std::max(longestNumber, 2 * length + 1)), '\0');
  const int size = sybDb().dbconvert(nullptr, token, bytes, length, SYBCHAR, reinterpret_cast<BYTE*>(text.data()), int(text.size()));
  if (size < 0) throw incompatibleTypes(typeOf(kindOfToken(token)), typeOf(TypeKind::text));
  text.resize(std::size_t(size));
  return text;
}

std::int64_t ticksOf(const DBDATETIME& date) { return date.dtdays * ticksPerDay + date.dttime; }
std::int64_t ticksOf(const PreciseDate& date) { return date.days * ticksPerDay + date.milliseconds * ticksPerSecond / 1000; }

// The library has the values of the newer date types in this form. It would round them, up to the next year.
constexpr std::uint64_t unitsPerSecond = 10'000'000;
constexpr std::uint64_t unitsPerMillisecond = unitsPerSecond / 1000;

bool isNewerDateToken(int token) { return token == SYBMSDATE || token == SYBMSTIME || token == SYBMSDATETIME2; }

PreciseDate preciseDateOf(const BYTE* bytes) {
  const auto date = load<DBDATETIMEALL>(bytes);
  return {date.date, std::uint32_t(date.time / unitsPerMillisecond)};
}

// The server can read the text again. A value with its time zone would lose that as a date, and would then be another point in time.
std::string dateWithZone(const BYTE* bytes) {
  namespace chrono = std::chrono;
  using Units = chrono::duration<std::int64_t, std::ratio<1, unitsPerSecond>>;
  constexpr chrono::sys_days epoch = chrono::year(1900) / chrono::January / 1;

  const auto date = load<DBDATETIMEALL>(bytes);
  const auto moment = epoch + chrono::days(date.date) + Units(date.time) + chrono::minutes(date.offset);
  const auto midnight = chrono::floor<chrono::days>(moment);
  const chrono::year_month_day day(midnight);
  const chrono::hh_mm_ss time(moment - midnight);

  std::array<char, 64> text;
  std::snprintf(text.data(), text.size(), "%04d-%02u-%02u %02d:%02d:%02d.%07d", int(day.year()), unsigned(day.month()), unsigned(day.day()),
                int(time.hours().count()), int(time.minutes().count()), int(time.seconds().count()), int(time.subseconds().count()));
  std::string result = text.data();
  result.resize(result.find_last_not_of('0') + 1);
  if (result.ends_with('.')) result.pop_back();

  const int offset = std::abs(date.offset);
  std::snprintf(text.data(), text.size(), " %c%02d:%02d", date.offset < 0 ? '-' : '+', offset / 60, offset % 60);
  return result + text.data();
}

// What the code page lacks becomes a question mark, or two if the server counts it as two characters. A comparison with LIKE can then take
// each of them for any character.
std::string toCodePage(std::string_view utf8) {
  constexpr unsigned char firstOfFourBytes = 0xF0;
  std::string text(utf8);
  for (std::size_t offset = 0; offset < text.size(); offset++) {
    if (static_cast<unsigned char>(text[offset]) >= firstOfFourBytes) text.insert(offset++, 1, '?');
  }
  return CodePage::active().fromUtf8(text);
}

std::string& stringIn(Value& value) {
  auto* const text = std::get_if<std::string>(&value);
  return text ? *text : value.emplace<std::string>();
}

}  // namespace

NetworkColumn::NetworkColumn(int token, const Type& type, std::string_view utf8Name)
    : token_(token),
      isTextToken_(isTextToken(token)),
      type_(type),
      description_{.name = CodePage::active().fromUtf8(utf8Name),
                   .token = typeInfo(type.kind).resultToken,
                   .userType = typeInfo(type.kind).userType,
                   .length = type.length,
                   .precision = type.precision,
                   .scale = type.scale,
                   .nullable = true,
                   .identity = false,
                   .updatable = false} {}

NetworkColumn NetworkColumn::ofResult(DBPROCESS* process, int number) {
  DBCOL details{};
  details.SizeOfStruct = sizeof details;
  sybDb().dbcolinfo(process, CI_REGULAR, number, /*computeid=*/0, &details);

  const int token = sybDb().dbcoltype(process, number);
  const int length = sybDb().dbcollen(process, number);
  Type type = typeFor(token, length, details.Precision, details.Scale);
  if (isTextToken(token)) type = typeFor(token, length / bytesPerCharacter, 0, 0);

  // The library reports varchar as char, and varbinary as binary.
  if (details.VarLength && type.kind == TypeKind::chars) type.kind = TypeKind::varChars;
  if (details.VarLength && type.kind == TypeKind::binary) type.kind = TypeKind::varBinary;
  if (details.UserType == timestampUserType) type = typeOf(TypeKind::timestamp);

  NetworkColumn column(token, type, details.Name);
  if (token == SYBMSTIME) column.description_.token = timeOfDayToken;
  column.description_.nullable = details.Null != 0;
  column.description_.identity = details.Identity != 0;
  column.description_.updatable = details.Updatable != 0 && canBeNamed(details.Name);
  return column;
}

bool NetworkColumn::isVariant() const { return token_ == variantToken; }

bool NetworkColumn::bind(Bind type) {
  const std::optional<Type> target = typeOfBind(type);
  if (!target) return false;

  // Texts and binary values need no conversion to their own kind.
  const bool isOwnKind = target->kind == type_.kind || (target->isText() && type_.isText()) || (target->isBinary() && type_.isBinary());
  boundType_ = isOwnKind ? std::nullopt : target;
  return true;
}

Datum NetworkColumn::toDatum(const BYTE* bytes, int length) const {
  switch (token_) {
    case SYBBIT:
    case SYBBITN:
    case SYBINT1:
      return std::int64_t(*bytes);
    case SYBINT2:
      return std::int64_t(load<std::int16_t>(bytes));
    case SYBINT4:
      return std::int64_t(load<std::int32_t>(bytes));
    case SYBINT8:
      return storeDecimal({load<std::int64_t>(bytes), 0}, type_);
    case SYBREAL:
      // The shortest number that it stands for: 19.99, not 19.989999771118164.
      return convert(double(load<float>(bytes)), typeOf(TypeKind::floating), type_);
    case SYBFLT8:
      return load<double>(bytes);
    case SYBMONEY4:
      return std::int64_t(load<std::int32_t>(bytes));
    case SYBMONEY:
      return std::int64_t(std::uint64_t(load<std::int32_t>(bytes)) << 32 | load<std::uint32_t>(bytes + 4));
    case SYBDATETIME:
      return ticksOf(load<DBDATETIME>(bytes));
    case SYBDATETIME4:
      return load<std::uint16_t>(bytes) * minutesPerDay + load<std::uint16_t>(bytes + 2);
    case SYBNUMERIC:
    case SYBDECIMAL:
      return storeDecimal(parseDecimal(convertToText(token_, bytes, length)).value(), type_);
    default:
      break;
  }
  if (isVariant()) throw notSupported("reading a sql_variant here; select convert(nvarchar(4000), " + description_.name + ")");
  if (isNewerDateToken(token_)) return ticksOf(preciseDateOf(bytes));
  if (token_ == SYBMSDATETIMEOFFSET) return dateWithZone(bytes);
  if (type_.isBinary()) return Bytes{std::string(reinterpret_cast<const char*>(bytes), std::size_t(length))};

  return isTextToken_ ? std::string(reinterpret_cast<const char*>(bytes), std::size_t(length)) : convertToText(token_, bytes, length);
}

void NetworkColumn::readText(std::string_view utf8, std::size_t textLimit, Value& value) const {
  std::string& text = stringIn(value);
  if (isAscii(utf8)) {
    text.assign(utf8);
  } else {
    text = toCodePage(utf8);
  }
  if (type_.isLargeObject() && text.size() > textLimit) text.resize(textLimit);
}

bool NetworkColumn::read(const BYTE* bytes, int length, std::size_t textLimit, Value& value) const {
  if (!bytes) {
    value = std::monostate{};
    return true;
  }
  if (isTextToken_ && !boundType_) {
    readText({reinterpret_cast<const char*>(bytes), std::size_t(length)}, textLimit, value);
    return true;
  }

  const Type& to = boundType_.value_or(type_);
  if (isNewerDateToken(token_) && to.isDate()) {
    value = preciseDateOf(bytes);
    return true;
  }

  ConvertedDatum converted{toDatum(bytes, length)};
  if (boundType_ && type_.isBinary() && to.isText()) {
    converted.value = toHexadecimal(std::get<Bytes>(converted.value).value);
  } else if (boundType_) {
    converted = convertForClient(converted.value, type_, to);
  }

  if (to.isText()) {
    readText(std::get<std::string>(converted.value), textLimit, value);
  } else if (to.isBinary()) {
    std::string& binary = std::get<Bytes>(converted.value).value;
    if (type_.isLargeObject() && binary.size() > textLimit) binary.resize(textLimit);
    value = std::move(binary);
  } else if (to.isDecimal()) {
    value = formatDecimal(toDecimal(converted.value, to));
  } else if (to.isFloat()) {
    value = std::get<double>(converted.value);
  } else if (to.isDate()) {
    value = toServerDate(std::get<std::int64_t>(converted.value), to);
  } else {
    value = std::get<std::int64_t>(converted.value);
  }
  return !converted.isClamped;
}

}  // namespace platform::sqlserver
