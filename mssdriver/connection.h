#pragma once
// The connection of a transaction, from connect to disconnect.

#include <memory>
#include <string>
#include <vector>

#include "mssdriver/messages.h"
#include "platform/sqlserver/dblib.h"

struct DbConnection {
  mss::MessageInbox inbox{};
  std::unique_ptr<platform::sqlserver::DbProcess> process{};
  std::vector<DbColumnInfo> columns{};                                // of the pending result
  std::vector<std::string> spareBuffers{};                            // keep the room of a column's text while its value is null
  bool formatOnly = false;                                            // statements are only described until the next cancel
  std::shared_ptr<bool> sessionBusy = std::make_shared<bool>(false);  // one statement at a time for all that share a session

  int serverVersion = 60;         // 65 for 6.50
  std::string dateOrder = "MDY";  // of the login's language
  std::string catalogOwner = "dbo";

  // as DBParm sets them
  bool async = false, staticBind = true, dateTimeAllowed = false, atAtIdentity = false;
  long timeoutSeconds = 0;  // of an asynchronous wait; 0: none
  std::string textLimit{};
};

namespace mss {

void connect(DbTransaction& block);
void prepareSession(DbTransaction& block);  // database, isolation level and text size
void disconnect(DbTransaction& block);
void applyDbParm(DbTransaction& block);  // the list that arg2 points at
void findUserName(DbTransaction& block);

}  // namespace mss
