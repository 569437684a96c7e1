#include "vantile/rows/database/update.h"

#include "platform/window/cursor.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/rowsql.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

constexpr Rows::Buffer allBuffers[] = {Rows::primary, Rows::deleted, Rows::filtered};
constexpr Rows::Buffer liveBuffers[] = {Rows::primary, Rows::filtered};

// Procedures cannot be called yet, and a statement must not pass by them.
bool canUpdate(const VnInstance& vantile) {
  if (!vantile.table || vantile.table->updateTable.empty()) return false;
  const VnTable& table = *vantile.table;
  return std::ranges::all_of(std::array{&table.insertMethod, &table.deleteMethod, &table.updateMethod},
                             [](const VnUpdateMethod* method) { return method->name.empty(); });
}

bool acceptTexts(VnInstance& vantile) {
  const std::shared_ptr<Rows> rows = viewOf(vantile).rows;
  bool isAccepted = true;
  callForeign(vantile, [&] { rows->notifyListeners([&](RowsListener& watcher) { isAccepted = isAccepted && watcher.acceptText(); }); });
  return isAccepted;
}

struct Place {
  Rows::Buffer buffer;
  long index;
};

class Sender {  // of one update
 public:
  enum Outcome { done, failed, stopped };  // stopped: by the owner
  Sender(VnInstance& vantile, Transaction& database)
      : vantile_(vantile), database_(database), rows_(viewOf(vantile).rows), firstId_(rows_->idEpoch()), sql_(*vantile.table, database) {}

  Outcome sendAll() {
    clearMarks();
    for (const PlannedStatement& sending : planUpdate(*vantile_.table, *rows_))
      if (const auto place = placeOf(sending))
        if (const Outcome outcome = send(sending, *place); outcome != done) return outcome;
    return done;
  }

  void clearMarks() {
    for (const Rows::Buffer buffer : allBuffers)
      for (long index = 0; index < rows_->count(buffer); index++)
        if (rows_->row(index, buffer).hasFlag(Row::sent)) rows_->setFlag(index, Row::sent, false, buffer);
  }

  // What the database has made up stands in the rows only after nothing can be undone any more.
  void takeGenerated() {
    for (const Generated& value : generated_) {
      const auto place = placeOf(value.sending);
      if (!place) continue;
      const bool wasSent = rows_->row(place->index, place->buffer).hasFlag(Row::sent);
      rows_->set(place->index, value.column, cellOf(value.value), place->buffer);
      rows_->setFlag(place->index, Row::sent, wasSent, place->buffer);
    }
  }

  // Rows that an owner has changed meanwhile keep what is still to be sent.
  void settle() {
    const auto isOpen = [&](const Row& row, Rows::Buffer buffer) {
      return !row.hasFlag(Row::sent) && (buffer == Rows::deleted ? !row.hasFlag(Row::isNew) : row.hasFlag(Row::modified));
    };
    bool isAllSent = true;
    for (const Rows::Buffer buffer : allBuffers)
      for (long index = 0; index < rows_->count(buffer); index++) isAllSent = isAllSent && !isOpen(rows_->row(index, buffer), buffer);
    if (isAllSent) return rows_->acceptChanges();
    for (const Rows::Buffer buffer : allBuffers)
      for (long index = rows_->count(buffer) - 1; index >= 0; index--) {
        if (!rows_->row(index, buffer).hasFlag(Row::sent)) continue;
        rows_->setFlag(index, Row::isNew, false, buffer);
        rows_->acceptChanges(index, buffer);
      }
  }

  void showGenerated() {
    for (const Generated& value : generated_)
      if (const auto place = placeOf(value.sending); place && place->buffer == Rows::primary)
        callForeign(vantile_,
                    [&] { rows_->notifyListeners([&](RowsListener& watcher) { watcher.cellChanged(place->index, value.column); }); });
  }

  const std::string& statement() const { return statement_; }
  int inserted = 0, updated = 0, deleted = 0;

