#include "tests/tdslistener/values.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <variant>

#include "platform/text/codepage.h"
#include "tests/tdslistener/newertypes.h"

namespace tds {
namespace {

using namespace platform::sqlserver;

// The numbers of the types. Those of TypeToken that are not in this list are the same in the protocol.
enum WireType {
  intN = 0x26,
  bitN = 0x68,
  floatN = 0x6D,
  moneyN = 0x6E,
  dateTimeN = 0x6F,
  int8 = 0x7F,
  longVarBinary = 0xA5,
  longVarChar = 0xA7,
  longBinary = 0xAD,
  longChar = 0xAF,
  nVarChar = 0xE7,
  nChar = 0xEF,
  nText = 0x63,
};

constexpr int timestampUserType = 80;
constexpr std::uint16_t nullLength = 0xFFFF;
constexpr std::size_t collationSize = 5;

struct Collation {
  int codePage;
  std::uint16_t language;
  char sortOrder;
};

// The languages whose Windows collations have the code pages. There is none for 1361, whose texts therefore travel as Unicode.
constexpr Collation collations[] = {
    {874, 0x41E, 0},   {932, 0x411, 0},  {936, 0x804, 0},  {949, 0x412, 0},  {950, 0x404, 0},  {1250, 0x405, 0}, {1251, 0x419, 0},
    {1252, 0x409, 52}, {1253, 0x408, 0}, {1254, 0x41F, 0}, {1255, 0x40D, 0}, {1256, 0x401, 0}, {1257, 0x427, 0}, {1258, 0x42A, 0},
};

bool textsAreUnicode() {
  static const bool hasNoCollation = std::ranges::count(collations, platform::CodePage::active().number(), &Collation::codePage) == 0;
  return hasNoCollation;
}

bool isText(const Column& column) { return column.token == textToken || column.token == charToken || column.token == varCharToken; }
bool isBinary(const Column& column) { return column.token == imageToken || column.token == binaryToken || column.token == varBinaryToken; }

void writeString(ReplyWriter& reply, const Column& column, std::optional<std::string_view> bytes) {
  const bool isLarge = column.token == textToken || column.token == imageToken;
  if (!isLarge) {
    reply.number(bytes ? std::uint16_t(bytes->size()) : nullLength);
  } else if (bytes) {
    constexpr int pointerSize = 16;
    reply.byte(pointerSize);
    reply.bytes("text pointer ...tstamp..");
    reply.number(std::uint32_t(bytes->size()));
  } else {
    reply.byte(0);
  }
  if (bytes) reply.bytes(*bytes);
}

// ---- Decimals ----

using Digits = unsigned __int128;

int decimalSize(int precision) { return precision <= 9 ? 5 : precision <= 19 ? 9 : precision <= 28 ? 13 : 17; }

void writeDecimal(ReplyWriter& reply, const Column& column, const std::string& text) {
  Digits digits = 0;
  for (const char c : text) {
    if (c >= '0' && c <= '9') digits = digits * 10 + unsigned(c - '0');
  }
  const int size = decimalSize(column.precision);
  reply.byte(size);
  reply.byte(text.starts_with('-') ? 0 : 1);
  reply.bytes({reinterpret_cast<const char*>(&digits), std::size_t(size) - 1});
}

std::string readDecimal(std::string_view bytes, int scale) {
  Digits digits = 0;
  bytes.substr(1).copy(reinterpret_cast<char*>(&digits), sizeof digits);

  // From the last digit to the first.
  std::string text;
  for (int place = 0; digits > 0 || place <= scale; place++, digits /= 10) {
    if (place > 0 && place == scale) text += '.';
    text += char('0' + int(digits % 10));
  }
  if (bytes[0] == 0) text += '-';
  std::ranges::reverse(text);
  return text;
}

// ---- Dates ----

// Writes a date as a text that means the same under every SET DATEFORMAT.
std::string dateText(ServerDate date) {
  using namespace std::chrono;
  constexpr sys_days firstDay = 1900y / January / 1;
  constexpr unsigned ticksPerSecond = 300;
  const year_month_day day(firstDay + days(date.days));
  const unsigned second = date.ticks / ticksPerSecond;
  const unsigned millisecond = (date.ticks % ticksPerSecond * 1000 + ticksPerSecond / 2) / ticksPerSecond;
  char text[64];
  std::snprintf(text, sizeof text, "%04d%02u%02u %02u:%02u:%02u.%03u", int(day.year()), unsigned(day.month()), unsigned(day.day()),
                second / 3600, second / 60 % 60, second % 60, millisecond);
  return text;
}

// ---- Arguments of calls ----

void setNumber(CallArgument& argument, int type, std::string_view bytes) {
  FieldReader field(bytes);
  if (bytes.empty()) return;
  if (type == floatN) {
    argument.value = bytes.size() == 4 ? double(field.number<float>()) : field.number<double>();
  } else if (type == dateTimeN) {
    ServerDate date{};
    constexpr unsigned ticksPerMinute = 60 * 300;
    date.days = bytes.size() == 4 ? field.number<std::uint16_t>() : field.number<std::int32_t>();
    date.ticks = bytes.size() == 4 ? field.number<std::uint16_t>() * ticksPerMinute : field.number<std::uint32_t>();
    argument.value = dateText(date);
    argument.token = dateTimeToken;
  } else {
    std::int64_t number = 0;
    if (bytes.size() == 1) number = field.number<std::uint8_t>();
    if (bytes.size() == 2) number = field.number<std::int16_t>();
    if (bytes.size() == 4) number = field.number<std::int32_t>();
    if (bytes.size() == 8) number = field.number<std::int64_t>();
    argument.value = number;
  }
}

std::optional<std::string> readString(FieldReader& call) {
  const auto size = call.number<std::uint16_t>();
  if (size == nullLength) return std::nullopt;
  return std::string(call.bytes(size));
}

std::optional<std::string> readParts(FieldReader& call) {
  constexpr auto null = UINT64_MAX;
  if (call.number<std::uint64_t>() == null) return std::nullopt;
  std::string bytes;
  while (const auto size = call.number<std::uint32_t>()) bytes += call.bytes(size);
  return bytes;
}

[[noreturn]] void refuseType(int type) {
  std::fprintf(stderr, "kqlistener: an argument has the type 0x%x, which is not supported\n", unsigned(type));
  std::_Exit(EXIT_FAILURE);
}

}  // namespace

std::string activeCollation() {
  constexpr char ignoresCase = char(0xD0);
  const auto* const found = std::ranges::find(collations, platform::CodePage::active().number(), &Collation::codePage);
  const Collation& collation = found != std::end(collations) ? *found : *std::ranges::find(collations, 1252, &Collation::codePage);
  return {char(collation.language), char(collation.language >> 8), ignoresCase, 0, collation.sortOrder};
}

void writeColumnType(ReplyWriter& reply, const Column& column) {
  constexpr int nullableFlag = 1, updatableFlag = 8, identityFlag = 16;
  reply.shortNumber(column.userType == timestampUserType ? timestampUserType : 0);

  // An identity column is not announced as updatable, although INSERT can set it.
  const int origin = column.identity ? identityFlag : column.updatable ? updatableFlag : 0;
  reply.number(std::uint16_t((column.nullable ? nullableFlag : 0) | origin));

  if (isNewerType(column)) return writeNewerType(reply, column);

  const auto writeSized = [&](int type, int size) {
    reply.byte(type);
    reply.byte(size);
  };
  const int bytesPerUnit = isText(column) && textsAreUnicode() ? sizeof(char16_t) : 1;
  const auto writeStringType = [&](int type) {
    reply.byte(type);
    reply.number(std::uint16_t(std::max(column.length, 1) * bytesPerUnit));
    if (type != longBinary && type != longVarBinary) reply.bytes(activeCollation());
  };
  switch (column.token) {
    case bitToken:
      return writeSized(bitN, 1);
    case tinyIntToken:
      return writeSized(intN, 1);
    case smallIntToken:
      return writeSized(intN, 2);
    case intToken:
      return writeSized(intN, 4);
    case realToken:
      return writeSized(floatN, 4);
    case floatToken:
      return writeSized(floatN, 8);
    case smallMoneyToken:
      return writeSized(moneyN, 4);
    case moneyToken:
      return writeSized(moneyN, 8);
    case smallDateTimeToken:
      return writeSized(dateTimeN, 4);
    case dateTimeToken:
      return writeSized(dateTimeN, 8);
    case charToken:
      return writeStringType(textsAreUnicode() ? nChar : longChar);
    case binaryToken:
      return writeStringType(longBinary);
    case varBinaryToken:
      return writeStringType(longVarBinary);
    case decimalToken:
    case numericToken:
      writeSized(column.token, decimalSize(column.precision));
      reply.byte(column.precision);
      reply.byte(column.scale);
      return;
    case textToken:
    case imageToken:
      reply.byte(column.token == textToken && textsAreUnicode() ? int(nText) : column.token);
      reply.number(INT32_MAX);
      if (column.token == textToken) reply.bytes(activeCollation());
      return;
    default:
      return writeStringType(textsAreUnicode() ? nVarChar : longVarChar);
  }
}

void writeValue(ReplyWriter& reply, const Column& column, const Value& value) {
  const auto* const text = std::get_if<std::string>(&value);
  if (isNewerType(column)) return writeNewerValue(reply, column, text);
  if (isText(column) && text && textsAreUnicode()) {
    const std::u16string units = toUtf16(*text);
    return writeString(reply, column, std::string_view(reinterpret_cast<const char*>(units.data()), units.size() * sizeof(char16_t)));
  }
  if (isText(column) || isBinary(column)) return writeString(reply, column, text ? std::optional<std::string_view>(*text) : std::nullopt);
  if (text) return writeDecimal(reply, column, *text);

  const auto write = [&](auto number) {
    reply.byte(sizeof number);
    reply.number(number);
  };
  if (const auto* const date = std::get_if<ServerDate>(&value)) {
    const bool isSmall = column.token == smallDateTimeToken;
    return isSmall ? write(std::uint32_t(date->days) | date->ticks << 16)
                   : write(std::uint32_t(date->days) | std::uint64_t(date->ticks) << 32);
  }
  if (const auto* const real = std::get_if<double>(&value)) return column.token == realToken ? write(float(*real)) : write(*real);

  const auto* const number = std::get_if<std::int64_t>(&value);
  if (!number) return reply.byte(0);
  switch (column.token) {
    case bitToken:
    case tinyIntToken:
      return write(std::uint8_t(*number));
    case smallIntToken:
      return write(std::int16_t(*number));
    case moneyToken:
      return write(std::uint64_t(*number) << 32 | std::uint64_t(*number) >> 32);  // The higher half comes first.
    default:
      return write(std::int32_t(*number));
  }
}

NamedArgument readArgument(FieldReader& call) {
  constexpr int outputFlag = 1;
  NamedArgument result{.name = call.text(call.number<std::uint8_t>()), .argument = {}};
  CallArgument& argument = result.argument;
  argument.isOutput = (call.number<std::uint8_t>() & outputFlag) != 0;

  const int type = call.number<std::uint8_t>();
  result.isUnicode = type == nVarChar || type == nChar || type == nText;
  switch (type) {
    // Types whose values always have the same size.
    case tinyIntToken:
    case bitToken:
      setNumber(argument, intN, call.bytes(1));
      break;
    case smallIntToken:
      setNumber(argument, intN, call.bytes(2));
      break;
    case intToken:
      setNumber(argument, intN, call.bytes(4));
      break;
    case int8:
      setNumber(argument, intN, call.bytes(8));
      break;
    case floatToken:
      setNumber(argument, floatN, call.bytes(8));
      break;
    case dateTimeToken:
      setNumber(argument, dateTimeN, call.bytes(8));
      break;

    case intN:
    case bitN:
    case floatN:
    case dateTimeN:
      call.number<std::uint8_t>();  // the largest size
      setNumber(argument, type, call.bytes(call.number<std::uint8_t>()));
      break;
    case decimalToken:
    case numericToken: {
      call.bytes(2);  // the size and the precision
      argument.scale = call.number<std::uint8_t>();
      argument.token = decimalToken;
      const std::string_view bytes = call.bytes(call.number<std::uint8_t>());
      if (!bytes.empty()) argument.value = readDecimal(bytes, argument.scale);
      break;
    }
    case longVarBinary:
    case longBinary:
    case longVarChar:
    case longChar:
    case nVarChar:
    case nChar: {
      const bool isBinary = type == longVarBinary || type == longBinary;
      const bool isInParts = call.number<std::uint16_t>() == unlimitedSize;
      if (!isBinary) call.bytes(collationSize);
      if (isBinary) argument.token = imageToken;
      const std::optional<std::string> bytes = isInParts ? readParts(call) : readString(call);
      if (bytes) argument.value = type == nVarChar || type == nChar ? FieldReader(*bytes).text(bytes->size() / sizeof(char16_t)) : *bytes;
      break;
    }
    case imageToken:
    case textToken:
    case nText: {
      call.number<std::int32_t>();  // the largest size
      if (type != imageToken) call.bytes(collationSize);
      if (type == imageToken) argument.token = imageToken;
      const auto size = call.number<std::int32_t>();
      if (size < 0) break;
      argument.value = type == nText ? call.text(std::size_t(size) / 2) : std::string(call.bytes(std::size_t(size)));
      break;
    }
    default:
      refuseType(type);
  }
  return result;
}

}  // namespace tds
