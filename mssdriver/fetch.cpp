#include "mssdriver/fetch.h"

#include <chrono>

#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "mssdriver/execute.h"
#include "mssdriver/types.h"

namespace mss {
namespace {

using namespace platform::sqlserver;

// What a column of a result is to the host, by the server's type.
struct ResultType {
  int token, valueType, serverType;
  int bufferLength;        // more than the value's longest when it has one
  bool hasLength = false;  // every value has its own
  int precision = 0, scale = 0;
};
constexpr int atMost = 32767;  // announced for texts of any length
constexpr ResultType resultTypes[] = {
    {61, 9, 13, 20},                  // datetime
    {111, 9, 13, 20},                 // datetime that may be null
    {58, 9, 17, 20},                  // smalldatetime
    {62, 3, 6, 44},                   // float
    {109, 3, 6, 44},                  // float that may be null
    {59, 21, 15, 44},                 // real
    {45, 15, 8, 4, true},             // binary
    {37, 15, 9, 4, true},             // varbinary
    {60, 17, 12, 44, false, 19, 4},   // money
    {110, 17, 12, 44, false, 19, 4},  // money that may be null
    {122, 17, 16, 44, false, 10, 4},  // smallmoney
    {106, 4, 18, 88},                 // decimal
    {108, 4, 18, 88},                 // numeric
    {56, 5, 3, 4, false, 10},         // int
    {38, 5, 3, 4, false, 10},         // int that may be null
    {52, 6, 4, 2, false, 5},          // smallint
    {48, 11, 5, 1, false, 3},         // tinyint
    {50, 16, 11, 0, true},            // bit
    {35, 14, 7, 4, true},             // text
    {34, 15, 10, 4, true},            // image
};
constexpr ResultType timestampResult{45, 18, 14, 8}, varcharResult{39, 2, 2, 1, true}, charResult{47, 1, 1, 1, true};

const ResultType& resultType(const Column& column) {
  if (column.token == 45 && column.length == 8 && vm::equalsIgnoringAsciiCase(column.name, "timestamp")) return timestampResult;
  const auto* found =
      std::find_if(std::begin(resultTypes), std::end(resultTypes), [&](const ResultType& type) { return type.token == column.token; });
  if (found != std::end(resultTypes)) return *found;
  return column.userType == 2 ? varcharResult : charResult;
}

enum ValueType { decimalNumber = 4, date = 7, time = 8, money = 17, hexadecimal = 18, unsignedShort = 19, unsignedLong = 20 };

// How the server hands over what the host calls a value of this type.
constexpr std::pair<int, Bind> binds[] = {
    {1, Bind::text},
    {2, Bind::text},
    {3, Bind::float8},
    {decimalNumber, Bind::text},
    {5, Bind::integer},
    {6, Bind::smallInt},
    {date, Bind::dateTime},
    {time, Bind::dateTime},
    {9, Bind::dateTime},
    {11, Bind::tinyInt},
    {14, Bind::text},
    {15, Bind::varBinary},
    {16, Bind::tinyInt},
    {money, Bind::money},
    {hexadecimal, Bind::text},
    {unsignedShort, Bind::float8},
    {unsignedLong, Bind::float8},
    {21, Bind::float8},
    {22, Bind::integer},
};

void bind(DbConnection& connection) {
  int number = 0;
  for (const DbColumnInfo& column : connection.columns) {
    number++;
    constexpr int moneyType = 12, smallMoneyType = 16;  // as text they would lose places
    const bool isMoney = column.serverType == moneyType || column.serverType == smallMoneyType;
    const int wanted = isMoney && column.valueType == decimalNumber ? money : column.valueType;
    const auto* found = std::find_if(std::begin(binds), std::end(binds), [&](const auto& row) { return row.first == wanted; });
    if (found != std::end(binds)) connection.process->bind(number, found->second);
  }
}

VnDateTime dateTimeOf(const ServerDate& date) {
  const std::chrono::year_month_day day(std::chrono::sys_days(std::chrono::year(1900) / 1 / 1) + std::chrono::days(date.days));
  const unsigned milliseconds = unsigned(std::uint64_t(date.ticks) * 10 / 3);
  VnDateTime value{};
  value.microseconds = milliseconds % 1000 * 1000;
  value.year = std::int16_t(int(day.year()) - 1900);
  value.month = std::uint8_t(unsigned(day.month()) - 1);
  value.day = std::uint8_t(unsigned(day.day()));
  value.hour = std::uint8_t(milliseconds / 3600000);
  value.minute = std::uint8_t(milliseconds / 60000 % 60);
  value.second = std::uint8_t(milliseconds / 1000 % 60);
  return value;
}

VnDateTime partOf(VnDateTime value, int valueType) {
  if (valueType == date) value.hour = vm::noTime;
  if (valueType == time) value.year = vm::noDate;
  return value;
}

std::string& textOf(DbValue& value, std::string& spare) {
  if (auto* text = std::get_if<std::string>(&value)) return *text;
  return value.emplace<std::string>(std::move(spare));
}

DbValue valueOf(const Value& value, int valueType) {
  if (const auto* number = std::get_if<std::int64_t>(&value)) {
    return valueType == money || valueType == decimalNumber ? DbValue(vm::Decimal{*number, 4}) : DbValue(*number);
  }
  if (const auto* real = std::get_if<double>(&value)) {
    return valueType == unsignedShort || valueType == unsignedLong ? DbValue(std::int64_t(*real)) : DbValue(*real);
  }
  if (const auto* date = std::get_if<ServerDate>(&value)) return partOf(dateTimeOf(*date), valueType);
  return {};
}

// False: the value is beyond what the host's decimals hold.
bool store(DbColumnInfo& column, const Value& value, std::string& spare) {
  const auto* text = std::get_if<std::string>(&value);
  if (text && column.valueType == decimalNumber) {
    const auto decimal = vm::Decimal::parse(*text);
    if (decimal) column.value = *decimal;
    return decimal.has_value();
  }
  if (text) {
    std::string& kept = textOf(column.value, spare);
    kept = column.valueType == hexadecimal ? "0x" : "";
    kept += *text;
    return true;
  }
  if (auto* former = std::get_if<std::string>(&column.value)) spare = std::move(*former);
  column.value = valueOf(value, column.valueType);
  return true;
}

}  // namespace

void describeResult(DbConnection& connection) {
  connection.columns.clear();
  for (const Column& column : connection.process->columns()) {
    const ResultType& type = resultType(column);
    DbColumnInfo& info = connection.columns.emplace_back();
    info.name = column.name;
    info.serverType = type.serverType;
    info.valueType = type.valueType;
    info.bufferLength =
        type.hasLength ? int(std::min<std::int64_t>(std::int64_t(column.length) + type.bufferLength, atMost)) : type.bufferLength;
    info.precision = type.valueType == decimalNumber ? column.precision : type.precision;
    info.scale = type.valueType == decimalNumber ? column.scale : type.scale;
    info.updateCode = column.updatable ? 20 : 21;
    info.quoteName = !isPlainName(column.name);
    info.identity = column.identity;
  }
  connection.spareBuffers.assign(connection.columns.size(), {});
  bind(connection);
}

void describeColumns(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  describeResult(connection);
  block.description = &connection.columns;
  if (block.arg1 == 0) cancelPending(block);
}

void bindColumns(DbTransaction& block) { bind(*block.connection); }

bool readRow(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  const Row row = connection.process->nextRow();
  if (row == noMoreRows) block.returnCode = noRow;
  if (row == rowFailed) failPending(block);
  if (row != rowRead) return false;
  if (!connection.inbox.isEmpty()) {
    constexpr int conversion = 4;  // severity: the row is good
    const auto said = connection.inbox.take();
    reportServerMessage(block, said);
    if (said->severity != conversion) return false;
    block.returnCode = converted;
  }
  for (std::size_t i = 0; i < connection.columns.size(); i++) {
    if (!store(connection.columns[i], connection.process->value(int(i) + 1), connection.spareBuffers[i])) fail(block, driverMessage(118));
  }
  return block.returnCode == 0 || block.returnCode == converted;
}

void fetch(DbTransaction& block) { readRow(block); }

void fetchNext(DbTransaction& block) {
  if (readRow(block) || block.returnCode != noRow) return;
  const NextResult next = advanceToResultSet(block);
  if (next == NextResult::end) block.returnCode = noResult;
  if (next == NextResult::failed && block.returnCode == noRow) block.returnCode = failed;
}

}  // namespace mss
