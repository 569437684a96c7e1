#pragma once
// Protects long texts of which a retrieve has fetched only the beginning. A connection can limit their length with DBTextLimit, and saving
// such a text would delete the rest of it in the database.

#include <optional>
#include <string>

#include "hostapi/database/transaction.h"
#include "vantile/record/table.h"
#include "vantile/rows/database/updateplan.h"
#include "vantile/rows/sql/rowsql.h"
#include "vantile/rows/store/rows.h"

namespace vn {

class TextLimit {
 public:
  // The rows and the builder must outlive this object.
  TextLimit(const Rows& rows, const RowSqlBuilder& builder, Transaction& database);

  // Returns a message for the user if this statement would shorten a text in the database, and otherwise an empty text.
  std::string findLostText(const VnTable& table, const Row& row, PlannedStatement::Kind kind) const;

 private:
  bool isSent(int column, const Row& row, PlannedStatement::Kind kind, const VnUpdateMethod* method) const;
  bool isCut(int column, const Row& row) const;

  const Rows& rows_;
  const RowSqlBuilder& builder_;

  // The number of bytes to which the connection cuts long texts, or nullopt if it fetches them whole.
  std::optional<long> limit_;
};

}  // namespace vn
