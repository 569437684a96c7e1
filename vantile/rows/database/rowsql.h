#pragma once
// The statements that bring a single row to the database, or back from it.

#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/transaction.h"
#include "vantile/record/table.h"
#include "vantile/rows/store/rows.h"

namespace vn {

class RowSqlBuilder {  // keeps what it needs of the table: an owner may change the definition meanwhile
 public:
  RowSqlBuilder(const VnTable& table, const Transaction& database);
  std::string remove(const Rows& rows, const Row& row) const;
  std::string insert(const Row& row) const;                    // empty: nothing to send
  std::string update(const Rows& rows, const Row& row) const;  // likewise
  std::string reselect(const Rows& rows, const Row& row) const;
  std::string selectTimestamp(const Row& row, const Cell& identity) const;  // identity: when the row has not got it yet

  const std::vector<int>& reselected() const { return reselected_; }  // the columns of `reselect`
  int timestamp() const { return timestamp_; }                        // number of the column, 0: there is none
  int identity() const { return identity_; }
  const std::string& table() const { return table_; }
  const std::string& name(int column) const { return columns_[std::size_t(column)].name; }

 private:
  struct Column {
    std::string name{};  // empty: the database knows nothing of it
    VnColumnType type{};
    bool isKey = false, isWritten = false;  // written: in INSERT and UPDATE
    enum { never, always, whenChanged } compared = never;
  };
  std::string value(int column, const Cell& cell) const;
  std::string condition(int column, const Cell& cell) const;
  std::string where(const Rows& rows, const Row& row) const;

  const Transaction& database_;
  std::vector<Column> columns_{{}};  // [1] is the first
  std::vector<int> reselected_;
  std::string table_, timestampName_;
  int timestamp_ = 0, identity_ = 0;
  bool quotesTimestamp_ = false;
};

}  // namespace vn
