#include "vantile/rows/database/rowsql.h"

#include "hostapi/database/sqlname.h"
#include "mbcs/mbcs.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/database/sqlliteral.h"

namespace vn {

using namespace vm;

namespace {

// Questions to a driver.

class List {  // texts with something between them
 public:
  explicit List(std::string_view between) : between_(between) {}
  void add(std::string_view item) { text_.append(text_.empty() ? "" : between_).append(item); }
  const std::string& text() const { return text_; }

 private:
  std::string_view between_;
  std::string text_;
};

}  // namespace

RowSqlBuilder::RowSqlBuilder(const VnTable& table, const Transaction& database)
    : database_(database), table_(sqlName(table.updateTable, database)) {
  for (const VnColumn& column : table.columns) {
    const int number = int(columns_.size());
    Column& known = columns_.emplace_back();
    if (!isDatabaseColumn(column)) continue;
    const std::string_view fullName = column.dbName.empty() ? column.name : column.dbName;
    const std::string_view name = lastNamePart(fullName);
    const bool isTimestamp = column.type.type == VnValueType::timestamp;
    known = {sqlName(name, database), column.type, column.key, column.update && !isTimestamp};
    if (column.identity) identity_ = number;
    if (isTimestamp && (!timestamp_ || fullName.substr(0, fullName.find('.')) == table.updateTable)) {
      timestamp_ = number;
      timestampName_ = mbcs::compareNoCase(name, "timestamp") == 0 ? name : "timestamp";
    }
    if (isTimestamp || column.update) reselected_.push_back(number);

    const bool isLeftOut = !column.updateWhereClause ||
                           (column.type.type == VnValueType::dateTime && database.capability(DbOperation::excludesDateTimesFromWhere)) ||
                           (column.type.type == VnValueType::time && database.capability(DbOperation::excludesTimesFromWhere));
    if (column.key)
      known.compared = Column::always;
    else if (!isLeftOut && table.updateWhere == 1 && column.update)
      known.compared = Column::always;
    else if (!isLeftOut && table.updateWhere == 2)
      known.compared = Column::whenChanged;
  }
  if (!timestamp_) return;
  if (database.capability(DbOperation::quotesTimestampName)) timestampName_ = database.qualifyName(timestampName_);
  quotesTimestamp_ = database.capability(DbOperation::quotesTimestampValue);
}

std::string RowSqlBuilder::value(int column, const Cell& cell) const {
  return sqlLiteral(cell, columns_[std::size_t(column)].type, database_);
}

std::string RowSqlBuilder::condition(int column, const Cell& cell) const {
  return name(column) + (cell.isNull() ? " IS NULL" : " = " + value(column, cell));
}

std::string RowSqlBuilder::where(const Rows& rows, const Row& row) const {
  List terms("AND ");
  for (int i = 1; i < int(columns_.size()); i++) {
    const Column& column = columns_[std::size_t(i)];
    const bool isCompared = timestamp_ ? column.isKey : column.compared == Column::always;
    if (isCompared || (!timestamp_ && column.compared == Column::whenChanged && rows.isChanged(row, i)))
      terms.add(condition(i, rows.original(row, i)) + " ");
  }
  std::string text = " WHERE " + terms.text();
  if (!timestamp_) return text;
  const std::string stamp = value(timestamp_, row.cells()[timestamp_]);
  const bool isQuoted = quotesTimestamp_ && stamp.starts_with("0x");
  return text + " AND tsequal(" + timestampName_ + ", " + (isQuoted ? "'" + stamp + "'" : stamp) + ") ";
}

std::string RowSqlBuilder::remove(const Rows& rows, const Row& row) const { return "DELETE FROM " + table_ + where(rows, row); }

std::string RowSqlBuilder::insert(const Row& row) const {
  List names(", "), values(", ");
  for (int i = 1; i < int(columns_.size()); i++) {
    const Cell& cell = row.cells()[i];
    if (!columns_[std::size_t(i)].isWritten || i == identity_ || cell.isNull()) continue;
    names.add(name(i));
    values.add(value(i, cell));
  }
  return names.text().empty() ? "" : "INSERT INTO " + table_ + " ( " + names.text() + " ) VALUES ( " + values.text() + " )";
}

std::string RowSqlBuilder::update(const Rows& rows, const Row& row) const {
  List changes(", ");
  for (int i = 1; i < int(columns_.size()); i++)
    if (columns_[std::size_t(i)].isWritten && rows.isChanged(row, i)) changes.add(name(i) + " = " + value(i, row.cells()[i]));
  return changes.text().empty() ? "" : "UPDATE " + table_ + " SET " + changes.text() + where(rows, row);
}

std::string RowSqlBuilder::reselect(const Rows& rows, const Row& row) const {
  List names(", "), keys(" AND ");
  for (const int column : reselected_) names.add(name(column));
  for (int i = 1; i < int(columns_.size()); i++)
    if (columns_[std::size_t(i)].isKey) keys.add(condition(i, rows.original(row, i)));
  return "SELECT " + names.text() + " FROM " + table_ + " WHERE " + keys.text();
}

std::string RowSqlBuilder::selectTimestamp(const Row& row, const Cell& identity) const {
  List keys("AND ");
  for (int i = 1; i < int(columns_.size()); i++)
    if (columns_[std::size_t(i)].isKey) keys.add(condition(i, i == identity_ && row.cells()[i].isNull() ? identity : row.cells()[i]) + " ");
  return "select " + timestampName_ + " from " + table_ + " where " + keys.text();
}

}  // namespace vn
