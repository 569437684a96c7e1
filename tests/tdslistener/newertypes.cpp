#include "tests/tdslistener/newertypes.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "tests/tdslistener/values.h"

namespace tds {
namespace {

using platform::sqlserver::Column;

// Tokens from this one on are indexes of the table below.
constexpr int firstToken = 0x1000;

constexpr int uniqueIdentifierSize = 16;
constexpr int nvarcharSize = 8000;
constexpr int timeDigits = 7;

std::string unicodeBytes(const std::string& text) {
  const std::u16string units = toUtf16(text);
  return {reinterpret_cast<const char*>(units.data()), units.size() * sizeof(char16_t)};
}

// ---- Dates and times ----

struct Moment {
  int year = 1, month = 1, day = 1, hour = 0, minute = 0, second = 0;
  char fraction[timeDigits + 1] = "";
  int offsetMinutes = 0;
};

Moment parseMoment(const std::string& text) {
  Moment moment;
  const char* rest = text.c_str();
  int length = 0;
  if (std::sscanf(rest, "%d-%d-%d%n", &moment.year, &moment.month, &moment.day, &length) == 3) rest += length;
  int hours = 0, minutes = 0;
  const int fields =
      std::sscanf(rest, " %d:%d:%d.%7[0-9] %d:%d", &moment.hour, &moment.minute, &moment.second, moment.fraction, &hours, &minutes);
  if (fields == 6) moment.offsetMinutes = 60 * hours + (hours < 0 ? -minutes : minutes);
  return moment;
}

// Numbers of these types have three and five bytes.
void writeBytesOf(ReplyWriter& reply, std::int64_t number, std::size_t size) {
  reply.bytes({reinterpret_cast<const char*>(&number), size});
}

void writeDate(ReplyWriter& reply, const Moment& moment) {
  using namespace std::chrono;
  const sys_days day = year(moment.year) / month(unsigned(moment.month)) / std::chrono::day(unsigned(moment.day));
  writeBytesOf(reply, (day - sys_days(1y / January / 1)).count(), 3);
}

void writeTime(ReplyWriter& reply, const Moment& moment) {
  std::string fraction = moment.fraction;
  fraction.resize(timeDigits, '0');
  constexpr std::int64_t unitsPerSecond = 10'000'000;
  const std::int64_t seconds = (moment.hour * 60 + moment.minute) * 60 + moment.second;
  writeBytesOf(reply, seconds * unitsPerSecond + std::atoll(fraction.c_str()), 5);
}

// ---- Values without a limit ----

void writeInParts(ReplyWriter& reply, const std::string& bytes) {
  reply.number(std::uint64_t(bytes.size()));
  if (!bytes.empty()) {
    reply.number(std::uint32_t(bytes.size()));
    reply.bytes(bytes);
  }
  reply.number(std::uint32_t(0));
}

void writeUnlimitedType(ReplyWriter& reply, int number, bool isText) {
  reply.byte(number);
  reply.number(unlimitedSize);
  if (isText) reply.bytes(activeCollation());
}

// ---- The types ----

struct NewerType {
  std::string_view name;
  void (*writeType)(ReplyWriter& reply);
  void (*writeValue)(ReplyWriter& reply, const std::string& text);

