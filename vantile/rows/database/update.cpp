#include "vantile/rows/database/update.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <variant>
#include <vector>

#include "platform/support/transactionoutcome.h"
#include "platform/window/cursor.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/rows/database/blobsql.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/lostletters.h"
#include "vantile/rows/database/procedurecall.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/rowsql.h"
#include "vantile/rows/database/savedrow.h"
#include "vantile/rows/database/sentrows.h"
#include "vantile/rows/database/storedcolumns.h"
#include "vantile/rows/database/tablecolumns.h"
#include "vantile/rows/initialvalues.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

constexpr Rows::Buffer undeletedBuffers[] = {Rows::primary, Rows::filtered};

// The update table of a Vantile that has only update methods gets this name at its first update.
constexpr std::string_view procedureTableName = "Procedure";

// These say that the changes of an update may be saved or not.
constexpr Message outcomeNotKnownYet = Message(311);
constexpr Message outcomeNeverKnown = Message(312);

bool isUpdatable(const VnInstance& vantile) { return vantile.table && vantile.table->isUpdatable(); }

// Returns null if a generated statement does this kind of work.
const VnUpdateMethod* procedureFor(const VnTable& table, VnSqlKind kind) {
  const VnUpdateMethod& method = kind == VNK_INSERT ? table.insertMethod : kind == VNK_UPDATE ? table.updateMethod : table.deleteMethod;
  return method.type == MethodType::procedure && !method.name.empty() ? &method : nullptr;
}

// Returns whether the procedure gets the current value of the column, or returns a new one.
bool hasCurrentValue(const VnUpdateMethod& method, int column) {
  return std::ranges::any_of(method.arguments, [&](const VnUpdateArgument& argument) {
    return argument.kind == VnUpdateArgument::Kind::column && argument.column == column &&
           argument.version == VnUpdateArgument::Version::current;
  });
}

// A statement that an update is going to send. Its text is built only when its turn comes, from the values that the row has then.
struct PlannedStatement {
  enum Kind {
    deleteRow,
    // With "updatekeyinplace=no", a row whose key has changed is deleted under its old key and then inserted.
    deleteOldKey,
    insertRow,
    updateRow
  };

  Kind kind;
  TrackedRow row;
};

VnSqlKind sqlKindOf(PlannedStatement::Kind kind) {
  if (kind == PlannedStatement::insertRow) return VNK_INSERT;
  return kind == PlannedStatement::updateRow ? VNK_UPDATE : VNK_DELETE;
}

// A definition can ask for a row with a new key to be deleted and inserted again.
bool asksForReinsertion(const VnTable& table, const Row& row) {
  return !table.updateKeyInPlace && !row.hasFlag(Row::isNew) && row.hasFlag(Row::keyChanged);
}

using RowCondition = std::function<bool(const Row& row)>;

// Equal keys have equal texts.
std::string keyText(const VnTable& table, const Rows& rows, const Row& row, bool isOriginal) {
  std::string text;
  for (int column = 1; column <= int(table.columns.size()); column++) {
    const VnColumn& properties = table.columns[std::size_t(column) - 1];
    if (!properties.key) continue;
    const Cell& value = isOriginal ? rows.original(row, column) : row.cells()[column];
    text += value.isNull() ? "\n" : "\n=" + rawText(value, properties.type.type);
  }
  return text;
}

// Lets a row that gives up its key go before the one that takes it, so that rows can be numbered anew. If two rows exchange their keys, the
// database refuses the first of them.
std::vector<PlannedStatement> withFreedKeysFirst(const VnTable& table, const Rows& rows, std::vector<PlannedStatement> plan) {
  const auto rowOf = [&](const PlannedStatement& planned) -> const Row& {
    const Rows::Position position = *planned.row.locate(rows);
    return rows.row(position.index, position.buffer);
  };
  const auto freesKey = [&](const PlannedStatement& planned) {
    return planned.kind == PlannedStatement::updateRow && rowOf(planned).hasFlag(Row::keyChanged);
  };

  std::unordered_map<std::string, std::size_t> freedKeys;
  for (std::size_t i = 0; i < plan.size(); i++)
    if (freesKey(plan[i])) freedKeys.emplace(keyText(table, rows, rowOf(plan[i]), /*isOriginal=*/true), i);
  if (freedKeys.empty()) return plan;

  std::vector<PlannedStatement> ordered;
  std::vector<bool> isOrdered(plan.size());
  for (std::size_t i = 0; i < plan.size(); i++) {
    std::vector<std::size_t> chain;
    for (std::size_t next = i; !isOrdered[next];) {
      isOrdered[next] = true;
      chain.push_back(next);
      if (plan[next].kind != PlannedStatement::insertRow && !freesKey(plan[next])) break;
      const auto holder = freedKeys.find(keyText(table, rows, rowOf(plan[next]), /*isOriginal=*/false));
      if (holder != freedKeys.end()) next = holder->second;
    }
    for (; !chain.empty(); chain.pop_back()) ordered.push_back(plan[chain.back()]);
  }
  return ordered;
}

// Returns the statements in the order of sending: all deletions, then the insertions and updates in the order of the rows, unless one needs
// the key of another.
std::vector<PlannedStatement> planUpdate(const VnTable& table, const Rows& rows, const RowCondition& needsReinsertion) {
  std::vector<PlannedStatement> plan;
  const auto add = [&](PlannedStatement::Kind kind, Rows::Buffer buffer, long index) {
    plan.push_back({kind, TrackedRow(rows, index, buffer)});
  };

  for (long index = 0; index < rows.count(Rows::deleted); index++)
    if (!rows.row(index, Rows::deleted).hasFlag(Row::isNew)) add(PlannedStatement::deleteRow, Rows::deleted, index);

  for (const Rows::Buffer buffer : undeletedBuffers)
    for (long index = 0; index < rows.count(buffer); index++)
      if (needsReinsertion(rows.row(index, buffer))) add(PlannedStatement::deleteOldKey, buffer, index);

  for (const Rows::Buffer buffer : undeletedBuffers) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      if (!row.hasFlag(Row::modified)) continue;
      add(row.hasFlag(Row::isNew) || needsReinsertion(row) ? PlannedStatement::insertRow : PlannedStatement::updateRow, buffer, index);
    }
  }
  return withFreedKeysFirst(table, rows, std::move(plan));
}

// Names what an update writes to. The owner can change the definition and the connection between two updates, in order to save the same
// rows in several places.
std::string targetOf(const VnTable& table, Transaction& database) {
  std::string target = database.block().serverName + '\n' + database.block().database + '\n' + table.updateTable;
  for (const VnUpdateMethod* method : {&table.insertMethod, &table.updateMethod, &table.deleteMethod}) target += '\n' + method->name;
  for (const VnColumn& column : table.columns) target += '\n' + (column.update ? column.dbName : "");
  return target;
}

// Finds out on a new connection whether the transaction of an earlier update has been committed. A transaction is stored as a whole, but
// others may have changed, deleted or inserted the same rows since.
class OutcomeSearch {
 public:
  using TransactionOutcome = platform::TransactionOutcome;

  OutcomeSearch(VnInstance& vantile, Transaction& database, SentRows& sentRows)
      : rows_(viewOf(vantile).rows), sentRows_(sentRows), builder_(*vantile.table, database), reader_(vantile, database, builder_) {}

