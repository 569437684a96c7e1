#include "mssdriver/blob.h"

#include <cstddef>
#include <memory>
#include <string>
#include <variant>

#include "hostapi/database/sqlname.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/text.h"
#include "mssdriver/connection.h"
#include "mssdriver/execute.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

namespace server = platform::sqlserver;

constexpr std::size_t maxBinaryBlobLength = 255;

bool isLargeColumn(const server::Column& column) { return column.token == server::textToken || column.token == server::imageToken; }
bool isBinaryColumn(const server::Column& column) { return column.token == server::binaryToken || column.token == server::varBinaryToken; }

// Returns the host's second block if it has supplied one, and otherwise `block`. Returns null, with the request failed, if it is not ready.
DbTransaction* blockForBlobs(DbTransaction& block) {
  DbTransaction* const second = block.secondTransaction;
  if (!second) return &block;
  if (second->connection && !*second->connection->sessionBusy) return second;

  fail(block, "Second connect failure");
  return nullptr;
}

// Opens a cursor on one column. Returns null, with the request failed, if that fails or the column cannot hold a blob.
std::unique_ptr<server::ServerCursor> openBlobCursor(DbTransaction& block, DbConnection& connection, const std::string& column,
                                                     const std::string& clauses, bool readsValue) {
  const server::CursorOptions options{.lock = server::CursorLock::readOnly, .ignoresTextLimits = readsValue};
  auto cursor = connection.process->openCursor("SELECT " + vm::sqlName(column, identifier) + " " + clauses, options);
  if (!cursor) {
    reportServerMessage(block, connection.inbox.take());
    return nullptr;
  }
  if (isLargeColumn(cursor->columns()[0]) || isBinaryColumn(cursor->columns()[0])) return cursor;

  fail(block, driverMessage(DriverMessage::notABlobColumn, column), dbBlobMisused);
  return nullptr;
}

// Runs an UPDATE on a connection that joins the session of `owner`, whose own connection may have rows pending.
void updateOnJoinedConnection(DbTransaction& block, DbTransaction& owner, const std::string& sql) {
  DbTransaction joined;
  setArguments(joined, dbrequest::shareConnection, &owner);
  shareConnection(joined);
  if (!joined.connection) return fail(block, joined.messageText, joined.returnCode);

  const MessageInbox::TriggerScope triggers(joined.connection->inbox);
  joined.connection->process->setOption(server::askForCountOption);
  if (!runCommand(joined, sql)) return fail(block, joined.messageText, joined.returnCode);
  block.connection->keptCount = joined.connection->process->count();
}

}  // namespace

void selectBlob(DbTransaction& block) {
  const char* const column = argumentOf(block, dbrequest::selectBlob);
  if (!column) return fail(block, "The request for a large value names no column.");

  block.connection->keptCount = 0;
  DbTransaction* const owner = block.connection->selectsBlobsItself ? &block : blockForBlobs(block);
  if (!owner) return;

  DbConnection& connection = *owner->connection;
  const auto cursor = openBlobCursor(block, connection, column, block.argText, /*readsValue=*/true);
  if (!cursor) return;
  if (cursor->rowCount() > 1) return fail(block, driverMessage(DriverMessage::severalBlobRows), dbBlobMisused);

  const server::Row status = cursor->fetch(server::Fetch::first);
  if (status == server::rowFailed) return reportServerMessage(block, connection.inbox.take());

  // The warning that letters had to be replaced would otherwise make the next request fail.
  connection.inbox.take();
  const auto* const bytes = status == server::rowRead ? std::get_if<std::string>(&cursor->value(1)) : nullptr;
  if (!bytes) return;
  returnText(block, *bytes);
  block.connection->keptCount = 1;
}

void updateBlob(DbTransaction& block) {
  const auto [bytes, column, table] = argumentsOf(block, dbrequest::updateBlob);
  if (!bytes || !column || !table) return fail(block, "The request to write a large value needs the value, its column and its table.");

  block.connection->keptCount = 0;
  const std::size_t whereOffset = vm::findKeyword(block.argText, "where");
  if (whereOffset == std::string::npos) return fail(block, "A large value cannot be written without a WHERE clause that selects its row.");
  const std::string where = block.argText.substr(whereOffset);

  DbTransaction* const owner = blockForBlobs(block);
  if (!owner) return;

  DbConnection& connection = *owner->connection;
  const server::LargeValuePlace place{vm::sqlName(table, identifier), vm::sqlName(column, identifier), where};
  const auto cursor = openBlobCursor(block, connection, column, "FROM " + place.table + " " + where, /*readsValue=*/false);
  if (!cursor) return;

  if (isBinaryColumn(cursor->columns()[0])) {
    if (bytes->size() > maxBinaryBlobLength) return fail(block, driverMessage(DriverMessage::binaryTooLong));
    const std::string assignment = place.column + " = " + vm::toHexLiteral(*bytes);
    return updateOnJoinedConnection(block, *owner, "update " + place.table + " set " + assignment + " " + where);
  }

  const MessageInbox::TriggerScope triggers(connection.inbox);
  const server::Row status = connection.process->writeLargeValue(place, *bytes);
  if (status == server::rowFailed) reportServerMessage(block, connection.inbox.take());
  if (status == server::rowRead) block.connection->keptCount = 1;
}

}  // namespace mss