  // How a null is encoded.
  std::string_view null = {"\0", 1};
};

void writeUnicodeType(ReplyWriter& reply) {
  reply.byte(0xE7);
  reply.number(std::uint16_t(nvarcharSize));
  reply.bytes(activeCollation());
}

constexpr std::string_view nullString{"\xFF\xFF", 2};
constexpr std::string_view nullInParts = "\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF";

constexpr NewerType types[] = {
    {"bigint", [](ReplyWriter& reply) { reply.bytes("\x26\x08"); },
     [](ReplyWriter& reply, const std::string& text) {
       reply.byte(sizeof(std::int64_t));
       reply.number(std::int64_t(std::atoll(text.c_str())));
     }},
    {"uniqueidentifier", [](ReplyWriter& reply) { reply.bytes("\x24\x10"); },
     [](ReplyWriter& reply, const std::string& text) {
       // The first three groups are numbers, whose lowest byte comes first.
       constexpr std::array<std::size_t, uniqueIdentifierSize> order{3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
       std::string digits = text;
       std::erase(digits, '-');
       reply.byte(uniqueIdentifierSize);
       for (const std::size_t index : order) {
         std::uint8_t byte = 0;
         std::from_chars(digits.data() + 2 * index, digits.data() + 2 * index + 2, byte, /*base=*/16);
         reply.number(byte);
       }
     }},
    {"date", [](ReplyWriter& reply) { reply.byte(0x28); },
     [](ReplyWriter& reply, const std::string& text) {
       reply.byte(3);
       writeDate(reply, parseMoment(text));
     }},
    {"time", [](ReplyWriter& reply) { reply.bytes("\x29\x07"); },
     [](ReplyWriter& reply, const std::string& text) {
       reply.byte(5);
       writeTime(reply, parseMoment(text));
     }},
    {"datetime2", [](ReplyWriter& reply) { reply.bytes("\x2A\x07"); },
     [](ReplyWriter& reply, const std::string& text) {
       const Moment moment = parseMoment(text);
       reply.byte(8);
       writeTime(reply, moment);
       writeDate(reply, moment);
     }},
    {"datetimeoffset", [](ReplyWriter& reply) { reply.bytes("\x2B\x07"); },
     [](ReplyWriter& reply, const std::string& text) {
       // The date and the time are those of Greenwich, which the value's own text must therefore contain.
       const Moment moment = parseMoment(text);
       reply.byte(10);
       writeTime(reply, moment);
       writeDate(reply, moment);
       reply.number(std::int16_t(moment.offsetMinutes));
     }},
    // The value is the number of a character that takes two units.
    {"character", writeUnicodeType,
     [](ReplyWriter& reply, const std::string& text) {
       constexpr int firstOfTwoUnits = 0x10000;
       const int offset = std::atoi(text.c_str()) - firstOfTwoUnits;
       reply.number(std::uint16_t(2 * sizeof(char16_t)));
       reply.number(std::uint16_t(0xD800 + (offset >> 10)));
       reply.number(std::uint16_t(0xDC00 + (offset & 0x3FF)));
     },
     nullString},
    {"nvarchar", writeUnicodeType,
     [](ReplyWriter& reply, const std::string& text) {
       const std::string bytes = unicodeBytes(text);
       reply.number(std::uint16_t(bytes.size()));
       reply.bytes(bytes);
     },
     nullString},
    {"varchar(max)", [](ReplyWriter& reply) { writeUnlimitedType(reply, 0xA7, /*isText=*/true); }, writeInParts, nullInParts},
    {"nvarchar(max)", [](ReplyWriter& reply) { writeUnlimitedType(reply, 0xE7, /*isText=*/true); },
     [](ReplyWriter& reply, const std::string& text) { writeInParts(reply, unicodeBytes(text)); }, nullInParts},
    {"varbinary(max)", [](ReplyWriter& reply) { writeUnlimitedType(reply, 0xA5, /*isText=*/false); }, writeInParts, nullInParts},
    // The values are texts and integers.
    {"sql_variant",
     [](ReplyWriter& reply) {
       reply.bytes({"\x62\x49\x1F\0\0", 5});
     },
     [](ReplyWriter& reply, const std::string& text) {
       std::int32_t integer = 0;
       const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), integer);
       const bool isInteger = error == std::errc() && end == text.data() + text.size();
       const std::string bytes = isInteger ? std::string(reinterpret_cast<const char*>(&integer), sizeof integer) : unicodeBytes(text);

       // The type of the value comes first, then the size of its properties, and these: here the collation and the greatest size.
       std::string type = isInteger ? std::string("\x38\0", 2) : "\xE7\x07" + activeCollation() + std::string("\0\x01", 2);
       reply.number(std::uint32_t(type.size() + bytes.size()));
       reply.bytes(type + bytes);
     },
     std::string_view("\0\0\0\0", 4)},
    {"xml",
     [](ReplyWriter& reply) {
       reply.bytes({"\xF1\0", 2});
     },
     [](ReplyWriter& reply, const std::string& text) { writeInParts(reply, unicodeBytes(text)); }, nullInParts},
};

const NewerType& typeOf(const Column& column) { return types[column.token - firstToken]; }

}  // namespace

std::vector<Column> withNewerTypes(std::vector<Column> columns) {
  for (Column& column : columns) {
    const std::size_t colon = column.name.find(':');
    if (colon == std::string::npos) continue;
    const auto* const type = std::ranges::find(types, std::string_view(column.name).substr(colon + 1), &NewerType::name);
    if (type == std::end(types)) continue;
    column.name.resize(colon);
    column.token = firstToken + int(type - types);
  }
  return columns;
}

bool isNewerType(const Column& column) { return column.token >= firstToken; }
void writeNewerType(ReplyWriter& reply, const Column& column) { typeOf(column).writeType(reply); }

void writeNewerValue(ReplyWriter& reply, const Column& column, const std::string* text) {
  const NewerType& type = typeOf(column);
  text ? type.writeValue(reply, *text) : reply.bytes(type.null);
}

}  // namespace tds