  // Returns `unknown` if nothing tells, and nullopt if the database cannot be asked. The changes count as committed only if the database
  // has every row as it was sent: others may have made the same change, or entered the same row, to which some servers then give the number
  // of one that was rolled back. A single row that has not been stored is enough to send the changes again, unless a new row is found by
  // the key that the database has given to it. After a commit, the sent rows get what others have changed in them since.
  std::optional<TransactionOutcome> run() {
    bool isAnyStored = false;
    bool isAnyMissing = false;
    bool isAnyReplaced = false;
    bool isGivenKeyFound = false;
    for (const Rows::Buffer buffer : Rows::allBuffers) {
      for (long index = 0; index < rows_->count(buffer); index++) {
        const Row& row = rows_->row(index, buffer);
        const Finding finding = examine(row);
        if (reader_.hasFailed()) return std::nullopt;

        isAnyStored |= finding == stored;
        isAnyMissing |= finding == notStored;
        isAnyReplaced |= finding == replaced;
        isGivenKeyFound |= finding == stored && hasGivenKey(row);
      }
    }
    if (isAnyMissing && !isGivenKeyFound) return TransactionOutcome::rolledBack;
    if (!isAnyStored || isAnyMissing || isAnyReplaced) return TransactionOutcome::unknown;
    return readChangedRows() ? std::optional(TransactionOutcome::committed) : std::nullopt;
  }

 private:
  enum Finding {
    // The row was not sent or does not tell.
    nothing,
    stored,
    notStored,
    // The database has neither what was sent nor what was there before.
    replaced
  };

  // Returns whether the database has chosen the key of a new row, or a part of it.
  bool hasGivenKey(const Row& row) const {
    return row.hasFlag(Row::isNew) && std::ranges::any_of(builder_.keyColumns(), [&](int column) {
             return column == builder_.identityColumn() || row.cells()[column].isNull();
           });
  }

  Finding examine(const Row& row) {
    if (sentRows_.hasDeleted(row)) return reader_.findOriginal(*rows_, row) ? notStored : stored;

    const Row* const sent = sentRows_.find(row);
    if (!sent || !reader_.knowsKeyOf(*sent) || reader_.lacksKey(*sent)) return nothing;

    const bool hasNewKey = row.hasFlag(Row::isNew) || hasOtherKey(row, *sent);
    if (!reader_.read(*sent)) {
      if (!hasNewKey) return replaced;
      return reader_.hasFoundSeveral() ? nothing : notStored;
    }
    if (std::ranges::any_of(reader_.items(), [&](const SavedItem& item) { return !isAsSent(item, *sent); })) changedRows_.insert(row.id());
    if (row.hasFlag(Row::isNew)) return isNewRowRecognised(row, *sent) ? stored : replaced;

    // Under its old key, the row also has values that were not sent. Others may have changed them since.
    bool hasSentValues = true;
    bool hasOriginalValues = true;
    bool isChanged = false;
    for (const SavedItem& item : reader_.items()) {
      const VnValueType type = builder_.valueType(item.column);
      const Cell& original = rows_->original(row, item.column);
      if (!hasNewKey && cellsEqual(sent->cells()[item.column], original, type)) continue;
      isChanged = true;
      hasSentValues = hasSentValues && isAsSent(item, *sent);
      hasOriginalValues = hasOriginalValues && cellsEqual(item.value, original, type);
    }
    if (!isChanged) return nothing;
    if (hasSentValues) return stored;
    return hasNewKey || hasOriginalValues ? notStored : replaced;
  }

  bool isAsSent(const SavedItem& item, const Row& sent) const {
    return cellsEqual(item.value, sent.cells()[item.column], builder_.valueType(item.column));
  }

  // Returns whether the row that has just been read by its key is the new one, and not that of another user, who may have typed the same
  // key. After a rollback, some servers also give the same number to the next row. So all its values must be those that were sent, or that
  // the database has put in their place.
  bool isNewRowRecognised(const Row& row, const Row& sent) const {
    return hasGivenGuid(row, sent) || std::ranges::all_of(reader_.items(), [&](const SavedItem& item) {
             return builder_.isKey(item.column) || !builder_.isInserted(item.column) || isAsSent(item, sent);
           });
  }

  // No two rows get the same GUID, such as 6F9619FF-8B86-D011-B42D-00C04FC964FF.
  bool hasGivenGuid(const Row& row, const Row& sent) const {
    constexpr std::size_t guidLength = 36;
    return std::ranges::any_of(builder_.keyColumns(), [&](int column) {
      const bool isGivenText = builder_.valueType(column) == VnValueType::character && row.cells()[column].isNull();
      return isGivenText && sent.cells()[column].text().size() == guidLength;
    });
  }

  bool hasOtherKey(const Row& row, const Row& sent) const {
    return std::ranges::any_of(builder_.keyColumns(), [&](int column) {
      return !cellsEqual(sent.cells()[column], rows_->original(row, column), builder_.valueType(column));
    });
  }

  // Returns false if the database cannot be asked any more.
  bool readChangedRows() {
    for (const Rows::Buffer buffer : Rows::allBuffers) {
      for (long index = 0; index < rows_->count(buffer); index++) {
        const Row& row = rows_->row(index, buffer);
        if (!changedRows_.contains(row.id())) continue;

        reader_.read(*sentRows_.find(row));
        if (reader_.hasFailed()) return false;
        for (const SavedItem& item : reader_.items())
          if (!isAsSent(item, *sentRows_.find(row))) sentRows_.correct(row, item.column, item.value);
      }
    }
    return true;
  }

  const std::shared_ptr<Rows> rows_;
  SentRows& sentRows_;
  const RowSqlBuilder builder_;
  SavedRowReader reader_;

  // The rows in which the database has other values than those that it had after the update.
  std::unordered_set<RowId> changedRows_;
};

// Finds out what has become of an update whose COMMIT has got no answer. If its changes are saved, the rows count as unmodified afterwards.
// Returns `unknown` if nothing tells, and nullopt after reporting that the database cannot be asked.
std::optional<platform::TransactionOutcome> settleUpdate(VnInstance& vantile, Transaction& database, SentRows& sentRows) {
  const std::optional<platform::TransactionOutcome> outcome = OutcomeSearch(vantile, database, sentRows).run();
  if (outcome) {
    sentRows.setOutcome(std::make_shared<platform::TransactionOutcome>(*outcome));
    if (sentRows.isFinal()) acceptCommittedUpdate(vantile);
    return outcome;
  }

  // Without the right to read the table, for example, nothing will ever tell.
  if (callForeign(vantile, [&] { return database.run("SELECT 1"); })) return platform::TransactionOutcome::unknown;
  reportDatabaseError(vantile, database.returnCode(), message(outcomeNotKnownYet, {database.message()}), /*sql=*/"");
  return std::nullopt;
}

// Returns whether the changes of an update can be sent once more although the database may have them already. An UPDATE or DELETE does not
// find its row then, but a new row would be stored twice, and nobody knows what a procedure does.
bool canBeSentTwice(VnInstance& vantile, const SentRows& sentRows) {
  const VnTable& table = *vantile.table;
  if (procedureFor(table, VNK_INSERT) || procedureFor(table, VNK_UPDATE) || procedureFor(table, VNK_DELETE)) return false;

  const Rows& rows = *viewOf(vantile).rows;
  for (const Rows::Buffer buffer : Rows::allBuffers)
    for (long index = 0; index < rows.count(buffer); index++)
      if (rows.row(index, buffer).hasFlag(Row::isNew) && sentRows.find(rows.row(index, buffer))) return false;
  return true;
}

