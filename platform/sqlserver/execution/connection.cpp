#include "platform/sqlserver/execution/connection.h"

#include "platform/sqlserver/execution/ddl.h"
#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {

Connection::Connection(std::shared_ptr<Session> session, ConnectionState surroundings, Report report)
    : session_(std::move(session)), surroundings_(std::move(surroundings)), report_(std::move(report)) {}

Connection::~Connection() {
  cancel();
  session_->running().surroundings = nullptr;
  session_->setWait(nullptr);
}

// The batch

bool Connection::execute(std::string_view batch) {
  const bool isWaiting = (result_ && result_->rows.waiting()) || next_ < statements_.size();
  if (isWaiting && !hasFailed_) {
    report_(ServerError(10038));
    return false;
  }
  cancel();
  count_ = -1;
  newTimestamp_.reset();
  try {
    statements_ = parseBatch(batch);
  } catch (const ServerError& error) {
    failed(error);
    return false;
  }
  ready_ = runNext();
  if (ready_ != resultFailed) return true;
  ready_.reset();
  return false;
}

Results Connection::results() {
  if (ready_) return *std::exchange(ready_, {});
  return runNext();
}

Results Connection::runNext() {
  skipRows();
  columns_.clear();
  hasFailed_ = false;
  while (next_ < statements_.size()) {
    const Statement& statement = statements_[next_++];
    session_->running().surroundings = &surroundings_;
    session_->running().error.reset();
    session_->setWait(&wait);
    surroundings_.now = now();
    surroundings_.transactions = session_->transactions();
    try {
      const bool hasResult = std::visit([this](const auto& each) { return run(each); }, statement);
      surroundings_.error = 0;
      if (hasResult) return resultFound;
    } catch (const ServerError& error) {
      failed(error);
      return resultFailed;
    } catch (const SqliteFailure& failure) {
      failed(session_->errorOf(failure));
      return resultFailed;
    }
  }
  return noMoreResults;
}

void Connection::failed(const ServerError& error) {
  surroundings_.error = error.number;
  hasFailed_ = true;
  if (error.endsBatch) next_ = statements_.size();
  report_(error);
}

void Connection::skipRows() {
  if (!result_) return;
  count_ = result_->rows.count();
  surroundings_.rowCount = count_;
  session_->removeWaiting(&result_->rows);
  result_.reset();
}

void Connection::cancel() {
  skipRows();
  statements_.clear();
  next_ = 0;
  ready_.reset();
  columns_.clear();
  hasFailed_ = false;
}

Row Connection::next() {
  if (!result_) return noMoreRows;
  session_->running().surroundings = &surroundings_;
  try {
    if (!result_->rows.next()) return noMoreRows;
    if (result_->rows.didNotFit()) report_(ServerError(10050));
    return rowRead;
  } catch (const ServerError& error) {
    failed(error);
  } catch (const SqliteFailure& failure) {
    failed(session_->errorOf(failure));
  }
  return rowFailed;
}

// Queries and changes

StatementContext Connection::scene() { return {session_->catalog(), surroundings_, identityInsert_ ? &*identityInsert_ : nullptr}; }

void Connection::describe(const Translation& translation) {
  for (const ResultColumn& column : translation.columns) {
    const Type& type = column.type;
    const TypeInfo& details = info(type.kind);
    const bool isLarge = type.kind == TypeKind::text || type.kind == TypeKind::image;
    columns_.push_back({CodePage::active().fromUtf8(column.name), details.token, details.userType, isLarge ? int(textSize_) : type.length,
                        type.precision, type.scale, type.nullable, column.identity, column.updatable});
  }
}

