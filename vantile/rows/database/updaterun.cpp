#include "vantile/rows/database/updaterun.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string_view>
#include <utility>
#include <variant>

#include "hostapi/database/driver.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/procedurecall.h"
#include "vantile/rows/database/tablecolumns.h"
#include "vantile/rows/store/view.h"

namespace vn {

UpdateRun::UpdateRun(VnInstance& vantile, DatabaseHandle database, std::string target)
    : vantile_(vantile),
      database_(std::move(database)),
      rows_(viewOf(vantile).rows),
      builder_(*vantile.table, *database_),
      blobs_(blobAccessFor(vantile, *database_)),
      textLimit_(*rows_, builder_, *database_),
      hadChanges_(hasUncommittedChanges(vantile)),
      transaction_(vantile, database_),
      sentRows_(std::make_shared<SentRows>(rows_, *vantile.table, std::move(target))) {
  const std::shared_ptr<SentRows> previous = std::exchange(uncommittedRowsOf(vantile), sentRows_);
  if (previous && previous->describes(rows_)) previousUpdate_ = previous;
  sentRows_->setPrevious(previousUpdate_);
}

bool UpdateRun::sendChanges() {
  if (!transaction_.begin()) {
    reportDatabaseError(vantile_, database_->returnCode(), message(Message::transactionError, {database_->message()}), "");
    return false;
  }

  const Outcome outcome = sendPlannedStatements();
  if (outcome == succeeded && transaction_.commit()) return true;

  // The database's code and text must be read first, because the rollback resets them.
  const int code = database_->returnCode();
  const bool hasStored = transaction_.hasStoredChanges(counts_.inserted + counts_.updated + counts_.deleted > 0);
  connectionOf(vantile_).failedUpdateMayBeStored = hasStored;
  const std::string text = message(hasStored ? Message::twoTexts : Message::noChangesMade, {database_->message(), sql_});
  transaction_.rollBack();
  clearSentFlags();
  rows_->forgetInsertions();
  if (outcome != stoppedByOwner) {
    const RollbackBeforeMessage rollback(vantile_, hadChanges_);
    reportDatabaseError(vantile_, code, text, sql_);
  }
  return false;
}

void UpdateRun::storeGeneratedValues() {
  for (const GeneratedValue& generated : generatedValues_) {
    if (generated.column == builder_.timestampColumn()) continue;
    const auto position = locate(generated.statement);
    if (!position) continue;

    // A key that the database has returned is no change of the key, for which a repeated update would delete the row.
    const unsigned oldFlags = rowAt(*position).flags();
    rows_->set(position->index, generated.column, cellOf(generated.value), position->buffer);
    for (const Row::Flag flag : {Row::sent, Row::keyChanged}) rows_->setFlag(position->index, flag, oldFlags & flag, position->buffer);
  }
}

void UpdateRun::displayGeneratedValues() {
  for (const GeneratedValue& generated : generatedValues_) {
    // The owner may have made the Vantile display other rows.
    const std::optional<long> row = generated.statement.row.find(*viewOf(vantile_).rows);
    if (row) notifyRowsListeners(vantile_, [&](RowsListener& listener) { listener.cellChanged(*row, generated.column); });
  }
}

const Row& UpdateRun::rowAt(const Rows::Position& position) const { return rows_->row(position.index, position.buffer); }

// Returns where the statement's row is now, or nullopt if the owner has deleted it or taken it back from the delete buffer.
std::optional<Rows::Position> UpdateRun::locate(const PlannedStatement& planned) const {
  const auto position = planned.row.locate(*rows_);
  const bool isDeleted = position && position->buffer == Rows::deleted;
  return isDeleted == (planned.kind == PlannedStatement::deleteRow) ? position : std::nullopt;
}

// Rows that an earlier update has saved keep their flag, because a partner may not have heard of them yet.
void UpdateRun::clearSentFlags() {
  for (const Rows::Buffer buffer : Rows::allBuffers) {
    for (long index = 0; index < rows_->count(buffer); index++) {
      const Row& row = rows_->row(index, buffer);
      const bool isPending = buffer == Rows::deleted || row.hasFlag(Row::modified);
      if (isPending && row.hasFlag(Row::sent)) rows_->setFlag(index, Row::sent, false, buffer);
    }
  }
}

// An INSERT must not replace what it does not write, nor what others have changed since. So a new key is written by an UPDATE if the
// server may delete dependent rows together with this one, if the table has a column that the INSERT leaves out, or if the DELETE does
// not compare every column that the INSERT writes.
bool UpdateRun::canReinsertRows() {
  if (procedureFor(*vantile_.table, VNK_INSERT) || procedureFor(*vantile_.table, VNK_DELETE)) return true;
  if (database_->capability(DbOperation::isVersion7OrLater) || !builder_.comparesInsertedColumns()) return false;

  const auto columns = callForeign(vantile_, [&] { return describeUpdateTable(*database_, builder_); });
  return !columns.empty() && std::ranges::all_of(columns, [&](const DbColumnInfo& column) {
    return column.valueType == DbValueType::timestamp || builder_.inserts(database_->qualifyName(column.name));
  });
}

// The nulls of a row that has not been read since its INSERT would replace the defaults of the database.
bool UpdateRun::needsReinsertion(const Row& row) {
  const bool hasNewKey = !row.hasFlag(Row::isNew) && row.hasFlag(Row::keyChanged);
  if (vantile_.table->updateKeyInPlace || !hasNewKey || row.hasFlag(Row::hasUnsentNulls)) return false;
  if (!canReinsertRows_) canReinsertRows_ = canReinsertRows();
  return *canReinsertRows_;
}

UpdateRun::Outcome UpdateRun::sendPlannedStatements() {
  clearSentFlags();
  rows_->forgetInsertions();
  std::vector<PlannedStatement> plan = planUpdate(*vantile_.table, *rows_, [&](const Row& row) { return needsReinsertion(row); });
  transaction_.startSending(!plan.empty());

  for (PlannedStatement& planned : plan) {
    auto position = locate(planned);
    if (!position) continue;

    // The owner can change a key after the statements were planned.
    if (planned.kind == PlannedStatement::updateRow && needsReinsertion(rowAt(*position))) {
      planned.kind = PlannedStatement::deleteOldKey;
      if (const Outcome outcome = sendRow(planned, *position); outcome != succeeded) return outcome;
      planned.kind = PlannedStatement::insertRow;
      position = locate(planned);
      if (!position) continue;
    }
    if (const Outcome outcome = sendRow(planned, *position); outcome != succeeded) return outcome;
  }
  return transaction_.checkNothingWasRolledBack() ? succeeded : failed;
}

RowStatement UpdateRun::buildStatement(PlannedStatement::Kind kind, const Row& row) const {
  if (kind == PlannedStatement::insertRow) return builder_.insertStatement(row);

  const Cell timestamp = timestampOf(row);
  return kind == PlannedStatement::updateRow ? builder_.updateStatement(*rows_, row, timestamp)
                                             : builder_.deleteStatement(*rows_, row, timestamp);
}

// Returns the timestamp that the row has in the database. It comes from the previous update, unless that has been rolled back.
Cell UpdateRun::timestampOf(const Row& row) const {
  const int column = builder_.timestampColumn();
  if (!column) return {};
  const Row* const sent = previousUpdate_ ? previousUpdate_->find(row) : nullptr;
  return (sent ? *sent : row).cells()[column];
}

UpdateRun::Outcome UpdateRun::sendRow(const PlannedStatement& planned, const Rows::Position& position) {
  ConnectionState& connection = connectionOf(vantile_);
  connection.buffer = position.buffer;
  connection.row = position.index + 1;

  const RowId id = rowAt(position).id();
  const bool isNew = rowAt(position).hasFlag(Row::isNew);
  const VnUpdateMethod* const method = procedureFor(*vantile_.table, sqlKindOf(planned.kind));
  sql_.clear();
  if (!isSendable(textLimit_.findLostText(*vantile_.table, rowAt(position), planned.kind))) return failed;

  const Outcome sent = method ? sendToProcedure(planned, position, *method) : sendStatement(planned, position);
  const Outcome written = endsUpdate(sent) ? sent : writeBlobs(planned);
  if (endsUpdate(written)) return written;
  if (sent == hadNothingToInsert) return leaveNew(planned);
  confirm(planned, id, sent);

  // A row that is deleted and inserted because of its key counts once, as updated.
  if (planned.kind == PlannedStatement::deleteRow)
    counts_.deleted++;
  else if (planned.kind != PlannedStatement::deleteOldKey)
    (isNew ? counts_.inserted : counts_.updated)++;
  transaction_.noteSentRow();
  return succeeded;
}

// A row without values is inserted by the first update that finds some.
UpdateRun::Outcome UpdateRun::leaveNew(const PlannedStatement& planned) {
  const auto position = locate(planned);
  if (position && rowAt(*position).hasFlag(Row::isNew)) rows_->setFlag(position->index, Row::modified, false, position->buffer);
  return succeeded;
}

void UpdateRun::confirm(const PlannedStatement& planned, RowId id, Outcome outcome) {
  if (sqlKindOf(planned.kind) == VNK_DELETE) return sentRows_->confirmDeletion(id);

  // An owner that skips an INSERT has usually sent its own, but not if it has removed the row.
  const bool isAbandoned = outcome == skippedByOwner && planned.kind == PlannedStatement::insertRow && !locate(planned);
  if (!isAbandoned) sentRows_->confirm(id);
}

// The flag is set before the owner is notified, so that it is cleared again if the owner changes the row.
void UpdateRun::prepareRow(const PlannedStatement& planned, const Rows::Position& position) {
  const Row& row = rowAt(position);
  const bool isNew = row.hasFlag(Row::isNew);
  sentRows_->prepare(row);
  sentRows_->setHasUnsentNulls((planned.kind == PlannedStatement::insertRow && isNew) || row.hasFlag(Row::hasUnsentNulls));
  if (isNew) rows_->setFlag(position.index, Row::inserted, true, position.buffer);
  rows_->setFlag(position.index, Row::sent, true, position.buffer);
}

bool UpdateRun::isKeyOrIdentity(int column) const { return builder_.isKey(column) || column == builder_.identityColumn(); }

// The database keeps or chooses the keys and the identity that the statement does not write. Until the row is read again, nobody knows a
// key that the database has chosen, unless the owner has stored it in one of the columns `storedKeys`.
void UpdateRun::correctUnsentKeys(const PlannedStatement& planned, const std::vector<int>& storedKeys) {
  const auto position = locate(planned);
  if (!position || sqlKindOf(planned.kind) == VNK_DELETE) return;

  const Row& row = rowAt(*position);
  const bool isInsertion = planned.kind == PlannedStatement::insertRow;
  for (int column = 1; column <= rows_->columnCount(); column++) {
    const bool isWritten = isInsertion ? builder_.isInserted(column) : builder_.isWritable(column);
    if (!isKeyOrIdentity(column) || isWritten || std::ranges::count(storedKeys, column) > 0) continue;
    const Cell kept = isInsertion ? Cell() : rows_->original(row, column);
    if (!cellsEqual(kept, sentRows_->prepared().cells()[column], builder_.valueType(column))) sentRows_->correctPrepared(column, kept);
  }
}

// An owner that leaves a statement out has saved the row itself, together with what it has stored there meanwhile.
void UpdateRun::prepareRowOfOwner(const PlannedStatement& planned) {
  const auto position = locate(planned);
  if (!position || sqlKindOf(planned.kind) == VNK_DELETE) return;

  std::vector<int> storedKeys;
  for (int column = 1; column <= rows_->columnCount(); column++) {
    const Cell& value = rowAt(*position).cells()[column];
    const bool isSame = cellsEqual(value, sentRows_->prepared().cells()[column], builder_.valueType(column));
    if (isKeyOrIdentity(column) && !isSame) storedKeys.push_back(column);
  }
  prepareRow(planned, *position);
  correctUnsentKeys(planned, storedKeys);
}

UpdateRun::Outcome UpdateRun::sendStatement(const PlannedStatement& planned, const Rows::Position& position) {
  const RowStatement statement = buildStatement(planned.kind, rowAt(position));
  sql_ = statement.sql;
  if (!isSendable(statement.error)) return failed;

  if (sql_.empty() && planned.kind == PlannedStatement::insertRow) {
    sentRows_->prepare(rowAt(position));
    return hadNothingToInsert;
  }

  prepareRow(planned, position);
  if (!sql_.empty()) return previewAndExecute(planned);

  correctUnsentKeys(planned);
  return succeeded;
}

// The owner can stop the update in the preview, but can neither skip the call nor change it.
UpdateRun::Outcome UpdateRun::sendToProcedure(const PlannedStatement& planned, const Rows::Position& position,
                                              const VnUpdateMethod& method) {
  prepareRow(planned, position);
  ProcedureUpdate procedure(vantile_, method, position);
  sql_ = procedure.previewText();
  if (!isSendable(procedure.error())) return failed;

  const ConnectionState& connection = connectionOf(vantile_);
  if (previewSql(vantile_, VNQ_UPDATE, sqlKindOf(planned.kind), sql_) == VNR_SQL_STOP || connection.isUpdateCancelled)
    return stoppedByOwner;

  transaction_.beginProcedureCall();
  const bool isCalled = callForeign(vantile_, [&] { return procedure.call(*database_); });
  if (connection.isUpdateCancelled) return stoppedByOwner;
  if (!isCalled) return failed;
  if (database_->rowsAffected() <= 0) {
    database_->fail(dbRowChanged, message(Message::rowChanged));
    return failed;
  }

  for (auto& [column, value] : procedure.outputs()) addGeneratedValue(planned, column, std::move(value));
  return succeeded;
}

void UpdateRun::addGeneratedValue(const PlannedStatement& planned, int column, DbValue value) {
  sentRows_->setPrepared(column, cellOf(value));
  generatedValues_.push_back({planned, column, std::move(value)});
}

bool UpdateRun::isSendable(const std::string& error) {
  if (!error.empty()) database_->fail(dbFailed, error);
  return error.empty();
}

UpdateRun::Outcome UpdateRun::previewAndExecute(const PlannedStatement& planned) {
  const ConnectionState& connection = connectionOf(vantile_);
  const VnSqlKind kind = sqlKindOf(planned.kind);
  const std::string generatedSql = sql_;
  const int reply = previewSql(vantile_, VNQ_UPDATE, kind, sql_);
  if (reply == VNR_SQL_STOP || connection.isUpdateCancelled) return stoppedByOwner;
  if (!transaction_.checkNothingWasRolledBack()) return failed;
  // Any other nonzero reply skips the statement.
  if (reply != VNR_SQL_SEND) {
    prepareRowOfOwner(planned);
    return skippedByOwner;
  }

  correctUnsentKeys(planned);
  const bool isGenerated = sql_ == generatedSql;
  const bool isExecuted = execute(isGenerated);
  if (connection.isUpdateCancelled) return stoppedByOwner;
  if (!isExecuted || (kind != VNK_INSERT && !checkOneRowWasAffected(isGenerated))) return failed;
  return kind == VNK_DELETE || readGeneratedValues(planned) ? succeeded : failed;
}

// A statement that the owner has written runs as it is.
bool UpdateRun::execute(bool isGenerated) {
  const bool isExecuted = callForeign(vantile_, [&] { return isGenerated ? database_->runCounted(sql_) : database_->run(sql_); });

  // The function tsequal() fails where a comparison would find no row.
  constexpr int timestampChanged = 532;
  if (!isExecuted && database_->returnCode() == timestampChanged) database_->fail(dbRowChanged, std::string(database_->message()));
  return isExecuted;
}

// A statement that the owner has written may change several rows on purpose.
bool UpdateRun::checkOneRowWasAffected(bool isGenerated) {
  const long count = database_->rowsAffected();
  if (count == 1 || (count != 0 && !isGenerated)) return true;
  database_->fail(dbRowChanged, message(count == 0 ? Message::rowChanged : Message::keyNotUnique));
  return false;
}

// Returns whether the database has chosen a part of the row's key, so that nobody can find it.
bool UpdateRun::lacksKey(const Row& row) const {
  return std::ranges::any_of(builder_.keyColumns(), [&](int key) { return builder_.isKeyUnknown(row, key, row.cells()[key]); });
}

bool UpdateRun::readGeneratedValues(const PlannedStatement& planned) {
  // Every INSERT generates a new identity. One that the row already has is stale, for example from an update that was rolled back, and
  // may belong to another user's row by now.
  if (const int column = builder_.identityColumn(); column && planned.kind == PlannedStatement::insertRow) {
    DbValue identity = database_->fetchIdentity(builder_.tableName()).value_or(DbValue());
    if (database_->returnCode() != dbSuccess) return false;

    // The database counts in integers, whatever the type of the column is.
    const auto* const number = std::get_if<std::int64_t>(&identity);
    if (number && builder_.valueType(column) == VnValueType::decimal) identity = vm::Decimal{*number, 0};
    if (!std::holds_alternative<std::monostate>(identity)) addGeneratedValue(planned, column, identity);
  }
  if (!builder_.timestampColumn() || lacksKey(sentRows_->prepared())) return true;

  std::optional<std::string> timestamp;
  if (planned.kind == PlannedStatement::updateRow) timestamp = database_->newTimestamp();
  if (!timestamp) timestamp = selectTimestamp();
  if (timestamp) addGeneratedValue(planned, builder_.timestampColumn(), *timestamp);
  return timestamp.has_value();
}

// Returns nullopt after a database error.
std::optional<std::string> UpdateRun::selectTimestamp() {
  const RowStatement query = builder_.timestampQuery(sentRows_->prepared());
  if (!isSendable(query.error)) return std::nullopt;
  if (!callForeign(vantile_, [&] { return database_->prepare(query.sql) && database_->execute() && database_->fetch(); }))
    return std::nullopt;

  const auto* const text = std::get_if<std::string>(&database_->columns()[0].value);
  std::string timestamp = text ? *text : std::string();
  if (!database_->cancel()) return std::nullopt;
  return timestamp;
}

// The database has just inserted or updated the row, but only its other columns. An inserted row needs all its documents, even if it only
// replaces a row that had another key.
UpdateRun::Outcome UpdateRun::writeBlobs(const PlannedStatement& planned) {
  if (!blobs_ || sqlKindOf(planned.kind) == VNK_DELETE) return succeeded;

  bool hasWritten = false;
  for (const int column : blobs_->columns()) {
    // The owner may have removed the row while the previous statement was running.
    const auto position = locate(planned);
    if (!position) return succeeded;

    const Row& row = rowAt(*position);
    const std::optional<std::string_view> document = rows_->blob(row, column);
    if (!document || (planned.kind == PlannedStatement::updateRow && !rows_->isChanged(row, column))) continue;

    const Cell written = row.cells()[column];
    const Row& saved = sentRows_->prepared();
    const std::vector<Cell> values(saved.cells() + 1, saved.cells() + 1 + rows_->columnCount());

    // The server would write the document to another row, whose key really is null.
    if (lacksKey(saved)) {
      database_->fail(dbBlobNotWritten, message(Message::blobNotWritten));
      return failed;
    }
    const bool isWritten = callForeign(vantile_, [&] { return blobs_->write(*database_, column, values, *document); });
    if (connectionOf(vantile_).isUpdateCancelled) return stoppedByOwner;
    sql_ = blobs_->sql();
    if (!isWritten) return failed;
    sentRows_->setPrepared(column, written);
    hasWritten = true;
  }
  if (!hasWritten || !builder_.timestampColumn()) return succeeded;

  // Writing a document can change the row's timestamp once more.
  const std::optional<std::string> timestamp = selectTimestamp();
  if (timestamp) addGeneratedValue(planned, builder_.timestampColumn(), *timestamp);
  return timestamp ? succeeded : failed;
}

}  // namespace vn
