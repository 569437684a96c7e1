#include "vantile/rows/update.h"

#include "platform/window/cursor.h"
#include "vantile/rows/connection.h"
#include "vantile/rows/notices.h"
#include "vantile/rows/retrieve.h"
#include "vantile/rows/rowsql.h"
#include "vantile/rows/view.h"

namespace vn {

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
  outside(vantile, [&] { rows->tell([&](RowsWatcher& watcher) { isAccepted = isAccepted && watcher.acceptText(); }); });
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
      : vantile_(vantile), database_(database), rows_(viewOf(vantile).rows), firstId_(rows_->firstId()), sql_(*vantile.table, database) {}

  Outcome sendAll() {
    clearMarks();
    for (const Sending& sending : planUpdate(*vantile_.table, *rows_))
      if (const auto place = placeOf(sending))
        if (const Outcome outcome = send(sending, *place); outcome != done) return outcome;
    return done;
  }

  void clearMarks() {
    for (const Rows::Buffer buffer : allBuffers)
      for (long index = 0; index < rows_->count(buffer); index++)
        if (rows_->row(index, buffer).is(Row::sent)) rows_->mark(index, Row::sent, false, buffer);
  }

  // What the database has made up stands in the rows only after nothing can be undone any more.
  void takeGenerated() {
    for (const Generated& value : generated_) {
      const auto place = placeOf(value.sending);
      if (!place) continue;
      const bool wasSent = rows_->row(place->index, place->buffer).is(Row::sent);
      rows_->set(place->index, value.column, cellOf(value.value), place->buffer);
      rows_->mark(place->index, Row::sent, wasSent, place->buffer);
    }
  }

  // Rows that an owner has changed meanwhile keep what is still to be sent.
  void settle() {
    const auto isOpen = [&](const Row& row, Rows::Buffer buffer) {
      return !row.is(Row::sent) && (buffer == Rows::deleted ? !row.is(Row::isNew) : row.is(Row::modified));
    };
    bool isAllSent = true;
    for (const Rows::Buffer buffer : allBuffers)
      for (long index = 0; index < rows_->count(buffer); index++) isAllSent = isAllSent && !isOpen(rows_->row(index, buffer), buffer);
    if (isAllSent) return rows_->settle();
    for (const Rows::Buffer buffer : allBuffers)
      for (long index = rows_->count(buffer) - 1; index >= 0; index--) {
        if (!rows_->row(index, buffer).is(Row::sent)) continue;
        rows_->mark(index, Row::isNew, false, buffer);
        rows_->settle(index, buffer);
      }
  }

  void showGenerated() {
    for (const Generated& value : generated_)
      if (const auto place = placeOf(value.sending); place && place->buffer == Rows::primary)
        outside(vantile_, [&] { rows_->tell([&](RowsWatcher& watcher) { watcher.cellChanged(place->index, value.column); }); });
  }

  const std::string& statement() const { return statement_; }
  int inserted = 0, updated = 0, deleted = 0;

 private:
  struct Generated {
    Sending sending;
    int column;
    DbValue value;
  };

  std::optional<Place> placeOf(const Sending& sending) const {
    if (rows_->firstId() != firstId_) return {};  // others have taken their numbers
    const auto stands = [&](Rows::Buffer buffer) {
      return sending.index < rows_->count(buffer) && rows_->row(sending.index, buffer).id() == sending.row;
    };
    if (stands(sending.buffer)) return Place{sending.buffer, sending.index};
    if (sending.buffer == Rows::deleted) return {};
    for (const Rows::Buffer buffer : liveBuffers)
      if (const auto index = rows_->find(sending.row, buffer)) return Place{buffer, *index};
    return {};
  }

  std::string textOf(Sending::Kind kind, const Row& row) const {
    if (kind == Sending::insert) return sql_.insert(row);
    return kind == Sending::update ? sql_.update(*rows_, row) : sql_.remove(*rows_, row);
  }

  Outcome send(const Sending& sending, const Place& place) {
    const Row& row = rows_->row(place.index, place.buffer);
    const bool isNew = row.is(Row::isNew);
    const bool needsIdentity = sql_.identity() && row.cells()[sql_.identity()].isNull();
    statement_ = textOf(sending.kind, row);
    rows_->mark(place.index, Row::sent, true, place.buffer);  // before anybody can change it: a change takes the mark away
    const Outcome outcome = statement_.empty() ? done : carryOut(sending, place, needsIdentity);
    if (outcome == done && sending.kind != Sending::removeOldKey)
      ++(sending.kind == Sending::remove ? deleted : isNew ? inserted : updated);
    return outcome;
  }

