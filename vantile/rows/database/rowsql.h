#pragma once
// Builds the statements that write a single row to the database or read it back.
//
// Applications see these texts in VNN_SQLPREVIEW and may parse them, so their exact spelling, blanks included, must not change.

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/transaction.h"
#include "vantile/record/table.h"
#include "vantile/rows/store/rows.h"

namespace vn {

// When the WHERE clause of DELETE and UPDATE compares a column with its original value.
enum class Comparison { never, always, ifChanged };

// Returns what the table's "updatewhere" property says about the column. Keys are always compared.
Comparison comparisonOf(const VnColumn& column, const VnTable& table);

// Returns the column whose timestamp reveals every change of the row, so that only the key is compared besides it. Returns 0 if the table
// has none.
int timestampColumnOf(const VnTable& table);

struct RowStatement {
  // An empty text means that there is nothing to send.
  std::string sql{};
  // If this is not empty, the statement must not be sent, because one of its values has no SQL literal, or because nobody knows the key of
  // the row. The text is a message for the user.
  std::string error{};
};

// The builder copies what it needs from the table, because the owner may change the definition between two statements. Columns are numbered
// from 1.
class RowSqlBuilder {
 public:
  using KeyValues = std::function<Cell(int column)>;

  RowSqlBuilder(const VnTable& table, const Transaction& database);

  // The WHERE clause of DELETE and UPDATE compares original values, as the table's "updatewhere" property says. It finds no row if another
  // user has changed one of them. `timestamp` is the one that the row has in the database; a table without timestamps ignores it.
  RowStatement deleteStatement(const Rows& rows, const Row& row, const Cell& timestamp) const;
  RowStatement updateStatement(const Rows& rows, const Row& row, const Cell& timestamp) const;

  // Names only the columns that are not null.
  RowStatement insertStatement(const Row& row) const;

  // Returns whether a statement that the owner has written is also a plain INSERT of one row into the table. Others may do so too.
  bool insertsOneRow(std::string_view sql) const;

  // Selects `reselectedColumns()` by the row's original key.
  RowStatement reselectStatement(const Rows& rows, const Row& row) const { return originalRowQuery(rows, row, reselectedColumns_); }

  // Selects some columns by the row's original key.
  RowStatement originalRowQuery(const Rows& rows, const Row& row, const std::vector<int>& columns) const;

  // Sets the error of a statement that looks for the row by these values of its key, if the database has chosen a part of them and nobody
  // has read it since. What the row has there, a null or a number that somebody has typed or copied, can be the key of another one.
  void checkKeyIsKnown(const Row& row, const KeyValues& valueOf, RowStatement& statement) const;

  // Returns whether the database has chosen this part of the row's key, so that `value` says nothing about it.
  bool isKeyUnknown(const Row& row, int column, const Cell& value) const;

  // Selects some columns by the row's current key.
  RowStatement savedRowQuery(const Row& row, const std::vector<int>& columns) const;

  // Selects them by all values that the INSERT of the row writes, for a row whose key is not known. There is no statement if it only writes
  // long texts, which the database cannot compare.
  RowStatement insertedRowQuery(const Row& row, const std::vector<int>& columns) const;

  // Does the same for a row that a trigger has inserted in place of the INSERT, so that only the session knows its number. That can also be
  // of another table into which the trigger has written later, so the row must have the number and the values.
  RowStatement numberedRowQuery(const Row& row, const std::vector<int>& columns) const;

  // Selects `ownColumns()` of a row that was new when it was stored in a file, by all that its INSERT has written if there was one. An item
  // that was null must still be null: otherwise somebody else has filled it in, or the database has put a default there.
  RowStatement storedRowQuery(const Rows& rows, const Row& row) const;

  // Returns a message for the user which says that the database does not have such a row as it was, and names the row by its key or, if
  // that is not known, by all its values.
  std::string storedRowMissing(const KeyValues& valueOf) const;

  // Returns whether the row can be deleted and inserted instead of being updated. The DELETE must compare all that the INSERT writes again,
  // so that nobody else's change can get lost, and the cells must hold all that the database has: no day without its time, for example, and
  // no text that may lack letters.
  bool canBeInsertedAgain(const Rows& rows, const Row& row) const;

  // The other rows whose keys are read as that of the given row, because the code page lacks some of their letters.
  struct Lookalikes {
    // The clauses of a SELECT that finds them. They are empty if the key cannot lack letters.
    std::string clauses{};
    // What is read of the key in which letters may be missing.
    std::string key{};
  };
  Lookalikes lookalikesOf(const Rows& rows, const Row& row) const;

