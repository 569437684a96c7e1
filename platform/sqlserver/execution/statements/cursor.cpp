#include "platform/sqlserver/execution/statements/cursor.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "platform/sqlserver/execution/statements/dml.h"
#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

using StoredRow = std::vector<Datum>;

// Parses a batch that has to consist of one statement of this kind. `description` names the kind in the error.
template <typename Kind>
Kind parseSingleStatement(std::string_view text, std::string_view description) {
  std::vector<Statement> statements = parseBatch(text).statements;
  if (statements.size() != 1 || !std::holds_alternative<Kind>(statements[0])) throw notSupported(description);
  return std::get<Kind>(std::move(statements[0]));
}

Expression hasRowId(std::int64_t id) {
  const Expression literal{.kind = Expression::Kind::literal, .value = id, .type = decimalType(maxNarrowPrecision, 0)};
  return {.kind = Expression::Kind::comparison, .text = "=", .operands = {{.kind = Expression::Kind::rowId}, literal}};
}

StoredRow storedRowOf(const PreparedStatement& statement, std::size_t columnCount) {
  StoredRow row;
  for (std::size_t column = 0; column < columnCount; column++) row.push_back(statement.datum(int(column)));
  return row;
}

// A cursor works on a connection of its own. The client's connection may stand in a procedure whose rows are pending, and the database
// and the privileges of that procedure are not the cursor's.
Connection connectionForCursor(const Connection& client) {
  Connection connection{client.session, client.state, client.options};
  if (client.frames.size() > 1) {
    connection.state.database = client.frames[1].caller.database;
    connection.state.dateOrder = client.frames[1].caller.dateOrder;
  }
  return connection;
}

class RowCursor : public ServerCursor {
 public:
  RowCursor(const Connection& client, std::function<void(const ServerError&)> reportError, const CursorOptions& options)
      : connection_(connectionForCursor(client)), session_(*client.session), reportError_(std::move(reportError)), options_(options) {}
  ~RowCursor() override { session_.deactivate(); }

  bool open(std::string_view select) {
    return attempt([&] { collectRows(parseSingleStatement<Query>(select, "a cursor on anything but one SELECT")); });
  }

  const std::vector<Column>& columns() const override { return columns_; }
  std::ptrdiff_t rowCount() const override { return table_ ? std::ssize(rowIds_) : std::ssize(copiedRows_); }
  bool bind(int column, Bind type) override;
  Row fetch(Fetch direction, long offset) override;
  const Value& value(int column) const override { return converted_->value(column); }
  bool update(std::string_view statement) override;
  bool remove(std::string_view statement) override;

  // Replaces the text or image value in the first column of the first row. Returns noMoreRows if there is no such row.
  Row writeText(std::string_view bytes);

 private:
  // Runs `work` on behalf of the connection. Returns false if it has thrown an error, which is then reported.
  bool attempt(const std::function<void()>& work);

  void collectRows(Query query);
  void collectRowIds(Query query);
  const Table& requireOwnTable(const StatementContext& context) const;
  std::optional<StoredRow> readRow(std::ptrdiff_t index);
  void convertCurrentRow();

  void requireWritable() const;
  template <typename Change>
  void changeCurrentRow(Change change);

  Connection connection_;
  Session& session_;
  const std::function<void(const ServerError&)> reportError_;
  const CursorOptions options_;

  std::vector<ResultColumn> resultColumns_;
  std::vector<Column> columns_;
  std::map<int, Bind> bindings_;

  // A cursor that stores row ids has the full name of its table, and a query that reads a row once it is given a condition.
  std::optional<ObjectName> table_;
  int tableId_ = 0;
  Select rowSelect_;
  std::vector<std::int64_t> rowIds_;

  std::vector<StoredRow> copiedRows_;

  // This is -1 before the first row and rowCount() after the last.
  std::ptrdiff_t position_ = -1;

  // The row at `position_` as it was fetched, and its values for the client.
  std::optional<StoredRow> currentRow_;
  std::optional<ResultSet> converted_;
};

bool RowCursor::attempt(const std::function<void()>& work) {
  session_.activate(connection_.state, connection_.waitCallback);
  connection_.state.statementTicks = currentTicks();
  connection_.state.transactionCount = session_.transactionCount();

  try {
    work();
    return true;
  } catch (const ServerError& error) {
    reportError_(error);
  } catch (const SqliteFailure& failure) {
    reportError_(session_.handleFailure(failure));
  }
  return false;
}

// Reading