// What an earlier update has stored for good counts as saved, even if the owner has not said so. To send it once more would fail, because
// the database no longer has the original values, or store a new row twice. Returns false after reporting that nobody knows whether that
// would happen. `foundCounts` gets the numbers of the rows that nobody knew to be saved until now.
bool acceptEarlierUpdate(VnInstance& vantile, Transaction& database, std::string_view target, RowCounts& foundCounts) {
  const std::shared_ptr<SentRows> sentRows = uncommittedRowsOf(vantile);
  if (!sentRows || !sentRows->describes(viewOf(vantile).rows) || sentRows->target() != target) return true;

  if (sentRows->isFinal()) acceptCommittedUpdate(vantile);
  if (!sentRows->isInDoubt()) return true;

  const std::optional<platform::TransactionOutcome> outcome = settleUpdate(vantile, database, *sentRows);
  if (!outcome) return false;
  if (*outcome == platform::TransactionOutcome::committed) foundCounts = sentRows->counts();
  if (*outcome != platform::TransactionOutcome::unknown || canBeSentTwice(vantile, *sentRows)) return true;
  reportDatabaseError(vantile, VNE_FAILED, message(outcomeNeverKnown), /*sql=*/"");
  return false;
}

// Marks the rows as unmodified that were sent, and shows what the database has stored instead of their values.
void acceptSentRows(VnInstance& vantile, SentRows& sentRows) {
  for (const auto& [row, column] : sentRows.acceptChanges(*vantile.table)) {
    const std::optional<long> index = row.find(*viewOf(vantile).rows);
    if (index) notifyRowsListeners(vantile, [&](RowsListener& listener) { listener.cellChanged(*index, column); });
  }
}

// The state of one update.
class UpdateRun {
 public:
  UpdateRun(VnInstance& vantile, DatabaseHandle database, std::string target)
      : vantile_(vantile),
        database_(std::move(database)),
        rows_(viewOf(vantile).rows),
        builder_(*vantile.table, *database_),
        savedRow_(vantile, *database_, builder_),
        blobs_(blobAccessFor(vantile, *database_)),
        textLimit_(textLimitOf(*database_)),
        hadChanges_(hasUncommittedChanges(vantile)),
        sentRows_(std::make_shared<SentRows>(rows_, *vantile.table, std::move(target))),
        storedByOwner_(std::make_shared<StoredColumns>(*rows_)) {
    rows_->addListener(storedByOwner_);
    const std::shared_ptr<SentRows> previous = std::exchange(uncommittedRowsOf(vantile), sentRows_);
    if (previous && previous->describes(rows_)) previousUpdate_ = previous;
    sentRows_->setPrevious(previousUpdate_);
  }

  UpdateRun(const UpdateRun&) = delete;

  // The Vantile may be destroyed while a row is being sent. What has been sent of it stays.
  ~UpdateRun() { endRowTransaction(stoppedByOwner); }

  // Sends all statements, in a transaction of their own if the connection is the Vantile's. Returns false after reporting a failure. The
  // sent rows are in doubt then if the connection was lost during the COMMIT.
  bool sendChanges() {
    if (database_.isOwned() && !database_->begin()) {
      reportDatabaseError(vantile_, database_->returnCode(), message(Message::transactionError, {database_->message()}), "");
      return false;
    }

    const Outcome outcome = sendPlannedStatements();
    if (outcome == succeeded && (!database_.isOwned() || database_->commit())) return true;

    // The database's code and text must be read first, because cancelling resets them.
    const int code = database_->returnCode();
    const std::string text = message(hasStoredChanges() ? Message::twoTexts : Message::noChangesMade, {database_->message(), sql_});
    database_->cancel();
    if (database_.isOwned()) database_->rollback();
    if (savepoint_) callForeign(vantile_, [&] { database_->rollbackTo(*savepoint_); });

    // Nobody knows yet whether a COMMIT without an answer has saved the changes. The next update finds out with the help of what was sent.
    if (outcome == succeeded && transaction_ && *transaction_ == platform::TransactionOutcome::unknown) {
      sentRows_->setOutcome(transaction_);
    } else {
      clearSentFlags();
      rows_->forgetInsertions();
    }
    if (outcome != stoppedByOwner) {
      const RollbackBeforeMessage rollback(vantile_, hadChanges_);
      reportDatabaseError(vantile_, code, text, sql_);
    }
    return false;
  }

  // Identities and outputs go into the rows only after all statements have succeeded, so that a failed update leaves the rows unchanged.
  void storeGeneratedValues() {
    for (const GeneratedValue& generated : generatedValues_) {
      const auto position = locate(generated.statement);
      if (!position) continue;

      // A key that the database has returned is no change of the key, for which a repeated update would delete the row.
      const unsigned oldFlags = rowAt(*position).flags();
      rows_->set(position->index, generated.column, cellOf(generated.value), position->buffer);
      for (const Row::Flag flag : {Row::sent, Row::keyChanged}) rows_->setFlag(position->index, flag, oldFlags & flag, position->buffer);
    }
  }

  // Returns what was sent. After a success, the caller accepts the changes at once or when the transaction has been committed.
  std::shared_ptr<SentRows> sentRows() const { return sentRows_; }

  // Returns null if what the previous update has sent is no longer in the database, or has already been accepted.
  std::shared_ptr<SentRows> previousUpdate() const { return previousUpdate_; }

  void displayGeneratedValues() {
    for (const GeneratedValue& generated : generatedValues_) {
      // The owner may have made the Vantile display other rows.
      const std::optional<long> row = generated.statement.row.find(*viewOf(vantile_).rows);
      if (row) notifyRowsListeners(vantile_, [&](RowsListener& listener) { listener.cellChanged(*row, generated.column); });
    }
  }

  const RowCounts& counts() const { return counts_; }

 private:
  enum Outcome { succeeded, skippedByOwner, hadNothingToInsert, failed, stoppedByOwner };

  static bool endsUpdate(Outcome outcome) { return outcome == failed || outcome == stoppedByOwner; }

  struct GeneratedValue {
    PlannedStatement statement;
    int column;
    DbValue value;
  };

  const Row& rowAt(const Rows::Position& position) const { return rows_->row(position.index, position.buffer); }

  // Returns where the statement's row is now, or nullopt if the owner has deleted it or taken it back from the delete buffer.
  std::optional<Rows::Position> locate(const PlannedStatement& planned) const {
    const auto position = planned.row.locate(*rows_);
    const bool isDeleted = position && position->buffer == Rows::deleted;
    return isDeleted == (planned.kind == PlannedStatement::deleteRow) ? position : std::nullopt;
  }

  // Rows that an earlier update has saved keep their flag, because a partner may not have heard of them yet.
  void clearSentFlags() {
    for (const Rows::Buffer buffer : Rows::allBuffers) {
      for (long index = 0; index < rows_->count(buffer); index++) {
        const Row& row = rows_->row(index, buffer);
        const bool isPending = buffer == Rows::deleted || row.hasFlag(Row::modified);
        if (isPending && row.hasFlag(Row::sent)) rows_->setFlag(index, Row::sent, false, buffer);
      }
    }
  }

  // Returns whether the database keeps changes of this update, or may do so, although it has failed. Without a transaction it keeps each
  // that succeeds, even if the connection is lost before the answer. A procedure may have committed the transaction.
  bool hasStoredChanges() const {
    using enum platform::TransactionOutcome;
    if (transaction_) return *transaction_ == committed || *transaction_ == unknown;
    const bool isInDoubt = !isRowUndone_ && database_->isInAutoCommit() && database_->returnCode() == dbConnectionLost;
    return isInDoubt || counts_.inserted + counts_.updated + counts_.deleted > 0;
  }

