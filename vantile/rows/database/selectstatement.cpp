#include "vantile/rows/database/selectstatement.h"

#include <optional>
#include <vector>

#include "hostapi/database/kqselect.h"
#include "hostapi/database/sqltext.h"
#include "mbcs/mbcs.h"
#include "platform/window/cursor.h"
#include "vantile/record/datacolumn.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/sql/querysql.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/argumentreferences.h"

namespace vn {

namespace {

bool selectUsesArguments(const VnTable& table) {
  // A connection only decides how names are quoted, which does not matter here.
  const Transaction unconnected({});
  const std::string sql = vm::selectToSql(table.retrieve, unconnected).value_or("");
  const auto references = argumentReferences(sql, table.arguments);
  return !references || !references->empty();
}

// Has the database describe the statement, and compares its columns with the table's. Returns the statement as SQL, or nullopt after
// reporting why it cannot be used.
std::optional<std::string> verifySelect(VnInstance& vantile, const std::string& statement) {
  const platform::WaitCursor waitCursor;
  const DatabaseHandle database = connectDatabase(vantile);
  if (!database || !vantile.table) return std::nullopt;

  const auto sql = vm::selectToSql(statement, *database);
  const auto refuse = [&](Message reason) {
    reportSelectError(vantile, *database, reason, sql.value_or(statement));
    return std::nullopt;
  };
  if (!sql) return refuse(Message::invalidSelectArguments);
  if (!callForeign(vantile, [&] { return database->prepareToDescribe(*sql) && database->describe(); })) return refuse(Message::selectError);

  const std::vector<int> columns = dataColumnsOf(*vantile.table);
  if (database->columns().size() != columns.size() || !bindResult(database->columns(), *vantile.table, columns)) {
    reportColumnMismatch(vantile, *database, *vantile.table, columns, *sql);
    return std::nullopt;
  }
  return sql;
}

// Returns an empty string unless the statement reads exactly one table.
std::string soleTableOf(const std::string& sql) {
  const std::vector<vm::TableRef> tables = vm::referencedTables(sql);
  if (tables.size() != 1) return {};
  return tables[0].owner.empty() ? tables[0].name : tables[0].owner + "." + tables[0].name;
}

}  // namespace

std::string withOwnCriteria(std::string sql, VnInstance& vantile) {
  const Query* const query = queryOf(vantile);
  if (!query) return sql;

  const ConnectionState& connection = connectionOf(vantile);
  if (connection.ownerTransaction) return withCriteria(std::move(sql), vantile, *query, *connection.ownerTransaction);
  if (connection.ownSettings.dbms.empty()) return sql;
  return withCriteria(std::move(sql), vantile, *query, Transaction(connection.ownSettings));
}

bool replaceSelect(VnInstance& vantile, const std::string& sql) {
  // An empty SELECT would turn the table into one that has none, and no other could be set afterwards.
  if (sql.empty() || !vantile.table || vantile.table->retrieve.empty() || selectUsesArguments(*vantile.table)) return false;

  if (!vantile.table->updateTable.empty()) {
    const auto verified = verifySelect(vantile, sql);
    if (!verified) return false;
    const std::string updateTable = soleTableOf(*verified);
    if (mbcs::compareNoCase(updateTable, vantile.table->updateTable) != 0) vantile.table->updateTable = updateTable;
  }

  vantile.table->retrieve = sql;
  markDefinitionChanged(vantile);
  return true;
}

}  // namespace vn