  Outcome carryOut(const Sending& sending, const Place& place, bool needsIdentity) {
    constexpr StatementKind kinds[] = {deletes, deletes, inserts, updates};
    constexpr int stops = 1;
    Connection& connection = connectionOf(vantile_);
    connection.buffer = place.buffer;
    connection.row = place.index + 1;
    if (const int answer = preview(vantile_, updating, kinds[sending.kind], statement_)) return answer == stops ? stopped : done;
    if (!outside(vantile_, [&] { return database_.run(statement_); })) return failed;
    if (sending.kind != Sending::insert && !hasFoundRow()) return failed;
    return sending.kind < Sending::insert || takeFromDatabase(sending, needsIdentity) ? done : failed;
  }

  bool hasFoundRow() {
    const long count = database_.rowsAffected();
    if (count <= 0) database_.fail(-3, message(count ? Message::keyNotUnique : Message::rowChanged));
    return count > 0;
  }

  bool takeFromDatabase(const Sending& sending, bool needsIdentity) {
    DbValue identity;
    if (sending.kind == Sending::insert && needsIdentity) {
      if (auto value = database_.fetchIdentity(sql_.table(), sql_.name(sql_.identity()))) identity = std::move(*value);
      if (database_.returnCode() != 0) return false;
      if (identity.index()) generated_.push_back({sending, sql_.identity(), identity});
    }
    if (!sql_.timestamp()) return true;
    auto timestamp = sending.kind == Sending::update ? database_.newTimestamp() : std::nullopt;
    if (!timestamp) timestamp = readTimestamp(sending, cellOf(identity));
    if (timestamp) generated_.push_back({sending, sql_.timestamp(), *timestamp});
    return timestamp.has_value();
  }

  std::optional<std::string> readTimestamp(const Sending& sending, const Cell& identity) {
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
  const RowSql sql_;
  std::string statement_;
  std::vector<Generated> generated_;
};

void undo(const Database& database) {
  database->cancel();
  if (isOwn(database)) database->rollback();
}

bool sendChanges(VnInstance& vantile, const Database& database, Sender& sender) {
  if (isOwn(database) && !database->begin()) {
    tellDatabaseError(vantile, database->returnCode(), message(Message::transactionError, {database->message()}), "");
    return false;
  }
  const Sender::Outcome outcome = sender.sendAll();
  if (outcome == Sender::done && (!isOwn(database) || database->commit())) return true;
  const int code = database->returnCode();
  const std::string text = message(Message::noChangesMade, {database->message(), sender.statement()});
  undo(database);
  sender.clearMarks();
  if (outcome != Sender::stopped) tellDatabaseError(vantile, code, text, sender.statement());
  return false;
}

}  // namespace

std::vector<Sending> planUpdate(const VnTable& table, const Rows& rows) {
  std::vector<Sending> plan;
  const auto add = [&](Rows::Buffer buffer, auto kindOf) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      if (const std::optional<Sending::Kind> kind = kindOf(row)) plan.push_back({*kind, buffer, index, row.id()});
    }
  };
  using Kind = std::optional<Sending::Kind>;
  const auto isReplaced = [&](const Row& row) { return !table.updateKeyInPlace && !row.is(Row::isNew) && row.is(Row::keyChanged); };
  add(Rows::deleted, [](const Row& row) { return row.is(Row::isNew) ? Kind() : Sending::remove; });
  for (const Rows::Buffer buffer : liveBuffers)
    add(buffer, [&](const Row& row) { return isReplaced(row) ? Sending::removeOldKey : Kind(); });
  for (const Rows::Buffer buffer : liveBuffers)
    add(buffer, [&](const Row& row) {
      if (!row.is(Row::modified)) return Kind();
      return Kind(row.is(Row::isNew) || isReplaced(row) ? Sending::insert : Sending::update);
    });
  return plan;
}

int update(VnInstance& vantile, bool accept, bool reset) {
  if (connectionOf(vantile).isUpdating || retrievalOf(vantile).state() == Retrieval::fetching) return -1;
  if (!canUpdate(vantile)) {
    showBox(vantile, message(Message::notUpdateable));
    return -1;
  }
  if (accept && !acceptTexts(vantile)) return -1;
  if (notify(vantile, updateStart) != 0) return -1;
  const WaitCursor wait;
  const Database database = connect(vantile, Unfinished::undone);
  if (!database || !canUpdate(vantile)) return -1;

  connectionOf(vantile).isUpdating = true;
  Sender sender(vantile, *database);
  const bool isDone = sendChanges(vantile, database, sender);
  if (isDone) sender.takeGenerated();
  if (isDone && reset) sender.settle();
  Connection& connection = connectionOf(vantile);
  connection.isUpdating = false;
  connection.buffer = Rows::primary;
  connection.row = 0;
  if (isDone) sender.showGenerated();
  notify(vantile, updateEnd, isDone ? sender.inserted : 0, isDone ? sender.updated : 0, isDone ? sender.deleted : 0);
  return isDone ? 0 : -1;
}

}  // namespace vn