  // An INSERT cannot give a row back what the definition or its cells do not know of it, nor what others have changed in columns that the
  // DELETE does not compare. Such a row is updated in place.
  bool needsReinsertion(const Row& row) {
    if (!asksForReinsertion(*vantile_.table, row)) return false;
    const bool callsProcedure = procedureFor(*vantile_.table, VNK_INSERT) || procedureFor(*vantile_.table, VNK_DELETE);
    return callsProcedure || (insertsAllColumns_ && builder_.canBeInsertedAgain(*rows_, row) && !hasCorrectedTexts(row));
  }

  // Returns whether others may have changed texts of the row in a way that the DELETE does not notice, because the server takes capitals
  // and small letters for equal, or ignores blanks at the end. All calls for a row return the same, so that it is not deleted without being
  // inserted again.
  bool hasCorrectedTexts(const Row& row) {
    // A timestamp notices every change.
    if (builder_.timestampColumn()) return false;

    const auto [known, isFirstCall] = rowsWithCorrectedTexts_.try_emplace(row.id(), false);
    if (!isFirstCall) return known->second;

    std::vector<int> texts;
    for (const int column : builder_.ownColumns()) {
      const bool isText = builder_.valueType(column) == VnValueType::character && !rows_->original(row, column).isNull();
      if (isText && builder_.isWritable(column) && !rows_->isChanged(row, column)) texts.push_back(column);
    }
    if (texts.empty()) return false;

    SavedRowReader reader(vantile_, *database_, builder_);
    known->second = !reader.readOriginal(*rows_, row, texts) || std::ranges::any_of(reader.items(), [&](const SavedItem& item) {
      return !cellsEqual(item.value, rows_->original(row, item.column), VnValueType::character);
    });
    return known->second;
  }

  // Returns whether the INSERT of a row writes every column that the table has.
  bool findWhetherAllColumnsAreInserted() {
    const auto columns = callForeign(vantile_, [&] { return describeUpdateTable(*database_, builder_); });
    const auto isInserted = [&](const DbColumnInfo& column) {
      return column.valueType == DbValueType::timestamp || builder_.inserts(database_->qualifyName(column.name));
    };
    return !columns.empty() && std::ranges::all_of(columns, isInserted);
  }

  // The owner can end the transaction while it looks at a statement. What had been sent before must not count as saved then.
  bool checkNothingWasRolledBack() {
    const auto isRolledBack = [](const std::shared_ptr<const platform::TransactionOutcome>& outcome) {
      return outcome && *outcome == platform::TransactionOutcome::rolledBack;
    };
    if (!isRolledBack(transaction_) && !isRolledBack(firstTransaction_)) return true;
    database_->fail(dbFailed, message(Message::rolledBackDuringUpdate));
    return false;
  }

  Outcome sendPlannedStatements() {
    clearSentFlags();
    rows_->forgetInsertions();
    const auto hasNewKey = [&](Rows::Buffer buffer) {
      for (long index = 0; index < rows_->count(buffer); index++)
        if (asksForReinsertion(*vantile_.table, rows_->row(index, buffer))) return true;
      return false;
    };
    if (std::ranges::any_of(undeletedBuffers, hasNewKey)) insertsAllColumns_ = findWhetherAllColumnsAreInserted();

    std::vector<PlannedStatement> plan = planUpdate(*vantile_.table, *rows_, [&](const Row& row) { return needsReinsertion(row); });
    if (!plan.empty() && !database_.isOwned()) savepoint_ = callForeign(vantile_, [&] { return database_->setSavepoint(); });
    firstTransaction_ = database_->outcome();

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
    return checkNothingWasRolledBack() ? succeeded : failed;
  }

  RowStatement buildStatement(PlannedStatement::Kind kind, const Row& row) const {
    if (kind == PlannedStatement::insertRow) return builder_.insertStatement(row);

    const Cell timestamp = timestampOf(row);
    return kind == PlannedStatement::updateRow ? builder_.updateStatement(*rows_, row, timestamp)
                                               : builder_.deleteStatement(*rows_, row, timestamp);
  }

  // Returns the timestamp that the row has in the database. It comes from the previous update, unless that has been rolled back, or from
  // `checkStoredRow`.
  Cell timestampOf(const Row& row) const {
    const int column = builder_.timestampColumn();
    if (!column) return {};
    if (!timestampOfStoredRow_.empty()) return Cell::text(timestampOfStoredRow_);
    const Row* const sent = previousUpdate_ ? previousUpdate_->find(row) : nullptr;
    return (sent ? *sent : row).cells()[column];
  }

  // Returns whether saving the row sends the item in the column to the database.
  bool isSent(int column, const PlannedStatement& planned, const Row& row, const VnUpdateMethod* method) const {
    if (planned.kind != PlannedStatement::updateRow) return builder_.isWritable(column);
    return method ? hasCurrentValue(*method, column) : builder_.isWritable(column) && rows_->isChanged(row, column);
  }

  // Returns whether the retrieve may have fetched only the beginning of the text, so that saving the item would delete the rest. A null is
  // saved, because nobody takes it for the whole text.
  bool isCut(int column, const Row& row) const {
    const Cell& original = rows_->original(row, column);
    return holdsLongTexts(vantile_.table->columns[std::size_t(column) - 1]) && !row.cells()[column].isNull() && !original.isNull() &&
           std::ssize(original.text()) == *textLimit_;
  }

  // Returns a message for the user if saving the row would shorten a text in the database, and otherwise an empty text.
  std::string findLostText(const PlannedStatement& planned, const Row& row, const VnUpdateMethod* method) const {
    if (!textLimit_ || planned.kind == PlannedStatement::deleteRow || row.hasFlag(Row::isNew)) return {};
    for (const int column : databaseColumns(*vantile_.table))
      if (isSent(column, planned, row, method) && isCut(column, row))
        return message(Message::textWasCut, {*textLimit_, vantile_.table->columns[std::size_t(column) - 1].name});
    return {};
  }

  // Returns a message for the user if the server could take the day of a date for the month, and otherwise an empty text. Only dates with a
  // time zone are texts, which are sent as they were typed.
  std::string findUnclearDate(const PlannedStatement& planned, const Row& row, const VnUpdateMethod* method) {
    if (planned.kind == PlannedStatement::deleteRow || vantile_.table->updateTable == procedureTableName) return {};

    std::vector<int> unclear;
    for (const int column : builder_.ownColumns()) {
      const Cell& value = row.cells()[column];
      const bool isText = builder_.valueType(column) == VnValueType::character && !value.isNull();
      if (isText && isSent(column, planned, row, method) && beginsWithUnclearDate(value.text())) unclear.push_back(column);
    }
    if (unclear.empty()) return {};

    if (!datesWithZone_) datesWithZone_ = callForeign(vantile_, [&] { return findDatesWithZone(*database_, builder_); });
    const auto date = std::ranges::find_first_of(unclear, *datesWithZone_);
    return date == unclear.end() ? "" : message(Message::unclearDate, {builder_.columnName(*date)});
  }

