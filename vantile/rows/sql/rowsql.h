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

  // Leaves out the nulls of a new row.
  RowStatement insertStatement(const Row& row) const;

  // Selects `reselectedColumns()` by the row's original key.
  RowStatement reselectStatement(const Rows& rows, const Row& row) const;

  // Selects the timestamp by the row's current key.
  RowStatement timestampQuery(const Row& row) const;

  // Sets the error of a statement that looks for the row by these values of its key, if the database has chosen a part of them and nobody
  // has read it since. Other rows may really have a null there.
  void checkKeyIsKnown(const Row& row, const KeyValues& valueOf, RowStatement& statement) const;

  // Returns whether the database has chosen this part of the row's key.
  bool isKeyUnknown(const Row& row, int column, const Cell& value) const;

  // Returns the updatable columns and the timestamp columns.
  const std::vector<int>& reselectedColumns() const { return reselectedColumns_; }

  const std::vector<int>& keyColumns() const { return keyColumns_; }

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

  // Returns whether a DELETE finds no row in which others have changed a column that the INSERT writes.
  bool comparesInsertedColumns() const;

 private:
  // A column that is not in the database keeps the defaults.
  struct ColumnInfo {
    std::string sqlName{};
    VnColumnType type{};
    bool isKey = false;
    bool isWritable = false;
    Comparison comparison = Comparison::never;
  };

  static Comparison comparisonFor(const VnColumn& column, const VnTable& table, const Transaction& database);
  void findTimestampColumn(const VnTable& table);
  int columnCount() const { return int(columns_.size()); }
  const ColumnInfo& infoOf(int column) const { return columns_[std::size_t(column) - 1]; }

  // If a value has no literal, these set the error of `statement`.
  std::string literal(int column, const Cell& value, RowStatement& statement) const;
  std::string condition(int column, const Cell& value, RowStatement& statement) const;
  std::string momentCondition(int column, const Cell& value, RowStatement& statement) const;
  std::string whereClause(const Rows& rows, const Row& row, const Cell& timestamp, RowStatement& statement) const;

  const Transaction& database_;
  std::string tableName_;
  std::vector<ColumnInfo> columns_;

  // Whether the server can have more digits than a literal shows: in types for precise times, and in a real.
  bool hasMoreDigits_;
  std::vector<int> reselectedColumns_;
  std::vector<int> keyColumns_;
  int identityColumn_ = 0;
  int timestampColumn_ = 0;
  std::string timestampName_;
  bool quotesTimestampValue_ = false;

  // Whether the server compares timestamps with tsequal(), which fails the statement if the row has changed. Newer servers do not document
  // it. They get an ordinary comparison, which then finds no row.
  bool hasTimestampFunction_ = true;
};

}  // namespace vn
