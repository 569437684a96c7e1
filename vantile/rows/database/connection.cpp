#include "vantile/rows/database/connection.h"

#include "vantile/rows/notifications.h"

namespace vn {

using namespace platform;

ConnectionState& connectionOf(VnInstance& vantile) { return vantile.state.get<ConnectionState>(); }

DatabaseHandle connectDatabase(VnInstance& vantile, OnDisconnect work) {
  const auto given = [&] { return DatabaseHandle(DatabaseHandle(), connectionOf(vantile).ownerTransaction); };  // is not ours to end
  if (given()) return given();

  if (connectionOf(vantile).ownSettings.dbms.empty()) {
    notify(vantile, transactionMissing);
    if (given()) return given();
    reportDatabaseError(vantile, -1, message(Message::noTransaction), "");
    return nullptr;
  }
  Transaction::Settings settings = connectionOf(vantile).ownSettings;
  if (work == OnDisconnect::rollBack) settings.commitOnDisconnect = false;
  const auto own = std::make_shared<Transaction>(std::move(settings));
  if (callForeign(vantile, [&] { return own->connect(); })) return own;
  reportDatabaseError(vantile, own->returnCode(), message(Message::cannotConnect, {own->message()}), "");
  return nullptr;
}

int previewSql(VnInstance& vantile, SqlRequest request, StatementKind kind, std::string& sql) {
  ConnectionState& connection = connectionOf(vantile);
  std::string outer = std::exchange(connection.sql, sql);  // of an update whose owner has a row read again
  const int answer = notify(vantile, sqlPreview, request, kind, sql, connection.buffer, connection.row);
  sql = std::exchange(connection.sql, std::move(outer));
  return answer;
}

void reportDatabaseError(VnInstance& vantile, int code, const std::string& text, const std::string& sql, Message title) {
  ConnectionState& connection = connectionOf(vantile);
  std::string outer = std::exchange(connection.sql, sql);
  connection.errorCode = code;
  connection.errorText = text;
  const int answer = notify(vantile, databaseError, code, text, sql, connection.buffer, connection.row);
  connection.sql = std::move(outer);
  connection.errorCode = 0;
  connection.errorText.clear();
  if (answer == 0) showMessageBox(vantile, text, MB_TASKMODAL | MB_ICONEXCLAMATION, title);
}

void reportSelectError(VnInstance& vantile, Transaction& database, Message text, const std::string& sql, Message title) {
  const bool isOfDatabase = text == Message::selectError;
  const int code = isOfDatabase ? database.returnCode() : 0;
  const std::string reason = isOfDatabase ? message(text, {database.message()}) : message(text);
  database.cancel();
  reportDatabaseError(vantile, code, reason, sql, title);
}

}  // namespace vn
