#include "vantile/rows/database/rowsql.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <optional>
#include <string_view>
#include <utility>

#include "hostapi/database/sqlname.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/record/columns.h"
#include "vantile/record/messages.h"
#include "vantile/rows/database/lostletters.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/database/sqlliteral.h"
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
  constexpr vm::DateUnit millisecond = vm::fractionUnit(3);
  constexpr unsigned lastOfSecond = 998'000;  // in microseconds
  return vm::endOf(value.microseconds < lastOfSecond ? millisecond : vm::DateUnit::second, value);
}

bool isSmallInteger(double number) {
  constexpr double greatest = 1e15;
  return std::abs(number) < greatest && number == std::trunc(number);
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
  for (const int number : databaseColumns(table)) {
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
      insertsByProcedure_(table.insertMethod.type == MethodType::procedure && !table.insertMethod.name.empty()),
      hasUnicode_(database.capability(DbOperation::isVersion7OrLater)),
      hasFineTimes_(hasUnicode_) {
  const int ownTimestamp = timestampColumnOf(table);
  for (const int number : databaseColumns(table)) {
    const VnColumn& column = table.columns[std::size_t(number) - 1];
    const bool isTimestamp = column.type.type == VnValueType::timestamp;
    columns_[std::size_t(number) - 1] = {.sqlName = vm::sqlName(vm::lastNamePart(databaseNameOf(column)), database),
                                         .type = column.type,
                                         .isKey = column.key,
                                         .isWritable = column.update && !isTimestamp,
                                         .holdsLongTexts = holdsLongTexts(column),
                                         .comparison = comparisonFor(column, table, database)};
    if (column.identity) identityColumn_ = number;
    if (column.update || isTimestamp) reselectedColumns_.push_back(number);
    if (column.key && !holdsLongTexts(column)) keyColumns_.push_back(number);

    const bool isNeeded = column.update || column.key || number == ownTimestamp;
    if (isNeeded) ownColumns_.push_back(number);
    if (!isNeeded && !column.identity && !namesUpdateTable(column, table)) continue;
    namedColumns_.push_back(number);
    if (!isNeeded && !isTimestamp) displayedColumns_.push_back(number);
  }
  findTimestampColumn(table);
  findPartsOfDateTimes(table);
}

void RowSqlBuilder::findPartsOfDateTimes(const VnTable& table) {
  const auto partsOf = [&](VnValueType type) {
    std::vector<int> columns;
    for (const int number : databaseColumns(table))
      if (infoOf(number).type.type == type) columns.push_back(number);
    return columns;
  };
  const auto nameOf = [&](int number) { return databaseNameOf(table.columns[std::size_t(number) - 1]); };
  const std::vector<int> times = partsOf(VnValueType::time);
  for (const int date : partsOf(VnValueType::date)) {
    const auto time = std::ranges::find_if(times, [&](int number) { return mbcs::compareNoCase(nameOf(date), nameOf(number)) == 0; });
    if (time == times.end()) continue;
    columns_[std::size_t(date) - 1].otherPart = *time;
    columns_[std::size_t(*time) - 1].otherPart = date;
  }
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

// Returns what a statement writes into the column. If another column shows the other part of the same datetime, both parts are written.
std::string RowSqlBuilder::currentLiteral(int column, const Row& row, RowStatement& statement) const {
  const Cell& value = row.cells()[column];
  const int otherPart = infoOf(column).otherPart;
  if (!otherPart) return literal(column, value, statement);

  const bool isDate = infoOf(column).type.type == VnValueType::date;
  const Cell& date = isDate ? value : row.cells()[otherPart];
  const Cell& time = isDate ? row.cells()[otherPart] : value;
  if (time.isNull()) return literal(isDate ? column : otherPart, date, statement);
  if (date.isNull()) {
    statement.error = message(Message::timeWithoutDate, {columnName(column)});
    return "?";
  }

  const VnDateTime whole = vm::withDateOf(restrictToType(VnValueType::time, time.dateTime()), date.dateTime());
  return sqlLiteral(whole, {VnValueType::dateTime}, database_).value();
}

// The database may store a date with a time, of which the Vantile has read only one. Dates are therefore compared by day, and times by the
// text that the server makes of the time of day.
std::string RowSqlBuilder::condition(int column, const Cell& value, RowStatement& statement) const {
  if (value.isNull()) return columnName(column) + " IS NULL";
  if (infoOf(column).type.type == VnValueType::time) return timeCondition(column, value);
  if (infoOf(column).type.type == VnValueType::dateTime && hasFineTimes_) return momentCondition(column, value, statement);
  if (infoOf(column).type.type == VnValueType::real) return realCondition(column, value, statement);
  if (infoOf(column).type.type != VnValueType::date) return columnName(column) + " = " + literal(column, value, statement);

  const std::string lowerBound = columnName(column) + " >= " + literal(column, value, statement);
  const std::optional<VnDateTime> nextDay = vm::addDays(value.dateTime(), 1);
  return nextDay ? lowerBound + " AND " + columnName(column) + " < " + literal(column, *nextDay, statement) : lowerBound;
}

// A datetime counts in units of 3.33 milliseconds, so the server can have rounded the value.
std::string RowSqlBuilder::timeCondition(int column, const Cell& value) const {
  constexpr std::size_t sizeUpToSeconds = 8;
  constexpr int greatestDifference = 2;
  const int milliseconds = int(value.dateTime().microseconds) / 1000;
  return "CONVERT(char(8), " + columnName(column) + ", 108) = '" + rawText(value, VnValueType::time).substr(0, sizeUpToSeconds) +
         "' AND DATEPART(ms, " + columnName(column) + ") BETWEEN " + std::to_string(milliseconds - greatestDifference) + " AND " +
         std::to_string(milliseconds + greatestDifference);
}

// A literal with an exponent is a double, with which the server compares all digits that a stored real has as a double: 46999998464 is not
// 4.7e+10. The column can also be a double itself, though.
std::string RowSqlBuilder::realCondition(int column, const Cell& value, RowStatement& statement) const {
  const std::string number = literal(column, value, statement);
  const std::string equality = columnName(column) + " = " + number;
  using Limits = std::numeric_limits<float>;
  const double size = value.isNull() ? 0 : std::abs(value.number());
  const bool isCompared = number.find_first_of("eE") != number.npos && size >= Limits::min() && size <= Limits::max();
  return isCompared ? "(" + equality + " OR " + columnName(column) + " = CONVERT(real, " + number + "))" : equality;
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

// Several rows can have the same day or the same time of day. A statement whose key contains one must then find none of them instead of
// all. Returns the term that ensures this, or an empty text if the key has no date and no time.
std::string RowSqlBuilder::singleRowCondition(const KeyValues& valueOf, RowStatement& statement) const {
  SeparatedList keys(" AND ");
  bool isPartial = false;
  for (int column = 1; column <= columnCount(); column++) {
    if (!infoOf(column).isKey) continue;
    keys.add(condition(column, valueOf(column), statement));
    const VnValueType type = infoOf(column).type.type;
    isPartial = isPartial || ((type == VnValueType::date || type == VnValueType::time) && !valueOf(column).isNull());
  }
  return isPartial ? "1 = (SELECT COUNT(*) FROM " + tableName_ + " WHERE " + keys.text() + ")" : "";
}

// In a key, a question mark is taken literally, because a pattern could select other rows. `checkKeyHasItsLetters` refuses the rows that
// are not meant by it.
std::string RowSqlBuilder::originalCondition(int column, const Cell& value, RowStatement& statement) const {
  const bool isPattern = !infoOf(column).isKey && mayLackLetters(value, valueType(column));
  return isPattern ? lookalikeCondition(columnName(column), value.text(), hasUnicode_) : condition(column, value, statement);
}

RowSqlBuilder::Lookalikes RowSqlBuilder::lookalikesOf(const Rows& rows, const Row& row) const {
  Lookalikes result;
  RowStatement statement;
  SeparatedList keys(" AND ");
  SeparatedList exactTexts(" AND ");
  for (int column = 1; column <= columnCount(); column++) {
    if (!isKey(column)) continue;
    const Cell& value = rows.original(row, column);
    const std::string exactCondition = condition(column, value, statement);
    const bool isPattern = mayLackLetters(value, valueType(column));
    keys.add(isPattern ? lookalikeCondition(columnName(column), value.text(), hasUnicode_) : exactCondition);
    if (!isPattern) continue;
    exactTexts.add(exactCondition);
    result.key = value.text();
  }
  if (!exactTexts.isEmpty()) result.clauses = " FROM " + tableName_ + " WHERE " + keys.text() + " AND NOT (" + exactTexts.text() + ")";
  return result;
}

bool RowSqlBuilder::inserts(std::string_view name) const {
  for (int column = 1; column <= columnCount(); column++)
    if (isInserted(column) && mbcs::compareNoCase(columnName(column), name) == 0) return true;
  return false;
}

// Returns whether the database may have something else in the column than the row had when it was saved, without anybody having changed it.
bool RowSqlBuilder::mayDifferInDatabase(const Rows& rows, const Row& row, int column) const {
  const bool isNull = rows.original(row, column).isNull();
  if (!row.hasFlag(Row::wasSavedElsewhere)) return isNull && row.hasFlag(Row::hasUnsentNulls);

  // A date without a time is saved with one.
  const int otherPart = infoOf(column).otherPart;
  return column == identityColumn_ || (isNull && otherPart && !rows.original(row, otherPart).isNull());
}

bool RowSqlBuilder::isCompared(const Rows& rows, const Row& row, int column) const {
  const ColumnInfo& info = infoOf(column);
  // A timestamp reveals every change by another user, so the other columns need not be compared.
  if (timestampColumn_ || info.isKey) return info.isKey;

  if (mayDifferInDatabase(rows, row, column)) return false;
  const bool isChanged = rows.isChanged(row, column) || (info.otherPart && rows.isChanged(row, info.otherPart));
  return info.comparison == Comparison::always || (info.comparison == Comparison::ifChanged && isChanged);
}

// Only a comparison for equality ensures that the database has the value of the cell and no more. A double can stand for a number with more
// digits.
bool RowSqlBuilder::isWholeValue(int column, const Cell& value) const {
  if (value.isNull()) return true;
  switch (valueType(column)) {
    case VnValueType::date:
    case VnValueType::time:
      return false;
    case VnValueType::dateTime:
      return !hasFineTimes_;
    case VnValueType::character:
      return !mayLackLetters(value, VnValueType::character);
    case VnValueType::number:
    case VnValueType::real:
    case VnValueType::decimal:
      return !timestampColumn_ || value.isDecimal() || isSmallInteger(value.number());
    default:
      return true;
  }
}

bool RowSqlBuilder::canBeInsertedAgain(const Rows& rows, const Row& row) const {
  // Together with a row, newer servers can delete the rows that refer to it.
  if (hasUnicode_) return false;

  for (int column = 1; column <= columnCount(); column++) {
    if (!isWritable(column)) continue;
    if (!timestampColumn_ && !isCompared(rows, row, column)) return false;
    if (!rows.isChanged(row, column) && !isWholeValue(column, row.cells()[column])) return false;
  }
  return true;
}

std::string RowSqlBuilder::whereClause(const Rows& rows, const Row& row, const Cell& timestamp, RowStatement& statement) const {
  SeparatedList terms("AND ");
  for (int column = 1; column <= columnCount(); column++) {
    if (!isCompared(rows, row, column)) continue;
    terms.add(originalCondition(column, rows.original(row, column), statement) + " ");
  }
  const auto originalKey = [&](int column) { return rows.original(row, column); };
  const std::string singleRow = singleRowCondition(originalKey, statement);
  if (!singleRow.empty()) terms.add(singleRow + " ");
  if (terms.isEmpty()) statement.error = message(Message::rowWithoutKey, {tableName_});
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
  const auto isAssigned = [&](int column) { return infoOf(column).isWritable && rows.isChanged(row, column); };
  for (int column = 1; column <= columnCount(); column++) {
    const int otherPart = infoOf(column).otherPart;
    const bool isAlreadyAssigned = otherPart && otherPart < column && isAssigned(otherPart);
    if (isAssigned(column) && !isAlreadyAssigned) assignments.add(columnName(column) + " = " + currentLiteral(column, row, statement));
  }

  if (!assignments.isEmpty())
    statement.sql = "UPDATE " + tableName_ + " SET " + assignments.text() + whereClause(rows, row, timestamp, statement);
  return statement;
}

RowStatement RowSqlBuilder::insertStatement(const Row& row) const {
  RowStatement statement;
  SeparatedList names(", ");
  SeparatedList values(", ");
  // In a new row, the server may put a default in place of a null.
  const auto isNamed = [&](int column) { return isInserted(column) && !(row.cells()[column].isNull() && row.hasFlag(Row::isNew)); };
  for (int column = 1; column <= columnCount(); column++) {
    const int otherPart = infoOf(column).otherPart;
    if (!isNamed(column) || (otherPart && otherPart < column && isNamed(otherPart))) continue;
    names.add(columnName(column));
    values.add(currentLiteral(column, row, statement));
  }

  if (!names.isEmpty()) statement.sql = "INSERT INTO " + tableName_ + " ( " + names.text() + " ) VALUES ( " + values.text() + " )";
  return statement;
}

std::string RowSqlBuilder::selectClause(const std::vector<int>& columns) const {
  SeparatedList names(", ");
  for (const int column : columns) names.add(column == timestampColumn_ ? timestampName_ : columnName(column));
  return "SELECT " + names.text() + " FROM " + tableName_ + " WHERE ";
}

RowStatement RowSqlBuilder::selectByKey(const std::vector<int>& columns, const KeyValues& valueOf) const {
  RowStatement statement;
  SeparatedList keys(" AND ");
  for (int column = 1; column <= columnCount(); column++)
    if (isKey(column)) keys.add(condition(column, valueOf(column), statement));
  const std::string singleRow = singleRowCondition(valueOf, statement);
  if (!singleRow.empty()) keys.add(singleRow);

  statement.sql = selectClause(columns) + keys.text();
  return statement;
}

RowStatement RowSqlBuilder::originalRowQuery(const Rows& rows, const Row& row, const std::vector<int>& columns) const {
  const auto originalKey = [&](int column) { return rows.original(row, column); };
  RowStatement statement = selectByKey(columns, originalKey);
  checkKeyIsKnown(row, originalKey, statement);
  return statement;
}

bool RowSqlBuilder::isKeyUnknown(const Row& row, int column, const Cell& value) const {
  if (!isKey(column)) return false;
  if (value.isNull()) return row.hasFlag(Row::hasUnsentNulls);
  const bool isChosenByDatabase = column == identityColumn_ || (!isWritable(column) && !insertsByProcedure_);
  return row.hasFlag(Row::wasSavedElsewhere) && isChosenByDatabase;
}

void RowSqlBuilder::checkKeyIsKnown(const Row& row, const KeyValues& valueOf, RowStatement& statement) const {
  for (int column = 1; column <= columnCount(); column++) {
    if (!isKeyUnknown(row, column, valueOf(column))) continue;

    // The database may number the column although the definition does not say so.
    const VnValueType type = valueType(column);
    const bool mayLackIdentity = column != identityColumn_ && !isDateTimeType(type) && type != VnValueType::character;
    statement.error = message(mayLackIdentity ? Message::newRowNotNumbered : Message::newRowNotFound, {columnName(column)});
    if (row.hasFlag(Row::wasStoredAsNew)) statement.error = storedRowMissing(valueOf);
    return;
  }
}

bool RowSqlBuilder::insertsOneRow(std::string_view sql) const {
  const std::vector<std::string_view> tokens = vm::tokensOf(sql);
  std::size_t next = 0;
  const auto accept = [&](std::string_view token) {
    const bool isNext = next < tokens.size() && mbcs::compareNoCase(tokens[next], token) == 0;
    if (isNext) next++;
    return isNext;
  };
  const auto acceptList = [&] {
    if (!accept("(")) return false;
    for (int depth = 1; depth > 0; next++) {
      if (next == tokens.size()) return false;
      depth += tokens[next] == "(" ? 1 : tokens[next] == ")" ? -1 : 0;
    }
    return true;
  };

  if (!accept("INSERT")) return false;
  accept("INTO");
  if (!std::ranges::all_of(vm::tokensOf(tableName_), accept)) return false;
  acceptList();
  return accept("VALUES") && acceptList() && next == tokens.size();
}

RowStatement RowSqlBuilder::savedRowQuery(const Row& row, const std::vector<int>& columns) const {
  return selectByKey(columns, [&](int column) { return row.cells()[column]; });
}

RowStatement RowSqlBuilder::insertedRowQuery(const Row& row, const std::vector<int>& columns) const {
  RowStatement statement;
  SeparatedList values(" AND ");
  for (const int column : ownColumns_) {
    const Cell& value = row.cells()[column];
    if (isInserted(column) && !infoOf(column).holdsLongTexts && !value.isNull()) values.add(condition(column, value, statement));
  }
  if (!values.isEmpty()) statement.sql = selectClause(columns) + values.text();
  return statement;
}

RowStatement RowSqlBuilder::storedRowQuery(const Rows& rows, const Row& row) const {
  const auto originalValue = [&](int column) { return rows.original(row, column); };
  RowStatement statement;
  SeparatedList values(" AND ");
  for (const int column : ownColumns_) {
    const Cell& value = rows.original(row, column);
    const bool isStored = isKey(column) || (isInserted(column) && !mayDifferInDatabase(rows, row, column));
    const bool isComparable = value.isNull() || !infoOf(column).holdsLongTexts;
    if (isStored && isComparable) values.add(condition(column, value, statement));
  }
  statement.sql = selectClause(ownColumns_) + values.text();
  if (values.isEmpty()) statement.error = storedRowMissing(originalValue);
  checkKeyIsKnown(row, originalValue, statement);
  return statement;
}

std::string RowSqlBuilder::storedRowMissing(const KeyValues& valueOf) const {
  RowStatement statement;
  SeparatedList keys(", ");
  SeparatedList values(", ");
  bool isKeyKnown = !keyColumns_.empty();
  for (const int column : ownColumns_) {
    const Cell value = valueOf(column);
    const bool isShown = isKey(column) || (isInserted(column) && !value.isNull());
    if (!isShown || infoOf(column).holdsLongTexts) continue;

    const std::string item = columnName(column) + (value.isNull() ? " IS NULL" : " = " + literal(column, value, statement));
    values.add(item);
    if (!isKey(column)) continue;
    keys.add(item);
    isKeyKnown = isKeyKnown && !value.isNull() && isInserted(column);
  }
  return message(Message::storedRowNotFound, {isKeyKnown ? keys.text() : values.text()});
}

RowStatement RowSqlBuilder::numberedRowQuery(const Row& row, const std::vector<int>& columns) const {
  RowStatement statement = insertedRowQuery(row, columns);
  if (statement.sql.empty()) return statement;

  // @@IDENTITY can be the number of another table, such as the log of a trigger. But only the new row has the greatest number of its own.
  const std::string number = columnName(identityColumn_);
  statement.sql += " AND " + number + " = @@IDENTITY AND " + number + " = (SELECT MAX(" + number + ") FROM " + tableName() + ")";
  return statement;
}

}  // namespace vn
