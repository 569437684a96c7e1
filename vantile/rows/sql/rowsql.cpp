#include "vantile/rows/sql/rowsql.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string_view>
#include <utility>

#include "hostapi/database/sqlname.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/record/datacolumn.h"
#include "vantile/record/messages.h"
#include "vantile/rows/sql/sqlliteral.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// The values of the table's "updatewhere" property.
enum UpdateWhere { compareKeys = 0, compareKeysAndUpdatable = 1, compareKeysAndModified = 2 };

class SeparatedList {
 public:
  explicit SeparatedList(std::string_view separator) : separator_(separator) {}
  void add(std::string_view item) { text_.append(isEmpty() ? "" : separator_).append(item); }
  bool isEmpty() const { return text_.empty(); }
  const std::string& text() const { return text_; }

 private:
  std::string_view separator_;
  std::string text_;
};

// The result may start with the name of the table, as in "emp.id".
std::string_view databaseNameOf(const VnColumn& column) { return column.dbName.empty() ? column.name : column.dbName; }

// Returns whether the column's name says that it belongs to the update table, as in "emp.total".
bool namesUpdateTable(const VnColumn& column, const VnTable& table) {
  const std::string_view name = column.dbName;
  const std::string_view ownName = vm::lastNamePart(name);
  if (ownName.size() == name.size()) return false;

  const std::string_view qualifier = name.substr(0, name.size() - ownName.size() - 1);
  return mbcs::compareNoCase(vm::lastNamePart(qualifier), vm::lastNamePart(table.updateTable)) == 0;
}

// Returns the first moment whose literal differs from that of the value. No literal ends with 999 milliseconds; see vm::sqlMilliseconds().
std::optional<VnDateTime> nextLiteralMoment(const VnDateTime& value) {
  constexpr int millisecond = 1'000;  // in microseconds
  constexpr unsigned lastOfSecond = 998'000;
  return vm::nextMultiple(value.microseconds < lastOfSecond ? millisecond : vm::microsecondsPerSecond, value);
}

}  // namespace

Comparison comparisonOf(const VnColumn& column, const VnTable& table) {
  if (column.key) return Comparison::always;
  if (!column.updateWhereClause) return Comparison::never;
  if (table.updateWhere == compareKeysAndUpdatable && column.update) return Comparison::always;
  return table.updateWhere == compareKeysAndModified ? Comparison::ifChanged : Comparison::never;
}

// A join can select several timestamps. That of the update table is preferred, and otherwise the first one is used.
int timestampColumnOf(const VnTable& table) {
  int found = 0;
  for (const int number : dataColumnsOf(table)) {
    const VnColumn& column = table.columns[std::size_t(number) - 1];
    if (column.type.type != VnValueType::timestamp) continue;
    if (!found || namesUpdateTable(column, table)) found = number;
  }
  return found;
}

RowSqlBuilder::RowSqlBuilder(const VnTable& table, const Transaction& database)
    : database_(database),
      tableName_(vm::sqlName(table.updateTable, database)),
      columns_(table.columns.size()),
      hasMoreDigits_(database.capability(DbOperation::isVersion7OrLater)) {
  for (const int number : dataColumnsOf(table)) {
    const VnColumn& column = table.columns[std::size_t(number) - 1];
    const bool isTimestamp = column.type.type == VnValueType::timestamp;
    columns_[std::size_t(number) - 1] = {.sqlName = vm::sqlName(vm::lastNamePart(databaseNameOf(column)), database),
                                         .type = column.type,
                                         .isKey = column.key,
                                         .isWritable = column.update && !isTimestamp,
                                         .comparison = comparisonFor(column, table, database)};
    if (column.identity) identityColumn_ = number;
    if (column.update || isTimestamp) reselectedColumns_.push_back(number);
    if (column.key) keyColumns_.push_back(number);
  }
  findTimestampColumn(table);
}