void RowCursor::collectRows(Query query) {
  session_.prepareToRead();
  const QueryTranslation translation = translate(connection_.statementContext(), query);
  resultColumns_ = translation.columns;
  for (const ResultColumn& column : resultColumns_) columns_.push_back(describeColumn(column, connection_.options));

  if (options_.scroll != CursorScroll::insensitive && std::ranges::all_of(resultColumns_, &ResultColumn::updatable)) {
    const Table& table = connection_.statementContext().requireTable(query.selects[0].from[0].table);
    if (!table.isSystemTable && !table.isView()) {
      table_ = {table.database, table.owner, table.name};
      tableId_ = table.id;
      return collectRowIds(std::move(query));
    }
  }

  PreparedStatement rows = session_.sqlite().queryBorrowing(translation.sql, translation.parameters);
  while (rows.step()) copiedRows_.push_back(storedRowOf(rows, resultColumns_.size()));
}

void RowCursor::collectRowIds(Query query) {
  Select& select = query.selects[0];
  select.from[0].table = *table_;
  rowSelect_ = select;

  // SQLite has no locks on rows, so locking takes the write lock of the whole database.
  const bool locks = options_.lock == CursorLock::lock || select.from[0].holdsLock;
  if (locks) session_.lockForTransaction(table_->database);

  // ORDER BY may refer to the select list. Otherwise it is dropped, so that no large value is read.
  if (query.orderBy.empty()) select.items.clear();
  select.items.push_back({{.kind = Expression::Kind::rowId}});

  const QueryTranslation translation = translate(connection_.statementContext(), query);
  PreparedStatement rows = session_.sqlite().queryBorrowing(translation.sql, translation.parameters);
  while (rows.step()) rowIds_.push_back(rows.integer(int(translation.columns.size()) - 1));
}

// The row ids mean nothing in a table that has taken the name since the cursor was opened.
const Table& RowCursor::requireOwnTable(const StatementContext& context) const {
  const Table& table = context.requireTable(*table_);
  if (table.id != tableId_) throw notSupported("a cursor whose table has been replaced");
  return table;
}

// Returns nullopt if the row has been deleted since the cursor was opened.
std::optional<StoredRow> RowCursor::readRow(std::ptrdiff_t index) {
  if (!table_) return copiedRows_[index];

  const StatementContext context = connection_.statementContext();
  requireOwnTable(context);
  rowSelect_.where = hasRowId(rowIds_[index]);
  const QueryTranslation translation = translate(context, Query{.selects = {rowSelect_}});
  const auto packedType = [](const ResultColumn& column) { return packType(column.type); };
  if (!std::ranges::equal(translation.columns, resultColumns_, {}, packedType, packedType)) {
    throw notSupported("a cursor whose table has been altered");
  }

  PreparedStatement row = session_.sqlite().queryBorrowing(translation.sql, translation.parameters);
  if (!row.step()) return std::nullopt;
  return storedRowOf(row, resultColumns_.size());
}

bool RowCursor::bind(int column, Bind type) {
  if (column < 1 || column > std::ssize(columns_)) return false;
  bindings_[column] = type;
  return true;
}

Row RowCursor::fetch(Fetch direction, long offset) {
  const bool isFetched = attempt([&] {
    const bool goesForward = direction == Fetch::first || direction == Fetch::next || (direction == Fetch::relative && offset >= 0);
    if (options_.scroll == CursorScroll::forward && !goesForward) throw notSupported("scrolling back in a forward-only cursor");

    // A deleted row is skipped by `step`. With a step of 0 the fetch finds no row instead.
    const struct {
      Fetch direction;
      std::ptrdiff_t start;
      int step;
    } moves[] = {
        {Fetch::first, 0, 1},
        {Fetch::next, position_ + 1, 1},
        {Fetch::previous, position_ - 1, -1},
        {Fetch::last, rowCount() - 1, -1},
        {Fetch::absolute, offset - 1, 0},
        {Fetch::relative, position_ + offset, 0},
    };
    const auto& move = *std::ranges::find_if(moves, [&](const auto& candidate) { return candidate.direction == direction; });

    session_.prepareToRead();
    currentRow_.reset();
    position_ = std::clamp<std::ptrdiff_t>(move.start, -1, rowCount());
    for (; position_ >= 0 && position_ < rowCount(); position_ += move.step) {
      currentRow_ = readRow(position_);
      if (currentRow_) return convertCurrentRow();
      if (move.step == 0) return;
    }
  });
  if (!isFetched) return rowFailed;
  return currentRow_ ? rowRead : noMoreRows;
}

