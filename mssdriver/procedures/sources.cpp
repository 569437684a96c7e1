#include "mssdriver/procedures/sources.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbcatalog.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "mssdriver/connection.h"
#include "mssdriver/dialect.h"
#include "mssdriver/execute.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

// ---- Source texts ----

// The condition that selects a procedure's rows in syscomments and syscolumns. The texts of views and other objects have the number 0.
std::string rowsOfProcedure(const DbProcInfo& procedure) {
  return "id = " + objectIdCall(procedure.owner, procedure.name) + " and number in (0, " + std::to_string(procedure.number) + ")";
}

std::string_view databaseOf(const DbProcInfo& procedure) { return procedure.fromMaster ? "master" : ""; }

// The server stores a text in pieces. Returns nullopt if they cannot be read.
std::optional<std::string> readSourceText(DbTransaction& block, const std::string& condition, OnFailure onFailure) {
  const auto pieces = query(block, "select text from dbo.syscomments where " + condition + " order by colid", onFailure);
  if (!pieces) return std::nullopt;

  std::string text;
  for (const Record& piece : *pieces) text += piece.text(1);
  return text;
}

// Every line of the result ends with CR LF, including the last.
std::string withCrLfLines(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
    result.append(text.substr(0, end)).append("\r\n");
    text.remove_prefix(std::min(end + (text.substr(end).starts_with("\r\n") ? 2 : 1), text.size()));
  }
  return result;
}

// ---- Parameters ----

std::size_t endOfWord(std::string_view text, std::size_t offset) {
  const auto isInWord = [](char c) {
    return vm::isAsciiLetter(c) || vm::isDigit(c) || !vm::isAscii(c) || c == '_' || c == '@' || c == '#' || c == '$';
  };
  while (offset < text.size() && isInWord(text[offset])) offset += mbcs::charSize(text, offset);
  return offset;
}

// The system tables do not say which parameters are outputs, so their names are taken from the declarations before the word AS.
std::set<std::string> outputParametersIn(std::string_view source) {
  std::set<std::string> outputs;
  std::string_view parameter;
  for (std::size_t offset = 0; offset < source.size();) {
    const std::string_view word = source.substr(offset, endOfWord(source, offset) - offset);
    if (vm::equalsIgnoringAsciiCase(word, "as")) break;

    if (word.starts_with('@')) parameter = word;
    if (vm::equalsIgnoringAsciiCase(word, "out") || vm::equalsIgnoringAsciiCase(word, "output")) outputs.emplace(parameter);
    offset = word.empty() ? std::max(vm::skipQuoted(source, offset), offset + 1) : offset + word.size();
  }
  return outputs;
}

DbValueType parameterValueType(long token) {
  using enum platform::sqlserver::TypeToken;
  struct Mapping {
    DbValueType valueType;
    std::vector<long> tokens;
  };
  static const Mapping mappings[] = {
      {DbValueType::dateTime, {smallDateTimeToken, dateTimeToken, nullableDateTimeToken}},
      {DbValueType::float32, {realToken}},
      {DbValueType::float64, {floatToken, nullableFloatToken}},
      {DbValueType::binary, {binaryToken, varBinaryToken, imageToken}},
      {DbValueType::longText, {textToken}},
      {DbValueType::decimal, {notNullDecimalToken, notNullNumericToken, decimalToken, numericToken}},
      {DbValueType::decimal, {moneyToken, nullableMoneyToken, smallMoneyToken}},
      {DbValueType::int32, {intToken, nullableIntToken}},
      {DbValueType::int16, {smallIntToken}},
      {DbValueType::uint8, {tinyIntToken}},
      {DbValueType::bit, {bitToken}},
  };
  const auto found = std::ranges::find_if(mappings, [&](const Mapping& mapping) { return std::ranges::count(mapping.tokens, token) > 0; });
  return found == std::end(mappings) ? DbValueType::character : found->valueType;
}

