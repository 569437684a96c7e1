#include "platform/window/cursor.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/database/rowsql.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

// What has not been read again becomes what it was: a changed key would name another row of the database.
void replaceRow(VnInstance& vantile, Rows& rows, long row, std::span<const DbColumnInfo> result, std::span<const ColumnBinding> bindings) {
  const int count = rows.columnCount();
  std::vector<Cell> values;
  for (int column = 1; column <= count; column++) values.push_back(rows.original(rows.row(row), column));
  readResultRow(result, bindings, values);
  for (int column = 1; column <= count; column++) rows.set(row, column, values[std::size_t(column) - 1]);
  rows.acceptChanges(row, Rows::primary);
  callForeign(vantile, [&] {
    rows.notifyListeners([&](RowsListener& watcher) {
      for (int column = 1; column <= count; column++) watcher.cellChanged(row, column);
    });
  });
}

}  // namespace

int reselectRow(VnInstance& vantile, long row) {
  const std::shared_ptr<Rows> rows = viewOf(vantile).rows;
  if (!vantile.table || vantile.table->retrieve.empty() || vantile.table->updateTable.empty() || row < 0 || row >= rows->count()) return -1;
  const WaitCursor wait;
  const RowId id = rows->row(row).id();
  const long generation = rows->generation();
  const DatabaseHandle database = connectDatabase(vantile);
  if (!database || rows->generation() != generation) return -1;

  const RowSqlBuilder writer(*vantile.table, *database);
  std::string sql = writer.reselect(*rows, rows->row(row));
  const long outer = std::exchange(connectionOf(vantile).row, row + 1);
  previewSql(vantile, reselecting, selects, sql);
  connectionOf(vantile).row = outer;
  const auto refuse = [&](Message text) {
    reportSelectError(vantile, *database, text, sql, Message::databaseError);
    return -1;
  };
  const bool isWell = callForeign(vantile, [&] { return database->prepare(sql) && database->describe() && database->execute(); });
  if (!isWell) return refuse(Message::selectError);
  const auto bindings = bindResult(database->columns(), *vantile.table, writer.reselected());
  if (!bindings) return refuse(Message::columnListsDiffer);
  if (!database->fetch()) {
    if (database->returnCode() == dbNoMoreRows) database->fail(dbRowChanged, message(Message::rowChangedBeforeReselect));
    return refuse(Message::selectError);
  }
  const auto place = rows->find(id);  // the owner may have moved it
  if (place) replaceRow(vantile, *rows, *place, database->columns(), *bindings);
  database->cancel();
  return place ? 1 : -1;
}

}  // namespace vn