// The row passes through a query that selects its own parameters, so that it is converted like the row of any other result.
void RowCursor::convertCurrentRow() {
  const ConnectionOptions& limits = connection_.options;
  const std::size_t textLimit = options_.ignoresTextLimits ? SIZE_MAX : std::min(limits.textLimit, limits.textSize);
  const std::string sql = "SELECT " + join(",", std::vector<std::string>(resultColumns_.size(), "?"));

  // Only a cursor that can change the row needs its stored values afterwards.
  StoredRow row = options_.lock == CursorLock::readOnly ? std::move(*currentRow_) : *currentRow_;
  converted_.emplace(session_.sqlite(), QueryTranslation{.sql = sql, .parameters = std::move(row), .columns = resultColumns_}, textLimit);
  for (const auto& [column, type] : bindings_) converted_->bind(column, type);

  converted_->next();
  const bool isClamped = converted_->hasClampedValue();

  // This finds the end of the query, which then keeps nothing open.
  converted_->next();
  if (isClamped) reportError_(ServerError(ErrorCode::valueDidNotFit));
}

// Changing

void RowCursor::requireWritable() const {
  if (!table_ || options_.lock == CursorLock::readOnly) throw ServerError(ErrorCode::cursorIsReadOnly);
}

// The row is compared and changed under one write lock, so that no other session can come in between.
template <typename Change>
void RowCursor::changeCurrentRow(Change change) {
  requireWritable();
  if (!currentRow_) throw ServerError(ErrorCode::cursorHasNoRow);
  change.where = hasRowId(rowIds_[position_]);

  std::optional<StoredRow> changedRow;
  session_.write(table_->database, [&] {
    const StatementContext context = connection_.statementContext();
    if (&context.requireTable(change.table) != &requireOwnTable(context)) {
      throw ServerError(ErrorCode::tableNotInCursor, {change.table.name});
    }

    // A locking cursor compares too, because the row may have been fetched before the present transaction began.
    if (readRow(position_) != currentRow_) throw ServerError(ErrorCode::timestampChanged);

    const ChangeTranslation translation = translate(context, change);
    const Table table = *translation.table;
    try {
      session_.sqlite().queryBorrowing(translation.sql, translation.parameters).step();
    } catch (const SqliteFailure& failure) {
      throw session_.handleFailure(failure, &table);
    }
    changedRow = readRow(position_);
  });
  currentRow_ = std::move(changedRow);
}

bool RowCursor::update(std::string_view statement) {
  const std::string text = CodePage::active().toUtf8(statement);
  return attempt([&] { changeCurrentRow(parseSingleStatement<Update>(text, "changing a cursor's row by anything but one UPDATE")); });
}

bool RowCursor::remove(std::string_view statement) {
  const std::string text = CodePage::active().toUtf8(statement);
  return attempt([&] {
    if (text.empty()) return changeCurrentRow(Delete{.table = table_.value_or(ObjectName())});
    changeCurrentRow(parseSingleStatement<Delete>(text, "deleting a cursor's row by anything but one DELETE"));
  });
}

Row RowCursor::writeText(std::string_view bytes) {
  bool isWritten = false;
  const bool hasSucceeded = attempt([&] {
    requireWritable();
    const Type& type = resultColumns_[0].type;
    if (!type.isLargeObject()) throw incompatibleTypes(typeOf(TypeKind::image), type);
    if (rowIds_.empty()) return;

    std::vector<Datum> parameters{rowIds_[0]};
    if (type.isText()) {
      parameters.emplace_back(CodePage::active().toUtf8(bytes));
    } else {
      parameters.emplace_back(Bytes{std::string(bytes)});
    }
    session_.write(table_->database, [&] {
      const StatementContext context = connection_.statementContext();
      const Table& table = requireOwnTable(context);
      const Expression& item = rowSelect_.items[0].value;
      const TableColumn& column = item.kind == Expression::Kind::column ? table.requireColumn(item.text) : table.columns[0];
      context.requireRight(Action::update, table, &column);

      const std::string sql = "UPDATE " + table.sqlName() + " SET " + quoteIdentifier(column.name) + "=?2 WHERE " + rowIdColumn + "=?1";
      session_.sqlite().queryBorrowing(sql, parameters).step();
      isWritten = sqlite3_changes64(session_.sqlite().handle()) > 0;
    });
  });
  if (!hasSucceeded) return rowFailed;
  return isWritten ? rowRead : noMoreRows;
}

}  // namespace

std::unique_ptr<ServerCursor> openCursor(const Connection& connection, std::function<void(const ServerError&)> reportError,
                                         std::string_view select, const CursorOptions& options) {
  auto cursor = std::make_unique<RowCursor>(connection, std::move(reportError), options);
  if (!cursor->open(select)) return nullptr;
  return cursor;
}

Row writeLargeValue(const Connection& connection, std::function<void(const ServerError&)> reportError, const LargeValuePlace& place,
                    std::string_view bytes) {
  RowCursor cursor(connection, std::move(reportError), {.lock = CursorLock::values});
  if (!cursor.open("SELECT " + place.column + " FROM " + place.table + " " + place.where)) return rowFailed;
  return cursor.writeText(bytes);
}

}  // namespace platform::sqlserver