  // Returns the updatable columns and the timestamp columns.
  const std::vector<int>& reselectedColumns() const { return reselectedColumns_; }

  // Returns the columns of the key, except long texts, which the database cannot compare.
  const std::vector<int>& keyColumns() const { return keyColumns_; }

  // These return the columns that the update table has. The first list has those that an update needs; the second one also has those whose
  // names say that they belong to the table.
  const std::vector<int>& ownColumns() const { return ownColumns_; }
  const std::vector<int>& namedColumns() const { return namedColumns_; }

  // Returns those of the second list that nothing here writes, such as computed columns.
  const std::vector<int>& displayedColumns() const { return displayedColumns_; }

  // These return 0 if the table has no such column.
  int timestampColumn() const { return timestampColumn_; }
  int identityColumn() const { return identityColumn_; }

  // These return names as a statement needs them, quoted if necessary.
  const std::string& tableName() const { return tableName_; }
  const std::string& columnName(int column) const { return infoOf(column).sqlName; }

  VnValueType valueType(int column) const { return infoOf(column).type.type; }

  bool isKey(int column) const { return infoOf(column).isKey; }
  bool isWritable(int column) const { return infoOf(column).isWritable; }

  // Returns whether an INSERT writes the column, if it is not null. A name must be written as a statement needs it.
  bool isInserted(int column) const { return isWritable(column) && column != identityColumn_; }
  bool inserts(std::string_view columnName) const;

 private:
  // A column that is not in the database keeps the defaults.
  struct ColumnInfo {
    std::string sqlName{};
    VnColumnType type{};
    bool isKey = false;
    bool isWritable = false;
    bool holdsLongTexts = false;
    Comparison comparison = Comparison::never;

    // Of a column that shows the day of a datetime, the one that shows its time of day, and the other way round. Otherwise 0.
    int otherPart = 0;
  };

  static Comparison comparisonFor(const VnColumn& column, const VnTable& table, const Transaction& database);
  void findTimestampColumn(const VnTable& table);
  void findPartsOfDateTimes(const VnTable& table);
  int columnCount() const { return int(columns_.size()); }
  const ColumnInfo& infoOf(int column) const { return columns_[std::size_t(column) - 1]; }

  // If a value has no literal, these set the error of `statement`.
  std::string literal(int column, const Cell& value, RowStatement& statement) const;
  std::string currentLiteral(int column, const Row& row, RowStatement& statement) const;
  std::string condition(int column, const Cell& value, RowStatement& statement) const;
  std::string timeCondition(int column, const Cell& value) const;
  std::string realCondition(int column, const Cell& value, RowStatement& statement) const;
  std::string momentCondition(int column, const Cell& value, RowStatement& statement) const;
  bool isWholeValue(int column, const Cell& value) const;
  std::string originalCondition(int column, const Cell& value, RowStatement& statement) const;
  std::string singleRowCondition(const KeyValues& valueOf, RowStatement& statement) const;
  RowStatement selectByKey(const std::vector<int>& columns, const KeyValues& valueOf) const;
  std::string selectClause(const std::vector<int>& columns) const;
  bool mayDifferInDatabase(const Rows& rows, const Row& row, int column) const;
  bool isCompared(const Rows& rows, const Row& row, int column) const;
  std::string whereClause(const Rows& rows, const Row& row, const Cell& timestamp, RowStatement& statement) const;

  const Transaction& database_;
  std::string tableName_;
  std::vector<ColumnInfo> columns_;

  // Whether a procedure inserts the rows. It may also write keys that a generated INSERT leaves to the database.
  bool insertsByProcedure_;

  // Whether the server has texts in Unicode, and so functions for them.
  bool hasUnicode_;

  // Whether the server has types for times that are more precise than a literal.
  bool hasFineTimes_;
  std::vector<int> reselectedColumns_;
  std::vector<int> keyColumns_;
  std::vector<int> ownColumns_;
  std::vector<int> namedColumns_;
  std::vector<int> displayedColumns_;
  int identityColumn_ = 0;
  int timestampColumn_ = 0;
  std::string timestampName_;
  bool quotesTimestampValue_ = false;

  // Whether the server compares timestamps with tsequal(), which fails the statement if the row has changed. Newer servers do not document
  // it. They get an ordinary comparison, which then finds no row.
  bool hasTimestampFunction_ = true;
};

}  // namespace vn