bool Connection::run(const Query& query) {
  session_->prepareRead();
  session_->catalog().refresh();
  Translation translation = translate(scene(), query);
  if (noExecute_) return false;
  describe(translation);
  if (formatOnly_) return true;
  if (!translation.lockedDatabase.empty() && session_->transactions() > 0) session_->write(translation.lockedDatabase, [] {});
  PreparedStatement statement = session_->sqlite().compile(translation.sql);
  const int places = sqlite3_bind_parameter_count(statement.get());
  for (int i = 0; i < places; i++) statement.bind(i + 1, translation.values[i]);
  result_.reset(
      new Result{std::move(translation.values), ResultSet(std::move(statement), translation.columns, std::min(textLimit, textSize_))});
  session_->addWaiting(&result_->rows);
  return true;
}

long Connection::change(const Translation& translation) {
  PreparedStatement statement = session_->sqlite().compile(translation.sql);
  const int places = sqlite3_bind_parameter_count(statement.get());
  for (int i = 0; i < places; i++) statement.bind(i + 1, translation.values[i]);
  while (statement.step()) {}
  return long(sqlite3_changes64(session_->sqlite().handle()));
}

template <typename Change>
bool Connection::runChange(const Change& statement) {
  if (isOnlyAsked()) {
    session_->catalog().refresh();
    translate(scene(), statement);
    return !noExecute_;
  }
  session_->write(databaseOf(statement.table), [&] {
    const Translation translation = translate(scene(), statement);
    const auto identity = std::exchange(surroundings_.identity, {});
    if (!std::is_same_v<Change, Insert>) surroundings_.identity = identity;
    try {
      count_ = std::is_same_v<Change, Update> ? updateDespiteKeys(translation) : change(translation);
    } catch (const SqliteFailure& failure) {
      throw session_->errorOf(failure, translation.table);
    }
    newTimestamp_.reset();
    if (translation.byTimestamp && count_ == 1) {
      newTimestamp_ =
          std::get<Bytes>(convert(session_->running().timestamp, typeOf(TypeKind::money), lengthType(TypeKind::binary, 8))).value;
    }
  });
  surroundings_.rowCount = count_;
  return true;
}

// Unique keys count when the statement ends, not row by row: with several rows in play it is done again without the indexes, which are then
// made anew.
long Connection::updateDespiteKeys(const Translation& translation) {
  try {
    return change(translation);
  } catch (const SqliteFailure& failure) {
    if (failure.code != SQLITE_CONSTRAINT_UNIQUE) throw;
    session_->undoSoFar();
    long hits = 0;
    PreparedStatement hit = session_->sqlite().compile(translation.hits);
    const int places = sqlite3_bind_parameter_count(hit.get());
    for (int i = 0; i < places; i++) hit.bind(i + 1, translation.values[i]);
    while (hit.step()) hits++;
    if (hits < 2) throw;
  }
  const Table table = *translation.table;
  Sqlite& sqlite = session_->sqlite();
  for (const Index& index : table.indexes) {
    if (index.status & uniqueIndex)
      sqlite.run("DROP INDEX " + schemaOf(table.database) + "." + quoteIdentifier(table.indexName(index.name)));
  }
  const long changed = change(translation);
  for (const Index& index : table.indexes) {
    if (index.status & uniqueIndex) makeIndex(session_->catalog(), table, index);
  }
  return changed;
}

bool Connection::run(const Insert& insert) { return runChange(insert); }
bool Connection::run(const Update& update) { return runChange(update); }
bool Connection::run(const Delete& remove) { return runChange(remove); }

// Tables and databases

template <typename Work>
bool Connection::define(const ObjectName& name, Work work) {
  if (isOnlyAsked()) return !noExecute_;
  session_->write(databaseOf(name), work);
  return true;
}

bool Connection::run(const CreateTable& statement) {
  return define(statement.table, [&] { statement.exists ? addColumns(scene(), statement) : createTable(scene(), statement); });
}
bool Connection::run(const CreateIndex& statement) {
  return define(statement.table, [&] { createIndex(scene(), statement); });
}
bool Connection::run(const DropTables& statement) {
  for (const ObjectName& table : statement.tables) {
    define(table, [&] { dropTable(scene(), table); });
  }
  return !noExecute_;
}
bool Connection::run(const DropIndexes& statement) {
  for (const ObjectName& index : statement.indexes) {
    define(index, [&] { dropIndex(scene(), index); });
  }
  return !noExecute_;
}