  Outcome sendRow(const PlannedStatement& planned, const Rows::Position& position) {
    ConnectionState& connection = connectionOf(vantile_);
    connection.buffer = position.buffer;
    connection.row = position.index + 1;

    const RowId id = rowAt(position).id();
    const bool isNew = rowAt(position).hasFlag(Row::isNew);
    const VnUpdateMethod* const method = procedureFor(*vantile_.table, sqlKindOf(planned.kind));
    sql_.clear();
    if (!isSendable(findLostText(planned, rowAt(position), method))) return failed;
    if (!isSendable(findUnclearDate(planned, rowAt(position), method))) return failed;

    const bool changesOldRow = !isNew && planned.kind != PlannedStatement::insertRow;
    if (changesOldRow && !checkStoredRow(rowAt(position))) return failed;

    // Without an update table, only the procedures know where the row is.
    const bool hasOldKey = changesOldRow && vantile_.table->updateTable != procedureTableName;
    if (hasOldKey && !checkKeyHasItsLetters(vantile_, *database_, builder_, *rows_, rowAt(position))) return failed;

    const Outcome sent = method ? sendToProcedure(planned, position, *method) : sendStatement(planned, position);
    const bool isKeyRead = sent == succeeded && !method && readChosenKey(planned);
    Outcome written = endsUpdate(sent) ? sent : connection.isUpdateCancelled ? stoppedByOwner : writeBlobs(planned, isKeyRead);
    if (sent == succeeded && written == succeeded)
      written = method ? readRowOfProcedure(planned, *method) : readSavedRow(planned, isKeyRead);
    if (sent == skippedByOwner && written == succeeded) written = readTimestampOfOwner(planned);
    if (!endRowTransaction(written)) return failed;
    if (endsUpdate(written)) return written;
    if (sent == hadNothingToInsert) return leaveNew(planned);
    confirm(planned, id, sent);

    // A row that is deleted and inserted because of its key counts once, as updated.
    if (planned.kind == PlannedStatement::deleteRow)
      counts_.deleted++;
    else if (planned.kind != PlannedStatement::deleteOldKey)
      (isNew ? counts_.inserted : counts_.updated)++;
    transaction_ = database_->outcome();
    return succeeded;
  }

  // A row that was new when it was stored in a file may have been saved since, or another row may have got its key. Only the values tell.
  bool checkStoredRow(const Row& row) {
    timestampOfStoredRow_.clear();
    const bool wasSentBefore = previousUpdate_ && previousUpdate_->find(row);
    if (!row.hasFlag(Row::wasStoredAsNew) || wasSentBefore) return true;

    const std::string missing = builder_.storedRowMissing([&](int column) { return rows_->original(row, column); });
    const bool isInUpdateTable = vantile_.table->updateTable != procedureTableName;
    const RowStatement query = builder_.storedRowQuery(*rows_, row);
    if (!isSendable(isInUpdateTable ? query.error : missing)) return false;
    if (!savedRow_.readStored(query)) return !savedRow_.hasFailed() && isSendable(missing);

    const auto timestamp = std::ranges::find(savedRow_.items(), builder_.timestampColumn(), &SavedItem::column);
    if (timestamp != savedRow_.items().end()) timestampOfStoredRow_ = timestamp->value.text();
    return true;
  }

  // Without a transaction, a statement that meets several rows could not be undone. Another user could also change the row before it has
  // been read again, and the next update would take that change for its own. Such a row gets a transaction of its own.
  bool beginRowTransaction() {
    if (!database_->beginUnlessAutoCommit() || database_->outcome()) return true;
    hasRowTransaction_ = database_->begin();
    return hasRowTransaction_;
  }

  // Returns false if the row's changes could not be committed.
  bool endRowTransaction(Outcome outcome) {
    if (!std::exchange(hasRowTransaction_, false)) return true;
    if (outcome != failed) return database_->commit();

    const int code = database_->returnCode();
    std::string text = database_->message();
    database_->cancel();
    database_->rollback();
    database_->fail(code, std::move(text));
    isRowUndone_ = true;
    return true;
  }

  // A row without values is inserted by the first update that finds some.
  Outcome leaveNew(const PlannedStatement& planned) {
    const auto position = locate(planned);
    if (position && rowAt(*position).hasFlag(Row::isNew)) rows_->setFlag(position->index, Row::modified, false, position->buffer);
    return succeeded;
  }

  void confirm(const PlannedStatement& planned, RowId id, Outcome outcome) {
    if (sqlKindOf(planned.kind) == VNK_DELETE) return sentRows_->confirmDeletion(id);

    // An owner that skips an INSERT has usually sent its own, but not if it has removed the row.
    const bool isAbandoned = outcome == skippedByOwner && planned.kind == PlannedStatement::insertRow && !locate(planned);
    if (!isAbandoned) sentRows_->confirm(id);
  }

  // The flag is set before the owner is notified, so that it is cleared again if the owner changes the row.
  void prepareRow(const PlannedStatement& planned, const Rows::Position& position) {
    sentRows_->prepare(rowAt(position));
    sentRows_->setHasUnsentNulls(planned.kind == PlannedStatement::insertRow || rowAt(position).hasFlag(Row::hasUnsentNulls));
    if (rowAt(position).hasFlag(Row::isNew)) rows_->setFlag(position.index, Row::inserted, true, position.buffer);
    rows_->setFlag(position.index, Row::sent, true, position.buffer);
  }

  bool isKeyOrIdentity(int column) const { return builder_.isKey(column) || column == builder_.identityColumn(); }

  // The database keeps or chooses the keys and the identity that the statement does not write.
  void correctUnsentKeys(const PlannedStatement& planned) {
    const auto position = locate(planned);
    if (!position || sqlKindOf(planned.kind) == VNK_DELETE) return;

    const Row& row = rowAt(*position);
    const bool isInsertion = planned.kind == PlannedStatement::insertRow;
    for (int column = 1; column <= rows_->columnCount(); column++) {
      if (!isKeyOrIdentity(column) || (isInsertion ? builder_.isInserted(column) : builder_.isWritable(column))) continue;
      const Cell kept = isInsertion ? Cell() : rows_->original(row, column);
      if (!cellsEqual(kept, sentRows_->prepared().cells()[column], builder_.valueType(column))) sentRows_->correctPrepared(column, kept);
    }
  }

  // The owner knows the key of a row that it has written with a statement of its own, and tells it by storing it in the row.
  void prepareKeyOfOwner(const PlannedStatement& planned) {
    const auto position = locate(planned);
    if (!position) return;
    for (int column = 1; column <= rows_->columnCount(); column++)
      if (isKeyOrIdentity(column) && storedByOwner_->contains(column)) sentRows_->setPrepared(column, rowAt(*position).cells()[column]);
  }

  // An owner that leaves a statement out has saved the row itself, together with what it has stored there meanwhile.
  void prepareRowOfOwner(const PlannedStatement& planned) {
    const auto position = locate(planned);
    if (!position || sqlKindOf(planned.kind) == VNK_DELETE) return;

    prepareRow(planned, *position);
    correctUnsentKeys(planned);
    prepareKeyOfOwner(planned);
  }

  // Returns whether the owner has stored a key in the row, and the database has a row with that key. If it did not have one before the
  // owner's statement, that is the row which this has written.
  bool findKeyOfOwner(const PlannedStatement& planned) {
    const auto position = locate(planned);
    const auto isStored = [&](int column) { return storedByOwner_->contains(column); };
    return position && std::ranges::any_of(builder_.keyColumns(), isStored) && savedRow_.read(rowAt(*position));
  }

  // Returns whether the prepared key is not the one that the row had before.
  bool changesKey(const PlannedStatement& planned) const {
    const auto position = locate(planned);
    return position && std::ranges::any_of(builder_.keyColumns(), [&](int column) {
             return !cellsEqual(sentRows_->prepared().cells()[column], rows_->original(rowAt(*position), column),
                                builder_.valueType(column));
           });
  }

  // Returns the values of the row that has the prepared key in the database, or an empty text if there is none.
  std::string readHolderOfKey() {
    std::string values;
    if (!savedRow_.read(sentRows_->prepared())) return values;
    for (const auto& [column, value] : savedRow_.items())
      values += value.isNull() ? "\n" : "\n=" + rawText(value, builder_.valueType(column));
    return values;
  }