 private:
  struct Generated {
    PlannedStatement sending;
    int column;
    DbValue value;
  };

  std::optional<Place> placeOf(const PlannedStatement& sending) const {
    if (rows_->idEpoch() != firstId_) return {};  // others have taken their numbers
    const auto stands = [&](Rows::Buffer buffer) {
      return sending.index < rows_->count(buffer) && rows_->row(sending.index, buffer).id() == sending.row;
    };
    if (stands(sending.buffer)) return Place{sending.buffer, sending.index};
    if (sending.buffer == Rows::deleted) return {};
    for (const Rows::Buffer buffer : liveBuffers)
      if (const auto index = rows_->find(sending.row, buffer)) return Place{buffer, *index};
    return {};
  }

  std::string textOf(PlannedStatement::Kind kind, const Row& row) const {
    if (kind == PlannedStatement::insert) return sql_.insert(row);
    return kind == PlannedStatement::update ? sql_.update(*rows_, row) : sql_.remove(*rows_, row);
  }

  Outcome send(const PlannedStatement& sending, const Place& place) {
    const Row& row = rows_->row(place.index, place.buffer);
    const bool isNew = row.hasFlag(Row::isNew);
    const bool needsIdentity = sql_.identity() && row.cells()[sql_.identity()].isNull();
    statement_ = textOf(sending.kind, row);
    rows_->setFlag(place.index, Row::sent, true, place.buffer);  // before anybody can change it: a change takes the mark away
    const Outcome outcome = statement_.empty() ? done : carryOut(sending, place, needsIdentity);
    if (outcome == done && sending.kind != PlannedStatement::removeOldKey)
      ++(sending.kind == PlannedStatement::remove ? deleted : isNew ? inserted : updated);
    return outcome;
  }

  Outcome carryOut(const PlannedStatement& sending, const Place& place, bool needsIdentity) {
    constexpr StatementKind kinds[] = {deletes, deletes, inserts, updates};
    constexpr int stops = 1;
    ConnectionState& connection = connectionOf(vantile_);
    connection.buffer = place.buffer;
    connection.row = place.index + 1;
    if (const int answer = previewSql(vantile_, updating, kinds[sending.kind], statement_)) return answer == stops ? stopped : done;
    if (!callForeign(vantile_, [&] { return database_.run(statement_); })) return failed;
    if (sending.kind != PlannedStatement::insert && !hasFoundRow()) return failed;
    return sending.kind < PlannedStatement::insert || takeFromDatabase(sending, needsIdentity) ? done : failed;
  }

  bool hasFoundRow() {
    const long count = database_.rowsAffected();
    if (count <= 0) database_.fail(dbRowChanged, message(count ? Message::keyNotUnique : Message::rowChanged));
    return count > 0;
  }

  bool takeFromDatabase(const PlannedStatement& sending, bool needsIdentity) {
    DbValue identity;
    if (sending.kind == PlannedStatement::insert && needsIdentity) {
      if (auto value = database_.fetchIdentity(sql_.table(), sql_.name(sql_.identity()))) identity = std::move(*value);
      if (database_.returnCode() != 0) return false;
      if (identity.index()) generated_.push_back({sending, sql_.identity(), identity});
    }
    if (!sql_.timestamp()) return true;
    auto timestamp = sending.kind == PlannedStatement::update ? database_.newTimestamp() : std::nullopt;
    if (!timestamp) timestamp = readTimestamp(sending, cellOf(identity));
    if (timestamp) generated_.push_back({sending, sql_.timestamp(), *timestamp});
    return timestamp.has_value();
  }

