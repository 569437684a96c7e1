#include "mssdriver/cursor.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <limits>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/database/sqltext.h"
#include "mssdriver/connection.h"
#include "mssdriver/execute.h"
#include "mssdriver/fetch.h"

namespace mss {
namespace {

using platform::sqlserver::Bind;
using platform::sqlserver::Column;
using platform::sqlserver::Fetch;
using platform::sqlserver::Row;

// ---- Slots ----

// The length that the protocol announces for numbers other than integers.
constexpr int numberSlotLength = 44;

// A slot describes a column as a DbColumnInfo does, except for the types in this table. Other types leave the slot's server type alone.
constexpr struct {
  DbServerType column;
  DbServerType slot;
  DbValueType valueType;
} slotTypes[] = {
    {DbServerType::floatingPoint, DbServerType::floatingPoint, DbValueType::float64},
    {DbServerType::real, DbServerType::floatingPoint, DbValueType::float32},
    {DbServerType::money, DbServerType::money, DbValueType::decimal},
    {DbServerType::smallMoney, DbServerType::smallMoney, DbValueType::decimal},
    {DbServerType::decimal, DbServerType::decimal, DbValueType::decimal},
};

void describeSlot(DbColumnSlot& slot, const Column& column) {
  const DbColumnInfo info = describeColumn(column);
  slot.length = info.bufferLength;
  slot.valueType = info.valueType == DbValueType::varchar ? DbValueType::character : info.valueType;
  if (info.valueType == DbValueType::dateTime || info.valueType == DbValueType::time) slot.serverType = info.serverType;

  for (const auto& type : slotTypes) {
    if (type.column != info.serverType) continue;
    slot.length = numberSlotLength;
    slot.valueType = type.valueType;
    slot.serverType = type.slot;
  }
}

// Both types of slot receive a vm::Decimal, whatever the type of the column is.
DbValueType deliveredType(const DbColumnSlot& slot) { return slot.boundType == DbValueType::money ? DbValueType::decimal : slot.boundType; }

bool roundsFloat(const DbColumnSlot& slot, const Column& column) {
  const bool isFloat = column.token == platform::sqlserver::floatToken || column.token == platform::sqlserver::realToken;
  return isFloat && deliveredType(slot) == DbValueType::decimal;
}

// Returns false if the value is a decimal that does not fit.
bool storeInSlot(DbColumnSlot& slot, const Column& column, const platform::sqlserver::Value& value) {
  constexpr int maxDigits = vm::Decimal::maxDigits;
  std::string spareBuffer;
  const auto* const number = std::get_if<double>(&value);
  if (!number || !roundsFloat(slot, column)) return storeValue(slot.value, deliveredType(slot), value, spareBuffer, excessPlacesOf(column));

  // The digits before the point leave room for fewer decimals.
  int room = maxDigits;
  for (double rest = std::abs(*number); rest >= 1 && room > 0; rest /= 10) room--;
  const int decimals = slot.decimals > 0 ? std::min(slot.decimals, room) : room;
  char text[std::numeric_limits<double>::max_exponent10 + 2 * maxDigits];
  char* const end = std::to_chars(text, std::end(text), *number, std::chars_format::fixed, decimals).ptr;
  return storeValue(slot.value, DbValueType::decimal, std::string(text, end), spareBuffer, ExcessPlaces::refused);
}

// ---- The source of the rows ----

// In cursor mode there are no columns until a cursor is open.
const std::vector<Column>& sourceColumns(const DbConnection& connection) {
  return connection.cursor ? connection.cursor->columns() : connection.process->columns();
}

// Returns whether the host has supplied slots and there is a column for each. Otherwise it makes the request fail.
bool requireSlots(DbTransaction& block) {
  if (block.describedColumns && block.describedColumns->size() <= sourceColumns(*block.connection).size()) return true;
  fail(block, "The request needs a slot for each column that it is to read, and no more slots than the result has columns.");
  return false;
}

// The protocol has no row number, so the absolute fetch goes before the first row and the relative one reads the same row again.
constexpr struct {
  DbOperation operation;
  Fetch direction;
} fetchDirections[] = {
    {DbOperation::cursorFetchFirst, Fetch::first},       {DbOperation::cursorFetchPrevious, Fetch::previous},
    {DbOperation::cursorFetchAbsolute, Fetch::absolute}, {DbOperation::cursorFetchRelative, Fetch::relative},
    {DbOperation::cursorFetchLast, Fetch::last},
};

// These two return whether there is a row. If not, they have set the return code.

bool fetchFromCursor(DbTransaction& block) {
  Fetch direction = Fetch::next;
  for (const auto& entry : fetchDirections) {
    if (entry.operation == block.operation) direction = entry.direction;
  }

  const Row status = block.connection->cursor->fetch(direction);
  if (status == Row::noMoreRows) block.returnCode = dbNoMoreResults;
  if (status == Row::rowFailed) reportServerMessage(block, block.connection->inbox.take());
  return status == Row::rowRead;
}

bool fetchFromResult(DbTransaction& block) {
  const Row status = block.connection->process->nextRow();
  if (status == Row::rowFailed) failPending(block);
  if (status != Row::noMoreRows) return status == Row::rowRead;

  const NextResult next = advanceToResultSet(block);
  if (next != NextResult::failed) block.returnCode = next == NextResult::resultSet ? dbNoMoreRows : dbNoMoreResults;
  return false;
}

}  // namespace

void executeOnCursor(DbTransaction& block) {
  constexpr std::string_view whiteSpace = " \t\r\n";
  constexpr std::string_view deleteKeyword = "delete";
  DbConnection& connection = *block.connection;
  const std::string_view sql = block.argText;
  const std::size_t start = sql.find_first_not_of(whiteSpace);
  if (start == std::string_view::npos) return;

  connection.keptCount.reset();
  if (vm::isKeywordAt(sql, start, "select")) {
    connection.cursor = connection.process->openCursor(sql, connection.cursorOptions);
    if (!connection.cursor) reportServerMessage(block, connection.inbox.take());
    return;
  }

  const bool isUpdate = vm::isKeywordAt(sql, start, "update");
  if (!isUpdate && !vm::isKeywordAt(sql, start, deleteKeyword)) return fail(block, "A cursor takes only SELECT, UPDATE and DELETE.");
  if (!connection.cursor) return fail(block, "No cursor is open.");

  // The current row takes the place of the WHERE clause, which may be a "where current of" that the server does not know.
  const std::string_view change = sql.substr(0, vm::findKeyword(sql, "where"));

  // The word DELETE alone is enough, but a table that is named has to be the cursor's.
  const bool namesTable = change.find_first_not_of(whiteSpace, start + deleteKeyword.size()) != std::string_view::npos;
  const MessageInbox::TriggerScope triggers(connection.inbox);
  const bool isChanged = isUpdate ? connection.cursor->update(change) : connection.cursor->remove(namesTable ? change : "");
  connection.keptCount = isChanged ? 1 : 0;
  if (!isChanged) reportServerMessage(block, connection.inbox.take());
}

void cursorColumnCount(DbTransaction& block) { block.result = DbArgument(sourceColumns(*block.connection).size()); }

void cursorDescribe(DbTransaction& block) {
  if (!requireSlots(block)) return;

  auto column = sourceColumns(*block.connection).begin();
  for (DbColumnSlot& slot : *block.describedColumns) describeSlot(slot, *column++);
}

// A slot is bound again even if its type has not changed, because the host may be using it for another statement now.
void cursorBind(DbTransaction& block) {
  if (!requireSlots(block)) return;

  DbConnection& connection = *block.connection;
  int number = 0;
  for (DbColumnSlot& slot : *block.describedColumns) {
    const Column& column = sourceColumns(connection)[number++];
    slot.boundType = slot.valueType;
    const Bind type =
        roundsFloat(slot, column) ? Bind::float8 : bindingFor(deliveredType(slot), describeColumn(column).serverType).value_or(Bind::text);
    connection.cursor ? connection.cursor->bind(number, type) : connection.process->bind(number, type);
  }
}

void cursorFetch(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  const bool needsCursor = connection.isInCursorMode || block.operation != DbOperation::cursorFetchNext;
  if (needsCursor && !connection.cursor) return fail(block, "No cursor is open.");

  connection.keptCount.reset();
  if (!(connection.cursor ? fetchFromCursor(block) : fetchFromResult(block))) return;
  if (!connection.inbox.isEmpty() && !reportRowMessage(block)) return;
  if (!requireSlots(block)) return;

  connection.keptCount = 1;
  int number = 0;
  for (DbColumnSlot& slot : *block.describedColumns) {
    const Column& column = sourceColumns(connection)[number++];
    const auto& value = connection.cursor ? connection.cursor->value(number) : connection.process->value(number);
    if (!storeInSlot(slot, column, value)) fail(block, driverMessage(DriverMessage::decimalTooLong));
  }
}

}  // namespace mss