DbColumnInfo describeParameter(const Record& row) {
  enum Field { nameField = 1, tokenField, lengthField, numberField, precisionField, scaleField };
  constexpr int timestampSize = 8;
  constexpr int decimalSize = 19;

  DbColumnInfo parameter{.name = row.text(nameField),
                         .valueType = parameterValueType(row.number(tokenField)),
                         .length = int(row.number(lengthField)),
                         .number = int(row.number(numberField))};
  if (parameter.valueType == DbValueType::decimal) {
    parameter.length = decimalSize;
    parameter.precision = int(row.number(precisionField));
    parameter.scale = int(row.number(scaleField));
  }

  const bool hasTimestampType = row.number(tokenField) == platform::sqlserver::binaryToken && parameter.length == timestampSize;
  if (hasTimestampType && vm::equalsIgnoringAsciiCase(parameter.name, "@timestamp")) parameter.valueType = DbValueType::timestamp;
  return parameter;
}

// ---- Plans ----

// Returns the lines of the plan, or nullopt if the request has failed.
std::optional<std::string> readPlan(DbTransaction& block, std::string_view sql) {
  if (dialectOf(block).sendsPlanAsRows) {
    const auto lines = query(block, sql);
    if (!lines) return std::nullopt;

    std::string plan;
    for (const Record& line : *lines) plan += line.text(1) + "\r\n";
    return plan;
  }

  MessageInbox& inbox = block.connection->inbox;
  inbox.takePlan();
  if (!translateOnly(block, sql)) return std::nullopt;
  return inbox.takePlan();
}

}  // namespace

void describeProcedure(DbTransaction& block) {
  block.description = nullptr;
  DbProcInfo* const procedure = requiredArgument(block, dbrequest::describeProcedure);
  if (!procedure) return;
  const InDatabase inDatabase(block, databaseOf(*procedure));
  if (!inDatabase) return;

  const auto source = block.procedureFlag ? readSourceText(block, rowsOfProcedure(*procedure), OnFailure::ignore) : std::nullopt;
  if (source) procedure->sourceRead = true;
  const std::set<std::string> outputs = outputParametersIn(source.value_or(""));

  const auto rows = query(
      block, "select name, type, length, colid, prec, scale from dbo.syscolumns where " + rowsOfProcedure(*procedure) + " order by colid");
  if (!rows || rows->empty()) return;

  block.description = &block.connection->parameters;
  block.description->clear();
  for (const Record& row : *rows) {
    DbColumnInfo& parameter = block.description->emplace_back(describeParameter(row));
    parameter.output = outputs.contains(parameter.name);
    if (block.procedureFlag) parameter.name.erase(0, 1);
  }
}

void procedureSource(DbTransaction& block) {
  const DbProcInfo* const procedure = requiredArgument(block, dbrequest::procedureSource);
  if (!procedure) return;
  const InDatabase inDatabase(block, databaseOf(*procedure));
  if (!inDatabase) return;

  const auto source = readSourceText(block, rowsOfProcedure(*procedure), OnFailure::report);
  if (source) returnText(block, block.procedureFlag ? *source : withCrLfLines(*source));
}

void viewSource(DbTransaction& block) {
  const bool hasOwner = !block.ownerText.empty() && block.ownerText[0] != ' ';
  const auto id = queryValue(block, "select " + objectIdCall(hasOwner ? block.ownerText : "", block.argText), OnFailure::report);
  if (!id) return;
  if (id->empty()) return fail(block, driverMessage(DriverMessage::objectNotFound));

  const auto source = readSourceText(block, "id = " + *id, OnFailure::report);
  if (!source) return;

  const std::size_t queryStart = std::min(vm::findKeyword(*source, "select"), source->size());
  returnText(block, withCrLfLines(source->substr(queryStart)));
}

void listPlan(DbTransaction& block) {
  leaveFormatOnlyMode(block);

  // The server obeys USE even under NOEXEC.
  const InDatabase inDatabase(block);
  if (!inDatabase || !runCommand(block, dialectOf(block).showPlan)) return;
  const auto plan = readPlan(block, block.argText);
  if (runCommand(block, dialectOf(block).hidePlan) && plan) returnText(block, "COMMAND: " + block.argText + "\r\n\r\n" + *plan);
}

void outerJoinCondition(DbTransaction& block) {
  const DbOuterJoin* const join = argumentOf(block, dbrequest::outerJoinCondition);
  if (!join) return fail(block, "The request for an outer join has no condition to write.");

  if (!dialectOf(block).hasOuterJoinOperators) return returnText(block, "");
  const std::string comparison = join->left == join->preserved ? "*" + join->comparison : join->comparison + "*";
  returnText(block, join->left + " " + comparison + " " + join->right);
}

}  // namespace mss