  std::optional<std::string> readTimestamp(const PlannedStatement& sending, const Cell& identity) {
    const auto place = placeOf(sending);
    if (!place) return "";
    const bool isRead = database_.prepare(sql_.selectTimestamp(rows_->row(place->index, place->buffer), identity)) && database_.execute() &&
                        database_.fetch();
    if (!isRead) return {};
    const auto* text = std::get_if<std::string>(&database_.columns()[0].value);
    std::optional<std::string> value = text ? *text : std::string();
    return database_.cancel() ? value : std::nullopt;
  }

  VnInstance& vantile_;
  Transaction& database_;
  const std::shared_ptr<Rows> rows_;
  const long firstId_;
  const RowSqlBuilder sql_;
  std::string statement_;
  std::vector<Generated> generated_;
};

void undo(const DatabaseHandle& database) {
  database->cancel();
  if (isOwn(database)) database->rollback();
}

bool sendChanges(VnInstance& vantile, const DatabaseHandle& database, Sender& sender) {
  if (isOwn(database) && !database->begin()) {
    reportDatabaseError(vantile, database->returnCode(), message(Message::transactionError, {database->message()}), "");
    return false;
  }
  const Sender::Outcome outcome = sender.sendAll();
  if (outcome == Sender::done && (!isOwn(database) || database->commit())) return true;
  const int code = database->returnCode();
  const std::string text = message(Message::noChangesMade, {database->message(), sender.statement()});
  undo(database);
  sender.clearMarks();
  if (outcome != Sender::stopped) reportDatabaseError(vantile, code, text, sender.statement());
  return false;
}

}  // namespace

std::vector<PlannedStatement> planUpdate(const VnTable& table, const Rows& rows) {
  std::vector<PlannedStatement> plan;
  const auto add = [&](Rows::Buffer buffer, auto kindOf) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      if (const std::optional<PlannedStatement::Kind> kind = kindOf(row)) plan.push_back({*kind, buffer, index, row.id()});
    }
  };
  using Kind = std::optional<PlannedStatement::Kind>;
  const auto isReplaced = [&](const Row& row) {
    return !table.updateKeyInPlace && !row.hasFlag(Row::isNew) && row.hasFlag(Row::keyChanged);
  };
  add(Rows::deleted, [](const Row& row) { return row.hasFlag(Row::isNew) ? Kind() : PlannedStatement::remove; });
  for (const Rows::Buffer buffer : liveBuffers)
    add(buffer, [&](const Row& row) { return isReplaced(row) ? PlannedStatement::removeOldKey : Kind(); });
  for (const Rows::Buffer buffer : liveBuffers)
    add(buffer, [&](const Row& row) {
      if (!row.hasFlag(Row::modified)) return Kind();
      return Kind(row.hasFlag(Row::isNew) || isReplaced(row) ? PlannedStatement::insert : PlannedStatement::update);
    });
  return plan;
}

int updateDatabase(VnInstance& vantile, bool accept, bool reset) {
  if (connectionOf(vantile).isUpdating || retrievalOf(vantile).state() == Retrieval::fetching) return -1;
  if (!canUpdate(vantile)) {
    showMessageBox(vantile, message(Message::notUpdateable));
    return -1;
  }
  if (accept && !acceptTexts(vantile)) return -1;
  if (notify(vantile, updateStart) != 0) return -1;
  const WaitCursor wait;
  const DatabaseHandle database = connectDatabase(vantile, OnDisconnect::rollBack);
  if (!database || !canUpdate(vantile)) return -1;

  connectionOf(vantile).isUpdating = true;
  Sender sender(vantile, *database);
  const bool isDone = sendChanges(vantile, database, sender);
  if (isDone) sender.takeGenerated();
  if (isDone && reset) sender.settle();
  ConnectionState& connection = connectionOf(vantile);
  connection.isUpdating = false;
  connection.buffer = Rows::primary;
  connection.row = 0;
  if (isDone) sender.showGenerated();
  notify(vantile, updateEnd, isDone ? sender.inserted : 0, isDone ? sender.updated : 0, isDone ? sender.deleted : 0);
  return isDone ? 0 : -1;
}

}  // namespace vn
