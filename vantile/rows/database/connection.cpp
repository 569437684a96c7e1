#include "vantile/rows/database/connection.h"

#include "vantile/record/lifetime.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

DatabaseHandle openOwnConnection(VnInstance& vantile, OnDisconnect onDisconnect) {
  Transaction::Settings settings = connectionOf(vantile).ownSettings;
  if (onDisconnect == OnDisconnect::rollBack) settings.commitOnDisconnect = false;

  const auto transaction = std::make_shared<Transaction>(std::move(settings));
  if (callForeign(vantile, [&] { return transaction->connect(); })) return DatabaseHandle::owning(transaction);
  reportDatabaseError(vantile, transaction->returnCode(), message(Message::cannotConnect, {transaction->message()}), "");
  return {};
}

}  // namespace

ConnectionState& connectionOf(VnInstance& vantile) { return vantile.state.get<ConnectionState>(); }

DatabaseHandle connectDatabase(VnInstance& vantile, OnDisconnect onDisconnect) {
  const ConnectionState& connection = connectionOf(vantile);
  if (connection.ownerTransaction) return DatabaseHandle::borrowing(connection.ownerTransaction);
  if (!connection.ownSettings.dbms.empty()) return openOwnConnection(vantile, onDisconnect);

  notify(vantile, transactionMissing);
  if (connection.ownerTransaction) return DatabaseHandle::borrowing(connection.ownerTransaction);
  reportDatabaseError(vantile, VNE_FAILED, message(Message::noTransaction), "");
  return {};
}

bool hasUncommittedChanges(VnInstance& vantile) {
  const Transaction* const lent = connectionOf(vantile).ownerTransaction;
  return lent && lent->hasChanges();
}

bool commitLentTransaction(VnInstance& vantile) {
  Transaction* const transaction = connectionOf(primaryVantile(vantile)).ownerTransaction;
  if (!transaction || callForeign(vantile, [&] { return transaction->commit(); })) return true;

  const int code = transaction->returnCode();
  const std::string text = transaction->message();
  rollBackLentTransaction(vantile);
  reportDatabaseError(vantile, code, text, /*sql=*/"");
  return false;
}

void rollBackLentTransaction(VnInstance& vantile) {
  Transaction* const transaction = connectionOf(primaryVantile(vantile)).ownerTransaction;
  if (transaction) callForeign(vantile, [&] { transaction->rollback(); });
}

// The application can take the connection back or close the window before a message comes.
RollbackBeforeMessage::RollbackBeforeMessage(VnInstance& vantile, bool hadChanges)
    : beforeMessageBox_([updated = Tracked(&vantile), hadChanges] {
        Transaction* const lent = updated.get() ? connectionOf(*updated.get()).ownerTransaction : nullptr;
        if (lent) lent->releaseLocks(/*failsCommit=*/hadChanges);
      }) {}

int previewSql(VnInstance& vantile, VnSqlRequest request, VnSqlKind kind, std::string& sql) {
  // Previews can nest, for example when the owner reselects a row while it looks at a statement of an update.
  ConnectionState& connection = connectionOf(vantile);
  std::string outerSql = std::exchange(connection.sql, sql);
  const int reply = notify(vantile, sqlPreview, request, kind, sql, connection.buffer, connection.row);
  sql = std::exchange(connection.sql, std::move(outerSql));
  return reply;
}

void reportDatabaseError(VnInstance& vantile, int code, const std::string& text, const std::string& sql, Message title) {
  ConnectionState& connection = connectionOf(vantile);
  std::string outerSql = std::exchange(connection.sql, sql);
  connection.errorCode = code;
  connection.errorText = text;

  // The application can also ask the connection that it has lent. That does not know the reason if it was cancelled after the failure, or
  // if the Vantile has found the fault itself or used a second connection.
  if (connection.ownerTransaction) connection.ownerTransaction->fail(code == dbSuccess ? int(dbFailed) : code, text);

  const int reply = notify(vantile, databaseError, code, text, sql, connection.buffer, connection.row);

  connection.sql = std::move(outerSql);
  connection.errorCode = 0;
  connection.errorText.clear();
  if (reply == 0) showMessageBox(vantile, text, platform::MB_TASKMODAL | platform::MB_ICONEXCLAMATION, title);
}

void reportIncompleteRows(VnInstance& vantile, const std::string& reason) {
  reportDatabaseError(vantile, VNE_INCOMPLETE, reason, /*sql=*/"");
}

void reportSelectError(VnInstance& vantile, Transaction& database, Message reason, const std::string& sql, Message title) {
  // The database's code and text must be read first, because cancelling resets them.
  const bool isFromDatabase = reason == Message::selectError;
  const int code = isFromDatabase ? database.returnCode() : 0;
  const std::string text = isFromDatabase ? message(reason, {database.message()}) : message(reason);
  database.cancel();
  reportDatabaseError(vantile, code, text, sql, title);
}

}  // namespace vn