Comparison RowSqlBuilder::comparisonFor(const VnColumn& column, const VnTable& table, const Transaction& database) {
  // Some databases store times less precisely than they were sent, so comparing them would fail.
  const bool isExcludedType = (column.type.type == VnValueType::dateTime && database.capability(DbOperation::excludesDateTimesFromWhere)) ||
                              (column.type.type == VnValueType::time && database.capability(DbOperation::excludesTimesFromWhere));
  return isExcludedType && !column.key ? Comparison::never : comparisonOf(column, table);
}

void RowSqlBuilder::findTimestampColumn(const VnTable& table) {
  timestampColumn_ = timestampColumnOf(table);
  if (!timestampColumn_) return;

  // Without a name from the database it is the one that such a column gets if its table does not name it.
  const VnColumn& column = table.columns[std::size_t(timestampColumn_) - 1];
  timestampName_ = column.dbName.empty() ? "timestamp" : vm::lastNamePart(column.dbName);
  hasTimestampFunction_ = !database_.capability(DbOperation::isVersion7OrLater);
  const bool needsQuotes = database_.capability(DbOperation::quotesTimestampName) || mbcs::compareNoCase(timestampName_, "timestamp") != 0;
  if (needsQuotes) timestampName_ = vm::sqlName(timestampName_, database_);
  quotesTimestampValue_ = database_.capability(DbOperation::quotesTimestampValue);
}

std::string RowSqlBuilder::literal(int column, const Cell& value, RowStatement& statement) const {
  if (auto text = sqlLiteral(value, infoOf(column).type, database_)) return std::move(*text);
  statement.error = message(Message::itemNotFinite, {columnName(column)});
  return "?";
}

std::string RowSqlBuilder::condition(int column, const Cell& value, RowStatement& statement) const {
  if (value.isNull()) return columnName(column) + " IS NULL";
  const VnValueType type = infoOf(column).type.type;
  const bool isMoment = type == VnValueType::dateTime || type == VnValueType::time;
  if (isMoment && hasMoreDigits_) return momentCondition(column, value, statement);

  const std::string text = literal(column, value, statement);
  const std::string condition = columnName(column) + " = " + text;
  const bool isFloat = type == VnValueType::real && text.find_first_of("eE") != text.npos;
  if (!isFloat || !hasMoreDigits_) return condition;

  // The server takes such a literal for a float, from which a real differs after some digits. But the column may have another type.
  return "(" + condition + " OR " + columnName(column) + " = convert(real, " + text + "))";
}

// A literal ends with the milliseconds, but the server may store a more precise time.
std::string RowSqlBuilder::momentCondition(int column, const Cell& value, RowStatement& statement) const {
  const std::string moment = literal(column, value, statement);
  if (!vm::hasTime(value.dateTime())) return columnName(column) + " = " + moment;

  // Many tables have the last moment that there is as the end of what is still valid.
  const std::optional<VnDateTime> next = nextLiteralMoment(value.dateTime());
  if (!next) return columnName(column) + " >= " + moment;
  return "(" + columnName(column) + " = " + moment + " OR " + columnName(column) + " > " + moment + " AND " + columnName(column) + " < " +
         literal(column, *next, statement) + ")";
}

// If there is no term, the keyword WHERE is still written. The database then refuses the statement instead of changing every row.
std::string RowSqlBuilder::whereClause(const Rows& rows, const Row& row, const Cell& timestamp, RowStatement& statement) const {
  const auto originalKey = [&](int column) { return rows.original(row, column); };
  const auto isCompared = [&](int column) {
    const ColumnInfo& info = infoOf(column);
    // A timestamp reveals every change by another user, so the other columns need not be compared.
    if (timestampColumn_ || info.isKey) return info.isKey;

    // The server may have put a default there.
    if (row.hasFlag(Row::hasUnsentNulls) && rows.original(row, column).isNull()) return false;
    return info.comparison == Comparison::always || (info.comparison == Comparison::ifChanged && rows.isChanged(row, column));
  };

  SeparatedList terms("AND ");
  for (int column = 1; column <= columnCount(); column++) {
    if (!isCompared(column)) continue;
    terms.add(condition(column, rows.original(row, column), statement) + " ");
  }
  checkKeyIsKnown(row, originalKey, statement);
  if (!timestampColumn_) return " WHERE " + terms.text();

  std::string value = literal(timestampColumn_, timestamp, statement);
  if (quotesTimestampValue_ && value.starts_with("0x")) value = "'" + value + "'";
  return " WHERE " + terms.text() + " AND " +
         (hasTimestampFunction_ ? "tsequal(" + timestampName_ + ", " + value + ")" : timestampName_ + " = " + value) + " ";
}