  // An UPDATE that the owner has written may give the row another key than the one that was typed. `formerHolder` is what `readHolderOfKey`
  // returned before it. If that is still true, the row is elsewhere, and nobody knows where.
  void forgetKeyUnlessTaken(const std::string& formerHolder) {
    const std::string holder = readHolderOfKey();
    if (holder != formerHolder || (holder.empty() && !savedRow_.isKeyMissing())) return;
    forgetKey();
    sentRows_->setHasUnsentNulls(true);
  }

  Outcome sendStatement(const PlannedStatement& planned, const Rows::Position& position) {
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

  // Returns a message for the user if the procedure would take a number that was typed, or copied from another row, for that of the row.
  std::string findWrongKey(const Row& row, const VnUpdateMethod& method) const {
    for (const VnUpdateArgument& argument : method.arguments) {
      if (argument.kind != VnUpdateArgument::Kind::column || argument.column == 0) continue;
      const Cell& value = rows_->original(row, argument.column);
      if (!value.isNull() && builder_.isKeyUnknown(row, argument.column, value))
        return message(Message::newRowNotFound, {builder_.columnName(argument.column)});
    }
    return {};
  }

  // The owner can stop the update in the preview, but can neither skip the call nor change it.
  Outcome sendToProcedure(const PlannedStatement& planned, const Rows::Position& position, const VnUpdateMethod& method) {
    if (!isSendable(findWrongKey(rowAt(position), method))) return failed;
    prepareRow(planned, position);
    ProcedureUpdate procedure(vantile_, method, position);
    sql_ = procedure.previewText();
    if (!isSendable(procedure.error())) return failed;

    const ConnectionState& connection = connectionOf(vantile_);
    if (previewSql(vantile_, VNQ_UPDATE, sqlKindOf(planned.kind), sql_) == VNR_SQL_STOP || connection.isUpdateCancelled)
      return stoppedByOwner;

    // The call would begin the transaction, but may also end it.
    if (database_->beginUnlessAutoCommit()) transaction_ = database_->outcome();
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

  void addGeneratedValue(const PlannedStatement& planned, int column, DbValue value) {
    sentRows_->setPrepared(column, cellOf(value));
    generatedValues_.push_back({planned, column, std::move(value)});
  }

  bool isSendable(const std::string& error) {
    if (!error.empty()) database_->fail(dbFailed, error);
    return error.empty();
  }

  Outcome previewAndExecute(const PlannedStatement& planned) {
    const ConnectionState& connection = connectionOf(vantile_);
    const VnSqlKind kind = sqlKindOf(planned.kind);
    const std::string ownSql = sql_;
    storedByOwner_->observe(planned.row);
    const int reply = previewSql(vantile_, VNQ_UPDATE, kind, sql_);
    if (reply == VNR_SQL_STOP || connection.isUpdateCancelled) return stoppedByOwner;
    if (!checkNothingWasRolledBack()) return failed;
    // Any other nonzero reply skips the statement.
    if (reply != VNR_SQL_SEND) {
      prepareRowOfOwner(planned);
      return skippedByOwner;
    }

    correctUnsentKeys(planned);
    if (!beginRowTransaction()) return connection.isUpdateCancelled ? stoppedByOwner : failed;
    const bool isOwnStatement = sql_ == ownSql;
    return kind == VNK_INSERT ? executeInsertion(planned, isOwnStatement) : executeChange(planned, isOwnStatement);
  }

  // Executes an INSERT, or what the owner has put in its place.
  Outcome executeInsertion(const PlannedStatement& planned, bool isOwnStatement) {
    const bool insertsOnlyRow = isOwnStatement || builder_.insertsOneRow(sql_);

    // An INSERT that the owner has written stores another key if the one of the row is taken.
    const bool isKeyTaken = insertsOnlyRow && !isOwnStatement && savedRow_.read(sentRows_->prepared());
    const bool mayStoreKeyOfOwner = !isOwnStatement && !findKeyOfOwner(planned);
    savedRow_.prepareInsertion(sentRows_->prepared(), /*storesKey=*/insertsOnlyRow && !isKeyTaken);
    if (const Outcome outcome = execute(); outcome != succeeded) return outcome;
    if (!checkRowWasInserted(insertsOnlyRow)) return failed;

    const bool storesKeyOfOwner = mayStoreKeyOfOwner && findKeyOfOwner(planned);
    if (storesKeyOfOwner) prepareKeyOfOwner(planned);
    if (insertsOnlyRow && (storesKeyOfOwner || !isKeyTaken)) return readIdentity(planned) ? succeeded : failed;

    // Nobody knows the key until the row is recognised.
    if (!storesKeyOfOwner) forgetKey();
    return succeeded;
  }

  // Does the same with an UPDATE or DELETE.
  Outcome executeChange(const PlannedStatement& planned, bool isOwnStatement) {
    const bool mayReplaceKey = !isOwnStatement && planned.kind == PlannedStatement::updateRow;
    const bool mayStoreKeyOfOwner = mayReplaceKey && !findKeyOfOwner(planned);
    const bool mayLackTypedKey = mayReplaceKey && changesKey(planned);
    const std::string formerHolder = mayLackTypedKey ? readHolderOfKey() : "";
    if (const Outcome outcome = execute(); outcome != succeeded) return outcome;
    if (!checkOneRowWasAffected(isOwnStatement)) return failed;

    if (mayStoreKeyOfOwner && findKeyOfOwner(planned))
      prepareKeyOfOwner(planned);
    else if (mayLackTypedKey)
      forgetKeyUnlessTaken(formerHolder);
    return succeeded;
  }

  Outcome execute() {
    const bool isExecuted = callForeign(vantile_, [&] { return database_->runCounted(sql_); });

    // The function tsequal() fails where a comparison would find no row.
    constexpr int timestampChanged = 532;
    if (!isExecuted && database_->returnCode() == timestampChanged) database_->fail(dbRowChanged, std::string(database_->message()));
    if (connectionOf(vantile_).isUpdateCancelled) return stoppedByOwner;
    return isExecuted ? succeeded : failed;
  }

  // A server can ignore a new row without an error, for example because of an index with IGNORE_DUP_KEY. A statement that the owner has
  // written may do something else instead.
  bool checkRowWasInserted(bool insertsOnlyRow) {
    if (!insertsOnlyRow || database_->rowsAffected() > 0) return true;
    database_->fail(dbFailed, message(Message::newRowNotStored));
    return false;
  }

  // A statement that the owner has written may change several rows on purpose.
  bool checkOneRowWasAffected(bool isOwnStatement) {
    const long count = database_->rowsAffected();
    if (count == 1 || (count > 1 && !isOwnStatement)) return true;

    if (count == 0)
      database_->fail(dbRowChanged, message(Message::rowChanged));
    else
      database_->fail(dbFailed, message(count < 0 ? Message::changeNotConfirmed : Message::keyNotUnique));
    return false;
  }

  // Every INSERT generates a new identity. One that the row already has is stale, for example from an update that was rolled back, and may
  // belong to another user's row by now.
  bool readIdentity(const PlannedStatement& planned) {
    const int column = builder_.identityColumn();
    if (!column) return true;
    DbValue identity = database_->fetchIdentity(builder_.tableName(), builder_.columnName(column)).value_or(DbValue());
    if (database_->returnCode() != dbSuccess) return false;

    // The database counts in integers, whatever the type of the column is.
    const auto* const number = std::get_if<std::int64_t>(&identity);
    if (number && builder_.valueType(column) == VnValueType::decimal) identity = vm::Decimal{*number, 0};
    if (!std::holds_alternative<std::monostate>(identity)) addGeneratedValue(planned, column, identity);
    return true;
  }

  // Reads the key that the database has just chosen for a new row. Returns false if it was known before, or cannot be found.
  bool readChosenKey(const PlannedStatement& planned) {
    if (planned.kind != PlannedStatement::insertRow || !savedRow_.readChosenKey(sentRows_->prepared())) return false;

    // The owner may need the number before the changes are final.
    for (const auto& [column, value] : savedRow_.items())
      if (column == builder_.identityColumn())
        addGeneratedValue(planned, column, value.isDecimal() ? DbValue(value.decimal()) : DbValue(value.number()));
    correctPreparedItems();
    return true;
  }

  // A row that cannot be read again keeps the values that were sent, if the database still has them. But without its new timestamp, the
  // next update would fail. `isKeyRead` is what `readChosenKey` has returned.
  Outcome readSavedRow(const PlannedStatement& planned, bool isKeyRead) {
    if (sqlKindOf(planned.kind) == VNK_DELETE) return succeeded;

    const bool isRead = savedRow_.read(sentRows_->prepared(), isKeyRead);
    if (connectionOf(vantile_).isUpdateCancelled) return stoppedByOwner;
    if (savedRow_.isKeyMissing() && planned.kind == PlannedStatement::insertRow) forgetKey();
    if (savedRow_.hasLostTransaction()) return failed;
    if (!isRead) return savedRow_.hasFailed() && builder_.timestampColumn() ? failed : succeeded;

    sentRows_->setHasUnsentNulls(false);
    correctPreparedItems();
    return succeeded;
  }

  // A row that the owner has saved itself has a new timestamp, without which the next update would fail. If the database has other values
  // than the row, somebody else may have changed them, which must not go unnoticed.
  Outcome readTimestampOfOwner(const PlannedStatement& planned) {
    const int timestamp = builder_.timestampColumn();
    if (!timestamp || sqlKindOf(planned.kind) == VNK_DELETE || !locate(planned)) return succeeded;

    const bool isRead = savedRow_.read(sentRows_->prepared());
    if (connectionOf(vantile_).isUpdateCancelled) return stoppedByOwner;
    if (savedRow_.hasLostTransaction()) return failed;

    // An INSERT leaves the nulls to the database.
    const auto isAsPrepared = [&](const SavedItem& item) {
      const Cell& own = sentRows_->prepared().cells()[item.column];
      const bool isDefault = planned.kind == PlannedStatement::insertRow && own.isNull();
      return !builder_.isWritable(item.column) || isDefault || cellsEqual(item.value, own, builder_.valueType(item.column));
    };
    if (!isRead || !std::ranges::all_of(savedRow_.items(), isAsPrepared)) return succeeded;
    const auto item = std::ranges::find(savedRow_.items(), timestamp, &SavedItem::column);
    if (item != savedRow_.items().end()) sentRows_->correctPrepared(timestamp, item->value);
    return succeeded;
  }

  // Nobody knows where a procedure stores the row. If it cannot be found by its key in the update table, it keeps the values that were
  // sent.
  Outcome readRowOfProcedure(const PlannedStatement& planned, const VnUpdateMethod& method) {
    const bool isInUpdateTable = vantile_.table->updateTable != procedureTableName;
    if (sqlKindOf(planned.kind) == VNK_DELETE || !isInUpdateTable || !knowsKey(planned, method)) return succeeded;

    const bool isRead = savedRow_.read(sentRows_->prepared());
    if (connectionOf(vantile_).isUpdateCancelled) return stoppedByOwner;
    if (savedRow_.hasLostTransaction()) return failed;
    if (!isRead) return succeeded;

    sentRows_->setHasUnsentNulls(false);
    correctPreparedItems();
    return succeeded;
  }

  // Returns whether the row has the key that was prepared. The procedure chooses another one, or keeps the old one, if it is not told.
  bool knowsKey(const PlannedStatement& planned, const VnUpdateMethod& method) const {
    const auto position = locate(planned);
    return position && std::ranges::all_of(builder_.keyColumns(), [&](int column) {
             const bool isKept = planned.kind == PlannedStatement::updateRow && !rows_->isChanged(rowAt(*position), column);
             return isKept || hasCurrentValue(method, column);
           });
  }

  // Replaces what was sent by what has just been read.
  void correctPreparedItems() {
    for (const auto& [column, value] : savedRow_.items())
      if (!cellsEqual(value, sentRows_->prepared().cells()[column], builder_.valueType(column))) sentRows_->correctPrepared(column, value);
  }

  // The database has stored the row with another key, as a trigger or the owner's statement can choose it. The row must not show one
  // that nobody can find, or that of another row.
  void forgetKey() {
    for (const int column : builder_.keyColumns()) sentRows_->correctPrepared(column, Cell());
  }

  // The database has just inserted or updated the row, but only its other columns. An inserted row needs all its documents, even if it only
  // replaces a row that had another key.
  Outcome writeBlobs(const PlannedStatement& planned, bool isKeyRead) {
    if (!blobs_ || sqlKindOf(planned.kind) == VNK_DELETE) return succeeded;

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
      const auto isUnknown = [&](int key) { return saved.cells()[key].isNull() && blobs_->isFoundBy(column, key); };
      if (saved.hasFlag(Row::hasUnsentNulls) && !isKeyRead && std::ranges::any_of(builder_.keyColumns(), isUnknown)) {
        database_->fail(dbBlobNotWritten, message(Message::blobNotWritten));
        return failed;
      }
      const bool isWritten = callForeign(vantile_, [&] { return blobs_->write(*database_, column, values, *document); });
      if (connectionOf(vantile_).isUpdateCancelled) return stoppedByOwner;
      sql_ = blobs_->sql();
      if (!isWritten) return failed;
      sentRows_->setPrepared(column, written);
    }
    return succeeded;
  }

  VnInstance& vantile_;
  const DatabaseHandle database_;
  const std::shared_ptr<Rows> rows_;
  const RowSqlBuilder builder_;
  SavedRowReader savedRow_;
  std::optional<BlobAccess> blobs_;
  const std::optional<long> textLimit_;
  const bool hadChanges_;
  const std::shared_ptr<SentRows> sentRows_;
  std::shared_ptr<SentRows> previousUpdate_;

  // The columns that the owner has set in the row while it was looking at the latest statement.
  const std::shared_ptr<StoredColumns> storedByOwner_;

  // What the lent transaction returns to if the update fails. It is set before the owner previews the first statement.
  std::optional<Transaction::Savepoint> savepoint_;

  // The statement that is being sent, or was sent last.
  std::string sql_;

  // Of a row that was new when it was stored in a file. It is empty for other rows.
  std::string timestampOfStoredRow_;
  std::vector<GeneratedValue> generatedValues_;

  RowCounts counts_;
  // The outcome of what has been sent so far. It is null if nothing was sent or each statement is final at once.
  std::shared_ptr<const platform::TransactionOutcome> transaction_;

  // The outcome of what the application had done before the first statement.
  std::shared_ptr<const platform::TransactionOutcome> firstTransaction_;

  bool insertsAllColumns_ = false;

  // The columns of this type, once the database has been asked.
  std::optional<std::vector<int>> datesWithZone_;
  std::unordered_map<RowId, bool> rowsWithCorrectedTexts_;

  // Whether the row that is being sent has a transaction of its own, and whether that was rolled back.
  bool hasRowTransaction_ = false;
  bool isRowUndone_ = false;
};

// Returns false after telling the user why there can be no update.
bool prepareUpdate(VnInstance& vantile, UpdateOptions options) {
  const RollbackBeforeMessage rollback(vantile, hasUncommittedChanges(vantile));
  if (!isUpdatable(vantile)) {
    showMessageBox(vantile, message(Message::notUpdateable));
    return false;
  }
  return !options.acceptsText || acceptTextInAllWindows(vantile);
}

}  // namespace

