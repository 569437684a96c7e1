// The functions of Session for procedure calls. Those that clients use for parameters and cursors are not procedures of the embedded
// server, and are carried out here.

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <utility>
#include <variant>

#include "platform/sqlserver/errorcode.h"
#include "tests/tdslistener/session.h"
#include "tests/tdslistener/sqltext.h"

namespace tds {
namespace {

using namespace platform::sqlserver;

// Client libraries may send the number of a system procedure instead of its name.
constexpr std::uint16_t numberFollows = 0xFFFF;
constexpr std::pair<int, const char*> procedureNumbers[] = {
    {1, "sp_cursor"}, {2, "sp_cursoropen"}, {7, "sp_cursorfetch"}, {9, "sp_cursorclose"}, {10, "sp_executesql"}};

constexpr std::pair<int, CursorScroll> scrollOptions[] = {
    {1, CursorScroll::keyset}, {2, CursorScroll::dynamic}, {4, CursorScroll::forward}, {8, CursorScroll::insensitive}};
constexpr std::pair<int, CursorLock> lockOptions[] = {
    {1, CursorLock::readOnly}, {2, CursorLock::lock}, {4, CursorLock::timestamps}, {8, CursorLock::values}};
constexpr std::pair<int, Fetch> fetchTypes[] = {{1, Fetch::first}, {2, Fetch::next},      {4, Fetch::previous},
                                                {8, Fetch::last},  {16, Fetch::absolute}, {32, Fetch::relative}};
constexpr int updateOperation = 1;

template <typename Value, std::size_t size>
Value find(const std::pair<int, Value> (&table)[size], int number) {
  const auto* const entry = std::ranges::find(table, number, &std::pair<int, Value>::first);
  if (entry == std::end(table)) std::_Exit(EXIT_FAILURE);
  return entry->second;
}

std::string textOf(const std::vector<NamedArgument>& arguments, std::size_t index) {
  const auto* const text = index < arguments.size() ? std::get_if<std::string>(&arguments[index].argument.value) : nullptr;
  return text ? *text : "";
}

int numberOf(const std::vector<NamedArgument>& arguments, std::size_t index) {
  const auto* const number = index < arguments.size() ? std::get_if<std::int64_t>(&arguments[index].argument.value) : nullptr;
  return number ? int(*number) : 0;
}

Column integerColumn(const std::string& name) {
  return {.name = name,
          .token = intToken,
          .userType = 0,
          .length = 4,
          .precision = 10,
          .scale = 0,
          .nullable = true,
          .identity = false,
          .updatable = false};
}

// Results of cursors have a last column with the state of each row.
std::vector<Column> withRowState(const ServerCursor& cursor) {
  std::vector<Column> columns = cursor.columns();
  columns.push_back(integerColumn("ROWSTAT"));
  return columns;
}

}  // namespace

void Session::answerCall(std::string_view call) {
  FieldReader reader(call);
  const auto nameLength = reader.number<std::uint16_t>();
  const std::string name = nameLength == numberFollows ? find(procedureNumbers, reader.number<std::uint16_t>()) : reader.text(nameLength);
  reader.number<std::uint16_t>();  // options

  std::vector<NamedArgument> arguments;
  while (!reader.isAtEnd()) arguments.push_back(readArgument(reader));

  const bool isStatement = name == "sp_executesql";
  if (!isStatement && !name.starts_with("sp_cursor"))
    return refuse(int(ErrorCode::unknownProcedure), "Could not find stored procedure '" + name + "'.", doneProcedure);

  // Real servers take the text of a statement only in Unicode.
  const std::size_t statementIndex = name == "sp_cursoropen" ? 1 : 0;
  const bool hasStatement = name == "sp_cursoropen" || isStatement;
  if (hasStatement && statementIndex < arguments.size() && !arguments[statementIndex].isUnicode) {
    constexpr int wrongParameterType = 214;
    return refuse(wrongParameterType, "Procedure expects parameter '@statement' of type 'ntext/nchar/nvarchar'.", doneProcedure);
  }
  if (!isStatement) return answerCursorCall(name, arguments);
  const std::string sql = textOf(arguments, 0);
  log("call", name + " " + sql);
  run(withParameters(joinContinuedLines(sql), arguments), doneProcedure);
}

void Session::refuse(int number, std::string_view text, Token doneToken) {
  constexpr int state = 1, severity = 16;
  writeMessage(number, state, severity, text);
  writeDone(doneToken, failed);
}

void Session::writeReturnStatus(long status) {
  continueReply();
  reply_.byte(returnStatus);
  reply_.number(std::int32_t(status));
}

void Session::writeOutput(int ordinal, const Column& column, const Value& value) {
  constexpr int isOutputArgument = 1;
  continueReply();
  reply_.byte(returnValue);
  reply_.number(std::uint16_t(ordinal));
  reply_.shortText(column.name);
  reply_.byte(isOutputArgument);
  writeColumnType(reply_, column);
  writeValue(reply_, column, value);
}

// ---- Cursors ----

void Session::answerCursorCall(const std::string& name, const std::vector<NamedArgument>& arguments) {
  const bool isOpen = name == "sp_cursoropen";
  log("call", name + " " + textOf(arguments, isOpen ? 1 : 4));
  if (isOpen) {
    const CursorOptions options{.scroll = find(scrollOptions, numberOf(arguments, 2)), .lock = find(lockOptions, numberOf(arguments, 3))};
    auto cursor = process_->openCursor(textOf(arguments, 1), options);
    if (!cursor) return writeDone(doneProcedure, failed);

    writeMetadata(withRowState(*cursor));
    writeDone(doneInProcedure, hasCount);
    writeReturnStatus(0);
    const Value outputs[] = {std::int64_t(++lastCursorHandle_), std::int64_t(numberOf(arguments, 2)), std::int64_t(numberOf(arguments, 3)),
                             std::int64_t(cursor->rowCount())};
    for (int ordinal = 0; const Value& value : outputs) writeOutput(ordinal++, integerColumn(""), value);
    cursors_[lastCursorHandle_] = std::move(cursor);
    return writeDone(doneProcedure, final);
  }

  const auto found = cursors_.find(numberOf(arguments, 0));
  if (found == cursors_.end()) {
    constexpr int unknownCursor = 16916;
    return refuse(unknownCursor, "There is no such cursor.", doneProcedure);
  }
  ServerCursor& cursor = *found->second;
  bool hasSucceeded = true;
  if (name == "sp_cursorclose") {
    cursors_.erase(found);
  } else if (name == "sp_cursorfetch") {
    const Row status = cursor.fetch(find(fetchTypes, numberOf(arguments, 1)), numberOf(arguments, 2));
    hasSucceeded = status != rowFailed;
    const std::vector<Column> columns = withRowState(cursor);
    writeMetadata(columns);
    if (status == rowRead) {
      constexpr std::int64_t presentRow = 1;
      reply_.byte(row);
      for (int number = 1; const Column& column : cursor.columns()) writeValue(reply_, column, cursor.value(number++));
      writeValue(reply_, columns.back(), presentRow);
    }
    writeDone(doneInProcedure, hasCount, status == rowRead ? 1 : 0);
  } else {
    const std::string statement = textOf(arguments, 4);
    hasSucceeded = numberOf(arguments, 1) == updateOperation ? cursor.update(statement) : cursor.remove(statement);
  }
  writeReturnStatus(hasSucceeded ? 0 : 1);
  writeDone(doneProcedure, hasSucceeded ? final : failed);
}

}  // namespace tds