RowStatement RowSqlBuilder::deleteStatement(const Rows& rows, const Row& row, const Cell& timestamp) const {
  RowStatement statement;
  statement.sql = "DELETE FROM " + tableName_ + whereClause(rows, row, timestamp, statement);
  return statement;
}

RowStatement RowSqlBuilder::updateStatement(const Rows& rows, const Row& row, const Cell& timestamp) const {
  RowStatement statement;
  SeparatedList assignments(", ");
  for (int column = 1; column <= columnCount(); column++)
    if (infoOf(column).isWritable && rows.isChanged(row, column))
      assignments.add(columnName(column) + " = " + literal(column, row.cells()[column], statement));

  if (!assignments.isEmpty())
    statement.sql = "UPDATE " + tableName_ + " SET " + assignments.text() + whereClause(rows, row, timestamp, statement);
  return statement;
}

RowStatement RowSqlBuilder::insertStatement(const Row& row) const {
  RowStatement statement;
  SeparatedList names(", ");
  SeparatedList values(", ");
  for (int column = 1; column <= columnCount(); column++) {
    const Cell& value = row.cells()[column];

    // In a new row, the server may put a default in place of a null.
    if (!isInserted(column) || (value.isNull() && row.hasFlag(Row::isNew))) continue;
    names.add(columnName(column));
    values.add(literal(column, value, statement));
  }

  if (!names.isEmpty()) statement.sql = "INSERT INTO " + tableName_ + " ( " + names.text() + " ) VALUES ( " + values.text() + " )";
  return statement;
}

RowStatement RowSqlBuilder::reselectStatement(const Rows& rows, const Row& row) const {
  RowStatement statement;
  SeparatedList names(", ");
  for (const int column : reselectedColumns_) names.add(columnName(column));

  const auto originalKey = [&](int column) { return rows.original(row, column); };
  SeparatedList keys(" AND ");
  for (const int column : keyColumns_) keys.add(condition(column, originalKey(column), statement));
  checkKeyIsKnown(row, originalKey, statement);

  statement.sql = "SELECT " + names.text() + " FROM " + tableName_ + " WHERE " + keys.text();
  return statement;
}

RowStatement RowSqlBuilder::timestampQuery(const Row& row) const {
  RowStatement statement;
  SeparatedList keys("AND ");
  for (const int column : keyColumns_) keys.add(condition(column, row.cells()[column], statement) + " ");

  statement.sql = "select " + timestampName_ + " from " + tableName_ + " where " + keys.text();
  return statement;
}

bool RowSqlBuilder::inserts(std::string_view name) const {
  for (int column = 1; column <= columnCount(); column++)
    if (isInserted(column) && mbcs::compareNoCase(columnName(column), name) == 0) return true;
  return false;
}

bool RowSqlBuilder::comparesInsertedColumns() const {
  if (timestampColumn_) return true;
  for (int column = 1; column <= columnCount(); column++)
    if (isInserted(column) && infoOf(column).comparison != Comparison::always) return false;
  return true;
}

bool RowSqlBuilder::isKeyUnknown(const Row& row, int column, const Cell& value) const {
  return isKey(column) && value.isNull() && row.hasFlag(Row::hasUnsentNulls);
}

void RowSqlBuilder::checkKeyIsKnown(const Row& row, const KeyValues& valueOf, RowStatement& statement) const {
  // A new row may already be in the database, although that is not final yet.
  const auto unknown = std::ranges::find_if(keyColumns_, [&](int column) {
    const Cell value = valueOf(column);
    return isKeyUnknown(row, column, value) || (row.hasFlag(Row::isNew) && value.isNull());
  });
  if (unknown != keyColumns_.end()) statement.error = message(Message::newRowNotFound, {columnName(*unknown)});
}

}  // namespace vn