VnResult updateDatabase(VnInstance& vantile, UpdateOptions options) {
  ConnectionState& connection = connectionOf(vantile);
  if (connection.isUpdating() || retrievalOf(vantile).blocksUpdates()) return VNE_FAILED;
  if (!prepareUpdate(vantile, options)) return VNE_FAILED;
  if (!callForeign(vantile, [&] { return retrievalOf(vantile).finishRunningBatch(); })) return VNE_FAILED;
  if (notify(vantile, updateStart) != 0) return VNE_FAILED;

  const platform::WaitCursor waitCursor;
  const DatabaseHandle database = connectDatabase(vantile, OnDisconnect::rollBack);
  // The owner may have changed the definition in one of the notifications.
  if (!database || !isUpdatable(vantile)) return VNE_FAILED;

  if (vantile.table->updateTable.empty()) vantile.table->updateTable = procedureTableName;
  const std::string target = targetOf(*vantile.table, *database);
  RowCounts foundCounts;
  if (!acceptEarlierUpdate(vantile, *database, target, foundCounts)) return VNE_FAILED;
  connection.updateTransaction = &*database;
  connection.isUpdateCancelled = false;
  UpdateRun run(vantile, database, target);
  const std::shared_ptr<SentRows> sentRows = run.sentRows();
  const bool succeeded = run.sendChanges();
  connection.updateTransaction = nullptr;
  connection.buffer = Rows::primary;
  connection.row = 0;

  sentRows->setCounts(run.counts());
  if (succeeded) sentRows->setOutcome(database->outcome());
  const bool mayBeStored = succeeded || sentRows->isInDoubt();
  if (mayBeStored) run.storeGeneratedValues();
  if (!mayBeStored) uncommittedRowsOf(vantile) = run.previousUpdate();
  if (succeeded && options.resetsFlags) {
    uncommittedRowsOf(vantile).reset();
    database->keepChanges();
    acceptSentRows(vantile, *sentRows);
  }
  if (mayBeStored) run.displayGeneratedValues();
  if (succeeded && options.resetsFlags) notifyRowsListeners(vantile, &RowsListener::changesAccepted);

  // For the owner, it makes no difference whether the changes had to be sent once more.
  const RowCounts counts = succeeded ? run.counts() + foundCounts : RowCounts();
  notify(vantile, updateEnd, counts.inserted, counts.updated, counts.deleted);

  // The owner may have rolled back.
  return succeeded && !sentRows->isRolledBack() ? VN_OK : VNE_FAILED;
}

