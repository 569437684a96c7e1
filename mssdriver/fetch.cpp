#include "mssdriver/fetch.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>

#include "hostapi/database/dbrequests.h"
#include "hostapi/text.h"
#include "mssdriver/execute.h"
#include "mssdriver/types.h"

namespace mss {
namespace {

using enum platform::sqlserver::TypeToken;
using platform::sqlserver::Bind;
using platform::sqlserver::Column;
using platform::sqlserver::PreciseDate;
using platform::sqlserver::ServerDate;
using ServerValue = platform::sqlserver::Value;

// The server counts money in ten-thousandths.
constexpr int moneyScale = 4;

// ---- Describing columns ----

// The buffer lengths that the protocol announces. For values of variable length they are added to the column's length.
constexpr int dateTimeBuffer = 20;
constexpr int numberBuffer = 44;
constexpr int decimalBuffer = 88;
constexpr int lengthPrefix = 4;
constexpr int zeroTerminator = 1;
constexpr int maxBufferLength = 32767;

constexpr int timestampLength = 8;

enum class Length { fixed, variable };

// How a column with a certain type token is described to the host.
struct ResultType {
  int token;
  DbValueType valueType;
  DbServerType serverType;
  int bufferLength;
  Length length = Length::fixed;
  int precision = 0;
  int scale = 0;
};

constexpr ResultType resultTypes[] = {
    {dateTimeToken, DbValueType::dateTime, DbServerType::dateTime, dateTimeBuffer},
    {nullableDateTimeToken, DbValueType::dateTime, DbServerType::dateTime, dateTimeBuffer},
    {smallDateTimeToken, DbValueType::dateTime, DbServerType::smallDateTime, dateTimeBuffer},
    {timeOfDayToken, DbValueType::time, DbServerType::dateTime, dateTimeBuffer},
    {floatToken, DbValueType::float64, DbServerType::floatingPoint, numberBuffer},
    {nullableFloatToken, DbValueType::float64, DbServerType::floatingPoint, numberBuffer},
    {realToken, DbValueType::float32, DbServerType::real, numberBuffer},
    {binaryToken, DbValueType::binary, DbServerType::binary, lengthPrefix, Length::variable},
    {varBinaryToken, DbValueType::binary, DbServerType::varbinary, lengthPrefix, Length::variable},
    {moneyToken, DbValueType::money, DbServerType::money, numberBuffer, Length::fixed, 19, moneyScale},
    {nullableMoneyToken, DbValueType::money, DbServerType::money, numberBuffer, Length::fixed, 19, moneyScale},
    {smallMoneyToken, DbValueType::money, DbServerType::smallMoney, numberBuffer, Length::fixed, 10, moneyScale},
    {decimalToken, DbValueType::decimal, DbServerType::decimal, decimalBuffer},
    {numericToken, DbValueType::decimal, DbServerType::decimal, decimalBuffer},
    {intToken, DbValueType::int32, DbServerType::integer, sizeof(std::int32_t), Length::fixed, 10},
    {nullableIntToken, DbValueType::int32, DbServerType::integer, sizeof(std::int32_t), Length::fixed, 10},
    {smallIntToken, DbValueType::int16, DbServerType::smallInt, sizeof(std::int16_t), Length::fixed, 5},
    {tinyIntToken, DbValueType::uint8, DbServerType::tinyInt, sizeof(std::uint8_t), Length::fixed, 3},
    {bitToken, DbValueType::bit, DbServerType::bit, 0, Length::variable},
    {textToken, DbValueType::longText, DbServerType::text, lengthPrefix, Length::variable},
    {imageToken, DbValueType::binary, DbServerType::image, lengthPrefix, Length::variable},
};

// These three cannot be recognized by their token alone.
constexpr ResultType timestampResult{binaryToken, DbValueType::timestamp, DbServerType::timestamp, timestampLength};
constexpr ResultType varcharResult{varCharToken, DbValueType::varchar, DbServerType::varchar, zeroTerminator, Length::variable};
constexpr ResultType charResult{charToken, DbValueType::character, DbServerType::character, zeroTerminator, Length::variable};

const ResultType& resultTypeOf(const Column& column) {
  // An expression or a copy of such a column has only its name left.
  constexpr int timestampUserType = 80;
  const bool hasTimestampName = column.length == timestampLength && vm::equalsIgnoringAsciiCase(column.name, "timestamp");
  if (column.token == binaryToken && (column.userType == timestampUserType || hasTimestampName)) return timestampResult;

  const auto found = std::ranges::find(resultTypes, column.token, &ResultType::token);
  if (found != std::end(resultTypes)) return *found;

  // A char column that allows nulls has the token of varchar, so only the user type distinguishes the two.
  constexpr int varcharUserType = 2;
  return column.userType == varcharUserType ? varcharResult : charResult;
}

// ---- Binding columns ----

// The form in which the client library has to deliver a value so that it can become a certain value type.
struct Binding {
  DbValueType valueType;
  Bind bind;
};

constexpr Binding bindings[] = {
    {DbValueType::character, Bind::text},
    {DbValueType::varchar, Bind::text},
    {DbValueType::longText, Bind::text},
    {DbValueType::timestamp, Bind::text},
    {DbValueType::binary, Bind::varBinary},
    {DbValueType::decimal, Bind::text},
    {DbValueType::money, Bind::money},
    {DbValueType::float64, Bind::float8},
    {DbValueType::float32, Bind::float8},
    {DbValueType::int32, Bind::integer},
    {DbValueType::longInteger, Bind::integer},
    {DbValueType::int16, Bind::smallInt},
    {DbValueType::uint8, Bind::tinyInt},
    {DbValueType::bit, Bind::tinyInt},
    {DbValueType::date, Bind::dateTime},
    {DbValueType::time, Bind::dateTime},
    {DbValueType::dateTime, Bind::dateTime},
    // The client library has no unsigned integers, and a double holds all of their values exactly.
    {DbValueType::uint16, Bind::float8},
    {DbValueType::uint32, Bind::float8},
};

void bindToValueTypes(DbConnection& connection) {
  int number = 0;
  for (const DbColumnInfo& column : connection.columns) {
    number++;
    if (const auto bind = bindingFor(column.valueType, column.serverType)) connection.process->bind(number, *bind);
  }
}

// ---- Converting values ----

VnDateTime toDateTime(const PreciseDate& date, DbValueType valueType) {
  namespace chrono = std::chrono;
  constexpr chrono::sys_days serverEpoch = chrono::year(1900) / chrono::January / 1;

  const chrono::year_month_day day(serverEpoch + chrono::days(date.days));
  const chrono::hh_mm_ss time{chrono::milliseconds(date.milliseconds)};

  VnDateTime value{};
  value.year = std::int16_t(valueType == DbValueType::time ? VN_NO_YEAR : int(day.year()) - VN_BASE_YEAR);
  value.month = std::uint8_t(unsigned(day.month()) - 1);
  value.day = std::uint8_t(unsigned(day.day()));
  value.hour = std::uint8_t(valueType == DbValueType::date ? int(VN_NO_HOUR) : int(time.hours().count()));
  value.minute = std::uint8_t(time.minutes().count());
  value.second = std::uint8_t(time.seconds().count());
  value.microseconds = std::uint32_t(chrono::microseconds(time.subseconds()).count());
  return value;
}

PreciseDate toPreciseDate(const ServerDate& date) {
  using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 300>>;
  return {date.days, std::uint32_t(std::chrono::duration_cast<std::chrono::milliseconds>(Ticks(date.ticks)).count())};
}

// Converts every kind of value except a string.
DbValue toDbValue(const ServerValue& value, DbValueType valueType) {
  if (const auto* integer = std::get_if<std::int64_t>(&value)) {
    const bool isBoundAsMoney = valueType == DbValueType::money || valueType == DbValueType::decimal;
    return isBoundAsMoney ? DbValue(vm::Decimal{*integer, moneyScale}) : DbValue(*integer);
  }
  if (const auto* real = std::get_if<double>(&value)) {
    const bool isUnsigned = valueType == DbValueType::uint16 || valueType == DbValueType::uint32;
    return isUnsigned ? DbValue(std::int64_t(*real)) : DbValue(*real);
  }
  if (const auto* date = std::get_if<ServerDate>(&value)) return toDateTime(toPreciseDate(*date), valueType);
  if (const auto* date = std::get_if<PreciseDate>(&value)) return toDateTime(*date, valueType);
  return {};
}

// Leaves out the decimal places that do not fit. Returns nullopt if the integer part alone is too long.
std::optional<vm::Decimal> parseRounded(std::string_view text) {
  // One digit less than the most, so that rounding up cannot make the number too long.
  constexpr std::size_t maxDigits = vm::Decimal::maxDigits - 1;
  const std::size_t point = std::min(text.find('.'), text.size());
  const std::size_t integerDigits = point - std::min(text.find_first_not_of("-0"), point);
  if (integerDigits > maxDigits) return std::nullopt;

  const std::size_t end = std::min(point + 1 + maxDigits - integerDigits, text.size());
  std::optional<vm::Decimal> decimal = vm::Decimal::parse(text.substr(0, end));
  if (decimal && end < text.size() && text[end] >= '5') decimal->units += text.starts_with('-') ? -1 : 1;
  return decimal;
}

// Returns nullopt if the number has more significant digits than a vm::Decimal holds.
std::optional<vm::Decimal> parseServerDecimal(std::string_view text, ExcessPlaces excessPlaces) {
  const auto exact = vm::Decimal::parse(text);
  const bool hasPlaces = text.find('.') != std::string_view::npos;
  return exact || !hasPlaces || excessPlaces == ExcessPlaces::refused ? exact : parseRounded(text);
}

}  // namespace

DbColumnInfo describeColumn(const Column& column) {
  const ResultType& type = resultTypeOf(column);
  const bool isDecimal = type.valueType == DbValueType::decimal;
  const int valueLength = type.length == Length::variable ? std::min(column.length, maxBufferLength) : 0;

  return {.name = column.name,
          .serverType = type.serverType,
          .valueType = type.valueType,
          .bufferLength = std::min(valueLength + type.bufferLength, maxBufferLength),
          .scale = isDecimal ? column.scale : type.scale,
          .precision = isDecimal ? column.precision : type.precision,
          .updateCode = column.updatable ? DbUpdateCode::updatable : DbUpdateCode::readOnly,
          .quoteName = !isPlainName(column.name),
          .identity = column.identity};
}

std::optional<Bind> bindingFor(DbValueType valueType, DbServerType serverType) {
  // Decimals are normally fetched as text, but the text of a money value has only two of its four decimal places.
  const bool isMoney = serverType == DbServerType::money || serverType == DbServerType::smallMoney;
  if (isMoney && valueType == DbValueType::decimal) return Bind::money;

  const auto binding = std::ranges::find(bindings, valueType, &Binding::valueType);
  return binding != std::end(bindings) ? std::optional(binding->bind) : std::nullopt;
}

bool storeValue(DbValue& target, DbValueType valueType, const ServerValue& value, std::string& spareBuffer, ExcessPlaces excessPlaces) {
  const auto* text = std::get_if<std::string>(&value);
  auto* buffer = std::get_if<std::string>(&target);

  if (!text) {
    if (buffer) spareBuffer = std::move(*buffer);
    target = toDbValue(value, valueType);
    return true;
  }

  if (valueType == DbValueType::decimal) {
    const auto decimal = parseServerDecimal(*text, excessPlaces);
    if (decimal) target = *decimal;
    return decimal.has_value();
  }

  if (!buffer) buffer = &target.emplace<std::string>(std::move(spareBuffer));
  *buffer = valueType == DbValueType::timestamp ? "0x" : "";
  *buffer += *text;
  return true;
}

bool reportRowMessage(DbTransaction& block) {
  constexpr int conversionSeverity = 4;

  const auto message = block.connection->inbox.take();
  reportServerMessage(block, message);
  if (message->severity != conversionSeverity) return false;

  block.returnCode = dbValueConverted;
  return true;
}

void describeResult(DbConnection& connection) {
  connection.columns.clear();
  for (const Column& column : connection.process->columns()) connection.columns.push_back(describeColumn(column));

  connection.spareBuffers.assign(connection.columns.size(), {});
  bindToValueTypes(connection);
}

bool readRow(DbTransaction& block) {
  DbConnection& connection = *block.connection;

  const auto status = connection.process->nextRow();
  if (status == platform::sqlserver::noMoreRows) block.returnCode = dbNoMoreRows;
  if (status == platform::sqlserver::rowFailed) failPending(block);
  if (status != platform::sqlserver::rowRead) return false;
  if (!connection.inbox.isEmpty() && !reportRowMessage(block)) return false;

  for (std::size_t i = 0; i < connection.columns.size(); i++) {
    const bool fits = storeValue(connection.columns[i].value, connection.columns[i].valueType, connection.process->value(int(i) + 1),
                                 connection.spareBuffers[i], excessPlacesOf(connection.process->columns()[i]));
    if (!fits) fail(block, driverMessage(DriverMessage::decimalTooLong));
  }
  return block.returnCode == dbSuccess || block.returnCode == dbValueConverted;
}

void describeColumns(DbTransaction& block) {
  describeResult(*block.connection);
  block.description = &block.connection->columns;

  const bool describeOnly = !argumentOf(block, dbrequest::describeColumns);
  if (describeOnly) cancelPending(block);
}

void bindColumns(DbTransaction& block) { bindToValueTypes(*block.connection); }

void fetch(DbTransaction& block) { readRow(block); }

void fetchOrAdvance(DbTransaction& block) {
  if (readRow(block) || block.returnCode != dbNoMoreRows) return;

  block.returnCode = dbSuccess;
  const NextResult next = waitForServer(block, [&] { return advanceToResultSet(block); });
  if (next == NextResult::endOfBatch) block.returnCode = dbNoMoreResults;
  if (next == NextResult::resultSet) block.returnCode = dbNoMoreRows;
}

}  // namespace mss
