#include "mssdriver/procedures/remotecall.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/database/dbrequests.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/isodate.h"
#include "hostapi/text.h"
#include "mssdriver/connection.h"
#include "mssdriver/execute.h"
#include "mssdriver/fetch.h"

namespace mss {
namespace {

using platform::sqlserver::CallArgument;
using platform::sqlserver::TypeToken;

// ---- Inputs ----

bool isDecimalText(const DbProcArg& argument) { return argument.decimalText && argument.valueType == DbValueType::varchar; }

// The server reads a date without separators in the same way whatever its date order is.
CallArgument dateTimeArgument(const VnDateTime& value, DbValueType valueType) {
  char date[32] = "";
  char time[32] = "";
  if (vm::hasDate(value) && valueType != DbValueType::time)
    std::snprintf(date, sizeof date, "%04d%02d%02d ", value.year + VN_BASE_YEAR, value.month + 1, value.day);
  if (vm::hasTime(value) && valueType != DbValueType::date)
    std::snprintf(time, sizeof time, "%d:%d:%d.%03d", value.hour, value.minute, value.second, vm::sqlMilliseconds(value));
  return {std::string(date) + time, TypeToken::dateTimeToken};
}

// Returns the bytes of a literal such as "0x0aff", or nullopt if it is malformed.
std::optional<std::string> bytesOfHexLiteral(std::string_view literal) {
  constexpr std::string_view digits = "0123456789abcdef";
  if (!literal.starts_with("0x") || literal.size() % 2 != 0) return std::nullopt;

  std::string bytes;
  for (std::size_t i = 2; i < literal.size(); i += 2) {
    const std::size_t high = digits.find(vm::asciiLower(literal[i]));
    const std::size_t low = digits.find(vm::asciiLower(literal[i + 1]));
    if (high == digits.npos || low == digits.npos) return std::nullopt;
    bytes += char(high * digits.size() + low);
  }
  return bytes;
}

// A decimal text without a scale gets the scale of its digits, which is stored in `argument`.
std::optional<CallArgument> stringArgument(DbProcArg& argument, const std::string& text) {
  if (isDecimalText(argument)) {
    const std::size_t point = text.find('.');
    if (argument.scale == 0 && point != text.npos) argument.scale = int(text.size() - point - 1);
    return CallArgument{text, TypeToken::decimalToken, argument.scale};
  }
  if (argument.valueType != DbValueType::timestamp)
    return CallArgument{text, argument.valueType == DbValueType::binary ? TypeToken::imageToken : TypeToken::textToken};

  const auto bytes = bytesOfHexLiteral(text);
  if (!bytes) return std::nullopt;
  return CallArgument{*bytes, TypeToken::imageToken};
}

// The type of a null, which decides in what form a server returns the output. Decimals keep their places in a text.
TypeToken tokenOfNull(DbValueType valueType) {
  switch (valueType) {
    case DbValueType::date:
    case DbValueType::time:
    case DbValueType::dateTime:
      return TypeToken::dateTimeToken;
    case DbValueType::money:
      return TypeToken::moneyToken;
    case DbValueType::float32:
    case DbValueType::float64:
      return TypeToken::floatToken;
    case DbValueType::binary:
    case DbValueType::timestamp:
      return TypeToken::imageToken;
    default:
      return TypeToken::textToken;
  }
}

// Returns nullopt for a value that the server has no form for.
std::optional<CallArgument> toCallArgument(DbProcArg& argument) {
  const DbValue& value = argument.value;
  if (const auto* text = std::get_if<std::string>(&value)) return stringArgument(argument, *text);
  if (const auto* dateTime = std::get_if<VnDateTime>(&value)) return dateTimeArgument(*dateTime, argument.valueType);
  if (const auto* decimal = std::get_if<vm::Decimal>(&value))
    return CallArgument{decimal->toString(), TypeToken::decimalToken, decimal->scale};
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return CallArgument{*integer};

  const auto* real = std::get_if<double>(&value);
  if (!real) return CallArgument{.token = tokenOfNull(argument.valueType)};
  if (!std::isfinite(*real)) return std::nullopt;
  return CallArgument{*real};
}

// Makes the request fail and returns nullopt if an argument cannot be sent.
std::optional<std::vector<CallArgument>> toCallArguments(DbTransaction& block, std::span<DbProcArg> arguments) {
  std::vector<CallArgument> converted;
  for (DbProcArg& argument : arguments) {
    std::optional<CallArgument> next = toCallArgument(argument);
    if (!next) {
      fail(block, "Argument " + std::to_string(converted.size() + 1) + " of the procedure call is not a valid value of its type.");
      return std::nullopt;
    }
    next->isOutput = argument.output;
    converted.push_back(std::move(*next));
  }
  return converted;
}

// ---- Outputs ----

void storeOutput(DbProcArg& argument, DbValue value) {
  if (const auto* decimal = std::get_if<vm::Decimal>(&value); decimal && isDecimalText(argument)) {
    argument.value = decimal->toString();
    return;
  }

  auto* text = std::get_if<std::string>(&value);
  if (text && argument.valueType == DbValueType::timestamp) std::ranges::transform(*text, text->begin(), vm::asciiLower);
  argument.value = std::move(value);
}

// The client library presents the outputs as one row, so they are converted like the columns of any result. Returns false on failure.
bool readOutputs(DbTransaction& block, std::span<DbProcArg> arguments) {
  std::vector<DbProcArg*> outputs;
  for (DbProcArg& argument : arguments) {
    if (argument.output) outputs.push_back(&argument);
  }
  if (outputs.empty()) return true;

  DbConnection& connection = *block.connection;
  if (!connection.process->openOutputs() || connection.process->columns().size() != outputs.size()) {
    fail(block, driverMessage(DriverMessage::outputCountMismatch));
    return false;
  }

  describeResult(connection);
  for (std::size_t i = 0; i < outputs.size(); i++) {
    const DbValueType wanted = isDecimalText(*outputs[i]) ? DbValueType::decimal : outputs[i]->valueType;
    if (wanted != DbValueType::none) connection.columns[i].valueType = wanted;
  }
  bindColumns(block);

  const bool hasRow = readRow(block);
  for (std::size_t i = 0; hasRow && i < outputs.size(); i++) storeOutput(*outputs[i], std::move(connection.columns[i].value));
  connection.process->skipRows();
  return hasRow;
}

DbValue statusValue(int status, DbValueType valueType) {
  using enum DbValueType;
  constexpr DbValueType integerTypes[] = {int16, uint16, int32, uint32, longInteger};
  if (valueType == float64) return double(status);
  if (std::ranges::count(integerTypes, valueType) > 0) return std::int64_t(status);
  return std::to_string(status);
}

// Runs the procedure to its end. Its rows are read and dropped, because an error may show only in one of them.
NextResult runProcedure(DbTransaction& block, std::string_view name, std::span<const CallArgument> arguments) {
  platform::sqlserver::DbProcess& process = *block.connection->process;
  if (!process.call(name, arguments)) {
    reportStartFailure(block);
    return NextResult::failed;
  }

  NextResult next = advanceToResultSet(block);
  for (; next == NextResult::resultSet; next = advanceToResultSet(block)) {
    while (process.nextRow() == platform::sqlserver::rowRead) {}
    if (block.connection->inbox.isEmpty()) continue;

    failPending(block);
    return NextResult::failed;
  }
  return next;
}

}  // namespace

void callProcedure(DbTransaction& block) {
  const auto [list, name, status] = argumentsOf(block, dbrequest::callProcedure);
  const std::span<DbProcArg> arguments = list ? std::span(*list) : std::span<DbProcArg>();
  block.result = 1;
  if (!name) return fail(block, "The request to call a procedure names no procedure.");

  const auto inputs = toCallArguments(block, arguments);
  if (!inputs) return;

  leaveFormatOnlyMode(block);
  block.description = nullptr;
  if (waitForServer(block, [&] { return runProcedure(block, name, *inputs); }) == NextResult::failed) return;

  const std::optional<int> returned = block.connection->process->returnStatus();
  block.returnStatus = returned.value_or(0);
  if (!readOutputs(block, arguments) || !status) return;

  if (!returned) return fail(block, driverMessage(DriverMessage::noReturnStatus));
  status->value = statusValue(*returned, status->valueType);
}

// The return code is the same for a failure as for the end, but the message text then says what has failed.
void nextProcedureResult(DbTransaction& block) {
  block.description = nullptr;
  if (waitForServer(block, [&] { return advanceToResultSet(block); }) != NextResult::resultSet) block.returnCode = dbNoMoreResults;
}

}  // namespace mss