bool isUpdateInDoubt(VnInstance& vantile) {
  const std::shared_ptr<SentRows>& sentRows = uncommittedRowsOf(vantile);
  return sentRows && sentRows->isInDoubt() && sentRows->describes(viewOf(vantile).rows);
}

std::optional<platform::TransactionOutcome> findOutcomeOfUpdate(VnInstance& vantile) {
  const DatabaseHandle database = connectDatabase(vantile, OnDisconnect::rollBack);
  if (!database || !isUpdatable(vantile)) return std::nullopt;

  return settleUpdate(vantile, *database, *std::shared_ptr(uncommittedRowsOf(vantile)));
}

void acceptCommittedUpdate(VnInstance& vantile) {
  VnInstance& primary = primaryVantile(vantile);
  const auto sentRows = std::exchange(uncommittedRowsOf(primary), nullptr);
  if (sentRows && primary.table) acceptSentRows(primary, *sentRows);
  notifyRowsListeners(vantile, &RowsListener::changesAccepted);
}

VnResult acceptAllChanges(VnInstance& vantile) {
  VnInstance& primary = primaryVantile(vantile);
  if (connectionOf(primary).isUpdating()) return VNE_FAILED;

  const std::shared_ptr<Rows>& rows = viewOf(primary).rows;
  const std::shared_ptr<SentRows>& sentRows = uncommittedRowsOf(primary);
  if (sentRows && sentRows->describes(rows)) {
    acceptCommittedUpdate(vantile);
  } else {
    rows->acceptChanges();
    notifyRowsListeners(vantile, &RowsListener::changesAccepted);
  }
  return VN_OK;
}

std::vector<std::string> unsavedColumns(VnInstance& vantile) {
  if (!isUpdatable(vantile) || procedureFor(*vantile.table, VNK_INSERT) || procedureFor(*vantile.table, VNK_UPDATE)) return {};

  const std::shared_ptr<Rows>& rows = viewOf(vantile).rows;
  const auto hasChange = [&](int number, const VnColumn& column, bool inNewRows) {
    Evaluation evaluation(vantile);
    const Cell initial = cellOf(initialValue(column, evaluation));
    return std::ranges::any_of(undeletedBuffers, [&](Rows::Buffer buffer) {
      for (long index = 0; index < rows->count(buffer); index++) {
        const Row& row = rows->row(index, buffer);
        if (row.hasFlag(Row::isNew) != inNewRows || rows->status(row, number) != VNST_MODIFIED) continue;
        if (!inNewRows || !cellsEqual(row.cells()[number], initial, column.type.type)) return true;
      }
      return false;
    });
  };

  struct UnsavedColumn {
    int number;
    std::string name;
    bool isOnlyInNewRows;
  };
  std::vector<UnsavedColumn> unsaved;
  int number = 0;
  for (const VnColumn& column : vantile.table->columns) {
    number++;
    // Another Vantile that shares the rows may still display a dropped column.
    const bool isDropped = column.dropped && column.type.type != VnValueType::blob;
    const bool isWritten = !isDropped && (column.update || column.type.type == VnValueType::timestamp || !isDataColumn(column));
    if (isWritten) continue;

    const bool isInSavedRows = hasChange(number, column, /*inNewRows=*/false);
    const bool isInNewRows = !column.identity && hasChange(number, column, /*inNewRows=*/true);
    if (isInSavedRows || isInNewRows) unsaved.push_back({number, column.name, !isInSavedRows});
  }

  // An imported row has values in all columns. The database computes some of them again when the row is saved.
  Transaction* const database = connectionOf(vantile).ownerTransaction;
  if (database && std::ranges::any_of(unsaved, &UnsavedColumn::isOnlyInNewRows)) {
    const RowSqlBuilder builder(*vantile.table, *database);
    const std::vector<int> computed = callForeign(vantile, [&] { return findComputedColumns(*database, builder); });
    std::erase_if(unsaved,
                  [&](const UnsavedColumn& column) { return column.isOnlyInNewRows && std::ranges::count(computed, column.number) > 0; });
  }

  std::vector<std::string> names;
  std::ranges::transform(unsaved, std::back_inserter(names), &UnsavedColumn::name);
  return names;
}

VnResult cancelUpdate(VnInstance& vantile) {
  ConnectionState& connection = connectionOf(vantile);
  if (!connection.isUpdating()) return VNE_NOTRUNNING;
  connection.isUpdateCancelled = true;
  return connection.updateTransaction->cancel() ? VN_DONE : VNE_CANCELFAILED;
}

}  // namespace vn
