#include "hostapi/database/kqselect.h"
#include "hostapi/database/sqltext.h"
#include "mbcs/mbcs.h"
#include "platform/window/cursor.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/argumentreferences.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

// Nothing: it does not fit. Empty: no single table can be updated through it.
std::optional<std::string> tableOfSelect(VnInstance& vantile, const std::string& text) {
  const DatabaseHandle database = connectDatabase(vantile);
  if (!database || !vantile.table) return {};
  const auto sql = selectToSql(text, *database);
  const auto refuse = [&](Message reason) -> std::optional<std::string> {
    reportSelectError(vantile, *database, reason, sql.value_or(text));
    return {};
  };
  if (!sql) return refuse(Message::invalidSelectArguments);
  if (!callForeign(vantile, [&] { return database->prepareToDescribe(*sql) && database->describe(); })) return refuse(Message::selectError);
  const std::vector<int> columns = databaseColumns(*vantile.table);
  const bool fits = database->columns().size() == columns.size() && bindResult(database->columns(), *vantile.table, columns);
  if (!fits) return refuse(Message::columnListsDiffer);
  const std::vector<TableRef> tables = referencedTables(*sql);
  if (tables.size() != 1) return "";
  return tables[0].owner.empty() ? tables[0].name : tables[0].owner + "." + tables[0].name;
}

}  // namespace

bool replaceSelect(VnInstance& vantile, const std::string& sql) {
  if (!vantile.table || vantile.table->retrieve.empty()) return false;
  const Transaction none({});  // whatever it says of names, the arguments are the same
  const std::string former = selectToSql(vantile.table->retrieve, none).value_or("");
  const auto references = argumentReferences(former, vantile.table->arguments);
  if (!references || !references->empty()) return false;
  if (!vantile.table->updateTable.empty()) {
    const WaitCursor wait;
    const auto updated = tableOfSelect(vantile, sql);
    if (!updated) return false;
    if (mbcs::compareNoCase(*updated, vantile.table->updateTable) != 0) vantile.table->updateTable = *updated;
  }
  vantile.table->retrieve = sql;
  markDefinitionChanged(vantile);
  return true;
}

}  // namespace vn
