#include "vantile/rows/connection.h"

#include "vantile/rows/notices.h"

namespace vn {

Connection& connectionOf(VnInstance& vantile) { return vantile.state.get<Connection>(); }

Database connect(VnInstance& vantile, Unfinished work) {
  const auto given = [&] { return Database(Database(), connectionOf(vantile).given); };  // is not ours to end
  if (given()) return given();

  if (connectionOf(vantile).own.dbms.empty()) {
    notify(vantile, transactionMissing);
    if (given()) return given();
    tellDatabaseError(vantile, -1, message(Message::noTransaction), "");
    return nullptr;
  }
  Transaction::Settings settings = connectionOf(vantile).own;
  if (work == Unfinished::undone) settings.commitOnDisconnect = false;
  const auto own = std::make_shared<Transaction>(std::move(settings));
  if (outside(vantile, [&] { return own->connect(); })) return own;
  tellDatabaseError(vantile, own->returnCode(), message(Message::cannotConnect, {own->message()}), "");
  return nullptr;
}

int preview(VnInstance& vantile, Request request, StatementKind kind, std::string& sql) {
  Connection& connection = connectionOf(vantile);
  std::string outer = std::exchange(connection.sql, sql);  // of an update whose owner has a row read again
  const int answer = notify(vantile, sqlPreview, request, kind, sql, connection.buffer, connection.row);
  sql = std::exchange(connection.sql, std::move(outer));
  return answer;
}

void tellDatabaseError(VnInstance& vantile, int code, const std::string& text, const std::string& sql, Message title) {
  Connection& connection = connectionOf(vantile);
  std::string outer = std::exchange(connection.sql, sql);
  connection.errorCode = code;
  connection.errorText = text;
  const int answer = notify(vantile, databaseError, code, text, sql, connection.buffer, connection.row);
  connection.sql = std::move(outer);
  connection.errorCode = 0;
  connection.errorText.clear();
  if (answer == 0) showBox(vantile, text, MB_TASKMODAL | MB_ICONEXCLAMATION, title);
}

void tellSelectError(VnInstance& vantile, Transaction& database, Message text, const std::string& sql, Message title) {
  const bool isOfDatabase = text == Message::selectError;
  const int code = isOfDatabase ? database.returnCode() : 0;
  const std::string reason = isOfDatabase ? message(text, {database.message()}) : message(text);
  database.cancel();
  tellDatabaseError(vantile, code, reason, sql, title);
}

}  // namespace vn