void Connection::noteDatabase(const std::string& name) {
  Sqlite& sqlite = session_->sqlite();
  if (sqlite.query("SELECT 1 FROM _master.sysdatabases WHERE name = ?", {name}).step()) return;
  session_->write("master", [&] {
    sqlite.run("INSERT INTO _master.sysdatabases SELECT max(dbid) + 1, ?, ?, ? FROM _master.sysdatabases",
               {name, surroundings_.suid, now()});
  });
}

bool Connection::run(const CreateDatabase& statement) {
  if (isOnlyAsked()) return !noExecute_;
  const std::string name = lowerCase(statement.name);
  checkName(name);
  const auto tokens = tokenize(name);
  if (tokens.size() != 2 || tokens[0].kind != Token::name) throw ServerError(40000, {"the name '" + name + "'"});
  session_->runOutsideTransaction("create database", [&] {
    if (session_->server().has(name)) throw ServerError(2714, {name});
    if (!session_->server().create(name)) throw ServerError(50000, {"the file of '" + name + "' cannot be made."});
    noteDatabase(name);
  });
  return true;
}

bool Connection::run(const DropDatabases& statement) {
  if (isOnlyAsked()) return !noExecute_;
  for (const std::string& each : statement.names) {
    const std::string name = lowerCase(each);
    session_->runOutsideTransaction("drop database", [&] {
      if (name.find_first_of("./") != std::string::npos || !session_->server().has(name)) throw ServerError(3701, {each});
      if (name == "master" || name == surroundings_.database) throw ServerError(3702, {each});
      session_->release(name);
      if (!session_->server().remove(name)) throw ServerError(3702, {each});
      session_->write("master", [&] { session_->sqlite().run("DELETE FROM _master.sysdatabases WHERE name = ?", {name}); });
    });
  }
  return true;
}

bool Connection::run(const UseDatabase& statement) {
  const std::string name = lowerCase(statement.name);
  session_->attach(name);
  noteDatabase(name);
  surroundings_.database = name;
  return true;
}

// Transactions and options

bool Connection::run(const TransactionControl& step) {
  if (isOnlyAsked()) return !noExecute_;
  try {
    if (step.kind == TransactionControl::begin) session_->begin(step.name);
    if (step.kind == TransactionControl::commit) session_->commit();
    if (step.kind == TransactionControl::rollback) session_->rollback(step.name);
    if (step.kind == TransactionControl::save) session_->save(step.name, surroundings_.database);
  } catch (const ServerError& error) {
    if (error.number != 3902 && error.number != 3903) throw;
    report_(error);  // told, but no failure
  }
  return true;
}

bool Connection::run(const SetOption& option) {
  const bool on = option.value == "on";
  if (option.option == "noexec") noExecute_ = on;
  if (noExecute_ && !formatOnly_) return false;
  if (option.option == "fmtonly") formatOnly_ = on;
  if (option.option == "textsize") {
    const std::size_t size = std::stoull(option.value);
    textSize_ = size == 0 ? INT32_MAX : std::min<std::size_t>(size, INT32_MAX);
  }
  if (option.option == "dateformat") surroundings_.dateOrder = option.value;
  if (option.option == "isolation") {
    const bool keepsView = option.value == "repeatable read" || option.value == "serializable";
    session_->isolation = keepsView ? Session::Isolation::repeatable : Session::Isolation::readCommitted;
  }
  if (option.option == "identity_insert") {
    session_->catalog().refresh();
    const Table& table = findChangeableTable(scene(), option.table);
    identityInsert_ = on ? std::optional(table) : std::nullopt;
  }
  return false;
}

}  // namespace platform::sqlserver
