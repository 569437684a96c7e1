#include "vantile/rows/database/reselect.h"

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/window/cursor.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/blobsql.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/database/sentrows.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/sql/rowsql.h"
#include "vantile/rows/store/sharing.h"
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

// The state of one reselect. The owner may move or remove the row in any notification, so it is looked up again after each.
class Reselection {
 public:
  Reselection(VnInstance& vantile, const DatabaseHandle& database, std::shared_ptr<Rows> rows, const TrackedRow& row)
      : vantile_(vantile), database_(database), rows_(std::move(rows)), row_(row), builder_(*vantile.table, *database) {}

  // Returns false after reporting a failure, or if the row has gone. The row and its changes are then as they were.
  bool run() {
    if (!sendStatement() || !fetchOnlyRow() || !readDocuments()) return false;
    store();
    return true;
  }

 private:
  std::optional<long> locateRow() const { return row_.find(*viewOf(vantile_).rows); }

  bool refuse(Message reason) {
    reportSelectError(vantile_, *database_, reason, sql_, Message::databaseError);
    return false;
  }

  bool sendStatement() {
    const std::optional<long> index = locateRow();
    if (!index) return false;

    const Row& row = rows_->row(*index);
    const RowStatement statement = builder_.reselectStatement(*rows_, row);
    sql_ = statement.sql;
    if (!statement.error.empty()) {
      const bool isInDatabase = !row.hasFlag(Row::isNew) || row.hasFlag(Row::inserted);
      isInDatabase ? database_->fail(dbFailed, statement.error) : database_->fail(dbRowChanged, message(Message::rowChangedBeforeReselect));
      return refuse(Message::selectError);
    }

    previewReselect(vantile_, *index, sql_);
    const bool isFetched = callForeign(
        vantile_, [&] { return database_->prepare(sql_) && database_->describe() && database_->execute() && database_->fetch(); });
    if (isFetched) return true;

    if (database_->returnCode() == dbNoMoreRows) database_->fail(dbRowChanged, message(Message::rowChangedBeforeReselect));
    return refuse(Message::selectError);
  }

  // Takes the row that has been fetched if no other follows it.
  bool fetchOnlyRow() {
    if (!locateRow()) {
      database_->cancel();
      return false;
    }
    auto bindings = bindResult(database_->columns(), *vantile_.table, builder_.reselectedColumns());
    if (!bindings) {
      reportColumnMismatch(vantile_, *database_, *vantile_.table, builder_.reselectedColumns(), sql_, Message::databaseError);
      return false;
    }
    bindings_ = std::move(*bindings);
    result_.assign(database_->columns().begin(), database_->columns().end());

    const bool isOnlyRow = !callForeign(vantile_, [&] { return database_->fetch(); });
    if (!isOnlyRow) {
      database_->fail(dbFailed, message(Message::keyNotUnique));
      return refuse(Message::selectError);
    }
    database_->cancel();
    return true;
  }

  // The documents are read before anything is stored, so that a failure leaves the row and its changes as they were.
  bool readDocuments() {
    const std::optional<long> index = locateRow();
    if (!index) return false;

    blobs_ = blobAccessFor(vantile_, *database_);
    if (!blobs_) return true;

    values_ = rows_->values(rows_->row(*index));
    for (const auto& [column, value] : fetchedItems(*index)) values_[std::size_t(column) - 1] = value;
    const bool isRead = callForeign(vantile_, [&] { return blobs_->read(*database_, values_); });
    sql_ = blobs_->sql();
    if (!isRead) return refuse(Message::selectError);
    return locateRow().has_value();
  }

  void store() {
    const long index = *locateRow();
    std::vector<ReselectedItem> items = fetchedItems(index);
    if (blobs_)
      for (const int column : blobs_->columns()) items.push_back({column, values_[std::size_t(column) - 1]});
    for (const auto& [column, value] : items) rows_->set(index, column, value);
    rows_->setFlag(index, Row::hasUnsentNulls, false);

    if (hasReadUncommittedChanges(vantile_, rows_->row(index)))
      keepChangesUntilCommit(*vantile_.table, builder_.timestampColumn(), *rows_, index);
    else
      rows_->acceptChanges(index, Rows::primary);

    for (const ReselectedItem& item : items) {
      const std::optional<long> row = locateRow();
      if (row) notifyRowsListeners(vantile_, [&](RowsListener& listener) { listener.cellChanged(*row, item.column); });
    }
  }

  std::vector<ReselectedItem> fetchedItems(long index) const { return reselectedItems(vantile_, *rows_, index, result_, bindings_); }

  VnInstance& vantile_;
  const DatabaseHandle database_;
  const std::shared_ptr<Rows> rows_;
  const TrackedRow row_;
  const RowSqlBuilder builder_;

  // The last statement, for error messages.
  std::string sql_;

  // What has been fetched, and the columns into which it goes.
  std::vector<DbColumnInfo> result_;
  std::vector<ColumnBinding> bindings_;

  // The row's values together with its documents, if there are any. The documents belong to `blobs_`.
  std::optional<BlobAccess> blobs_;
  std::vector<Cell> values_;
};

}  // namespace

VnResult reselectRow(VnInstance& vantile, long row) {
  const std::shared_ptr<Rows> rows = viewOf(vantile).rows;
  if (!vantile.table || vantile.table->retrieve.empty() || vantile.table->updateTable.empty()) return VNE_FAILED;
  if (row < 0 || row >= rows->count()) return VNE_FAILED;

  const TrackedRow trackedRow(*rows, row);
  const platform::WaitCursor waitCursor;
  const DatabaseHandle database = connectDatabase(vantile);
  if (!database || !trackedRow.find(*viewOf(vantile).rows)) return VNE_FAILED;
  return Reselection(vantile, database, rows, trackedRow).run() ? VN_DONE : VNE_FAILED;
}

}  // namespace vn
