// Reads a single row from the database again. The function is declared in update.h.
#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/window/cursor.h"
#include "vantile/record/columns.h"
#include "vantile/rows/database/blobsql.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/database/rowsql.h"
#include "vantile/rows/database/sentrows.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

struct ReselectedItem {
  int column;
  Cell value;
};

// The texts among the values belong to the result or to the row's original values.
std::vector<ReselectedItem> reselectedItems(const VnInstance& vantile, const Rows& rows, long row, std::span<const DbColumnInfo> result,
                                            std::span<const ColumnBinding> bindings) {
  std::vector<ReselectedItem> items;

  // The row is about to count as unmodified. If it kept a changed key, its next UPDATE would hit another row of the database.
  for (int column = 1; column <= rows.columnCount(); column++) {
    if (columnAt(vantile, column)->key && rows.isChanged(rows.row(row), column))
      items.push_back({column, rows.original(rows.row(row), column)});
  }

  for (std::size_t i = 0; i < bindings.size(); i++)
    items.push_back({bindings[i].column, bindings[i].toCell(result[i].value, bindings[i].decimalPlaces)});
  return items;
}

// The owner's reply has no effect here, but it may replace the statement.
void previewReselect(VnInstance& vantile, long row, std::string& sql) {
  ConnectionState& connection = connectionOf(vantile);
  const long outerRow = std::exchange(connection.row, row + 1);
  previewSql(vantile, VNQ_RESELECT, VNK_SELECT, sql);
  connection.row = outerRow;
}

bool hasOriginalValues(const VnTable& table, const Rows& rows, const Row& row) {
  for (int column = 1; column <= rows.columnCount(); column++) {
    const VnValueType type = table.columns[std::size_t(column) - 1].type.type;
    if (!cellsEqual(row.cells()[column], rows.original(row, column), type)) return false;
  }
  return true;
}

// Call this when the row has got its values from the database. Returns whether they contain changes that can still be rolled back.
bool hasReadUncommittedChanges(VnInstance& vantile, const Row& row) {
  VnInstance& primary = primaryVantile(vantile);
  const std::shared_ptr<SentRows> sentRows = uncommittedRowsOf(primary);
  const bool wasSent = sentRows && sentRows->describes(viewOf(vantile).rows) && sentRows->noteReselected(row);
  return wasSent && (connectionOf(primary).isUpdating() || sentRows->isOpen());
}

// The row has read its own changes. They can still be rolled back, so it stays modified and keeps its old timestamp.
void keepChangesUntilCommit(const VnTable& table, int timestampColumn, Rows& rows, long index) {
  if (timestampColumn) rows.set(index, timestampColumn, rows.original(rows.row(index), timestampColumn));
  const Row& row = rows.row(index);
  if (!row.hasFlag(Row::isNew) && hasOriginalValues(table, rows, row)) rows.acceptChanges(index, Rows::primary);
}

}  // namespace

VnResult reselectRow(VnInstance& vantile, long row) {
  const std::shared_ptr<Rows> rows = viewOf(vantile).rows;
  if (!vantile.table || vantile.table->retrieve.empty() || vantile.table->updateTable.empty()) return VNE_FAILED;
  if (row < 0 || row >= rows->count()) return VNE_FAILED;

  // The owner may move or remove the row in any notification, so the row is looked up after each.
  const TrackedRow trackedRow(*rows, row);
  const auto locateRow = [&] { return trackedRow.find(*viewOf(vantile).rows); };

  const platform::WaitCursor waitCursor;
  const DatabaseHandle database = connectDatabase(vantile);
  std::optional<long> index = locateRow();
  if (!database || !index) return VNE_FAILED;

  const RowSqlBuilder builder(*vantile.table, *database);
  RowStatement statement = builder.reselectStatement(*rows, rows->row(*index));
  const auto refuse = [&](Message reason) {
    reportSelectError(vantile, *database, reason, statement.sql, Message::databaseError);
    return VNE_FAILED;
  };
  const Row& reselected = rows->row(*index);
  if (!statement.error.empty()) {
    const bool isInDatabase = !reselected.hasFlag(Row::isNew) || reselected.hasFlag(Row::inserted);
    isInDatabase ? database->fail(dbFailed, statement.error) : database->fail(dbRowChanged, message(Message::rowChangedBeforeReselect));
    return refuse(Message::selectError);
  }

  previewReselect(vantile, *index, statement.sql);
  const bool isFetched = callForeign(
      vantile, [&] { return database->prepare(statement.sql) && database->describe() && database->execute() && database->fetch(); });
  if (!isFetched) {
    if (database->returnCode() == dbNoMoreRows) database->fail(dbRowChanged, message(Message::rowChangedBeforeReselect));
    return refuse(Message::selectError);
  }

  index = locateRow();
  if (!index) {
    database->cancel();
    return VNE_FAILED;
  }
  const auto bindings = bindResult(database->columns(), *vantile.table, builder.reselectedColumns());
  if (!bindings) {
    reportColumnMismatch(vantile, *database, *vantile.table, builder.reselectedColumns(), statement.sql, Message::databaseError);
    return VNE_FAILED;
  }

  const std::vector<DbColumnInfo> result(database->columns().begin(), database->columns().end());
  const bool isOnlyRow = !callForeign(vantile, [&] { return database->fetch(); });
  if (!isOnlyRow) {
    database->fail(dbFailed, message(Message::keyNotUnique));
    return refuse(Message::selectError);
  }
  database->cancel();
  index = locateRow();
  if (!index) return VNE_FAILED;

  // The documents are read before anything is stored, so that a failure leaves the row and its changes as they were.
  std::optional<BlobAccess> blobs = blobAccessFor(vantile, *database);
  std::vector<Cell> values = rows->values(rows->row(*index));
  if (blobs) {
    for (const auto& [column, value] : reselectedItems(vantile, *rows, *index, result, *bindings)) values[std::size_t(column) - 1] = value;
    const bool isRead = callForeign(vantile, [&] { return blobs->read(*database, values); });
    statement.sql = blobs->sql();
    if (!isRead) return refuse(Message::selectError);

    index = locateRow();
    if (!index) return VNE_FAILED;
  }

  std::vector<ReselectedItem> items = reselectedItems(vantile, *rows, *index, result, *bindings);
  if (blobs)
    for (const int column : blobs->columns()) items.push_back({column, values[std::size_t(column) - 1]});
  for (const auto& [column, value] : items) rows->set(*index, column, value);
  rows->setFlag(*index, Row::hasUnsentNulls, false);
  if (hasReadUncommittedChanges(vantile, rows->row(*index)))
    keepChangesUntilCommit(*vantile.table, builder.timestampColumn(), *rows, *index);
  else
    rows->acceptChanges(*index, Rows::primary);
  for (const ReselectedItem& item : items) {
    index = locateRow();
    if (index) notifyRowsListeners(vantile, [&](RowsListener& listener) { listener.cellChanged(*index, item.column); });
  }
  return VN_DONE;
}

}  // namespace vn
