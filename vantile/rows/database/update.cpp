#include "vantile/rows/database/update.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/window/cursor.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/sentrows.h"
#include "vantile/rows/database/updaterun.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// The update table of a Vantile that has only update methods gets this name at its first update.
constexpr std::string_view procedureTableName = "Procedure";

bool isUpdatable(const VnInstance& vantile) { return vantile.table && vantile.table->isUpdatable(); }

// Names what an update writes to. The owner can change the definition and the connection between two updates, in order to save the same
// rows in several places.
std::string targetOf(const VnTable& table, Transaction& database) {
  std::string target = database.block().serverName + '\n' + database.block().database + '\n' + table.updateTable;
  for (const VnUpdateMethod* method : {&table.insertMethod, &table.updateMethod, &table.deleteMethod}) target += '\n' + method->name;
  for (const VnColumn& column : table.columns) target += '\n' + (column.update ? column.dbName : "");
  return target;
}

// What an earlier update has stored for good counts as saved, even if the owner has not said so. To send it once more would fail, because
// the database no longer has the original values.
void acceptEarlierUpdate(VnInstance& vantile, std::string_view target) {
  const std::shared_ptr<SentRows>& sentRows = uncommittedRowsOf(vantile);
  if (sentRows && sentRows->describes(viewOf(vantile).rows) && sentRows->isFinal() && sentRows->target() == target)
    acceptCommittedUpdate(vantile);
}

// Marks the rows as unmodified that were sent, and shows what the database has stored instead of their values.
void acceptSentRows(VnInstance& vantile, SentRows& sentRows) {
  for (const auto& [row, column] : sentRows.acceptChanges(*vantile.table)) {
    const std::optional<long> index = row.find(*viewOf(vantile).rows);
    if (index) notifyRowsListeners(vantile, [&](RowsListener& listener) { listener.cellChanged(*index, column); });
  }
}

// Returns false after telling the user why there can be no update.
bool prepareUpdate(VnInstance& vantile, UpdateOptions options) {
  const RollbackBeforeMessage rollback(vantile, hasUncommittedChanges(vantile));
  if (!isUpdatable(vantile)) {
    showMessageBox(vantile, message(Message::notUpdateable));
    return false;
  }
  return !options.acceptsText || acceptTextInAllWindows(vantile);
}

}  // namespace

VnResult updateDatabase(VnInstance& vantile, UpdateOptions options) {
  ConnectionState& connection = connectionOf(vantile);
  if (connection.isUpdating() || retrievalOf(vantile).blocksUpdates()) return VNE_FAILED;
  connection.failedUpdateMayBeStored = false;
  if (!prepareUpdate(vantile, options)) return VNE_FAILED;
  if (!callForeign(vantile, [&] { return retrievalOf(vantile).finishRunningBatch(); })) return VNE_FAILED;
  if (notify(vantile, updateStart) != 0) return VNE_FAILED;

  const platform::WaitCursor waitCursor;
  const DatabaseHandle database = connectDatabase(vantile, OnDisconnect::rollBack);
  // The owner may have changed the definition in one of the notifications.
  if (!database || !isUpdatable(vantile)) return VNE_FAILED;

  if (vantile.table->updateTable.empty()) vantile.table->updateTable = procedureTableName;
  const std::string target = targetOf(*vantile.table, *database);
  acceptEarlierUpdate(vantile, target);
  connection.updateTransaction = &*database;
  connection.isUpdateCancelled = false;
  UpdateRun run(vantile, database, target);
  const std::shared_ptr<SentRows> sentRows = run.sentRows();
  const bool succeeded = run.sendChanges();
  connection.updateTransaction = nullptr;
  connection.buffer = Rows::primary;
  connection.row = 0;

  if (succeeded) {
    sentRows->setOutcome(database->outcome());
    run.storeGeneratedValues();
    if (options.resetsFlags) {
      uncommittedRowsOf(vantile).reset();
      database->keepChanges();
      acceptSentRows(vantile, *sentRows);
    }
    run.displayGeneratedValues();
    if (options.resetsFlags) notifyRowsListeners(vantile, &RowsListener::changesAccepted);
  } else {
    uncommittedRowsOf(vantile) = run.previousUpdate();
  }

  const RowCounts counts = succeeded ? run.counts() : RowCounts();
  notify(vantile, updateEnd, counts.inserted, counts.updated, counts.deleted);

  // The owner may have rolled back.
  return succeeded && !sentRows->isRolledBack() ? VN_OK : VNE_FAILED;
}

void acceptCommittedUpdate(VnInstance& vantile) {
  VnInstance& primary = primaryVantile(vantile);
  const auto sentRows = std::exchange(uncommittedRowsOf(primary), nullptr);
  if (sentRows && primary.table) acceptSentRows(primary, *sentRows);
  notifyRowsListeners(vantile, &RowsListener::changesAccepted);
}

VnResult acceptAllChanges(VnInstance& vantile) {
  VnInstance& primary = primaryVantile(vantile);
  if (connectionOf(primary).isUpdating()) return VNE_FAILED;

  if (uncommittedRowsOf(primary)) {
    acceptCommittedUpdate(vantile);
  } else {
    viewOf(primary).rows->acceptChanges();
    notifyRowsListeners(vantile, &RowsListener::changesAccepted);
  }
  return VN_OK;
}

VnResult cancelUpdate(VnInstance& vantile) {
  ConnectionState& connection = connectionOf(vantile);
  if (!connection.isUpdating()) return VNE_NOTRUNNING;
  connection.isUpdateCancelled = true;
  return connection.updateTransaction->cancel() ? VN_DONE : VNE_CANCELFAILED;
}

}  // namespace vn
