#pragma once
// The state of an open connection, and the requests that open, configure and close it.
// Like all request handlers of the driver, these functions take their arguments from the block and leave the outcome there. DbOperation
// documents the arguments of each request.

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "mssdriver/messages.h"
#include "platform/sqlserver/dblib.h"

namespace mss {

// Server versions are written as ten times the major number plus the first digit of the minor number, so 6.50 is 65. Version 8 is
// called 2000, and version 9 is called 2005.
constexpr int serverVersion6 = 60;
constexpr int serverVersion7 = 70;
constexpr int serverVersion8 = 80;
constexpr int serverVersion9 = 90;

// The user name of a database's owner.
constexpr std::string_view databaseOwner = "dbo";

}  // namespace mss

struct DbConnection {
  // The inbox is declared before the process because the process may still send messages while it closes.
  mss::MessageInbox inbox{};
  std::unique_ptr<platform::sqlserver::DbProcess> process{};

  // Whether statements go to the cursor; see cursor.h. The cursor is declared after the process, which has to outlive it.
  bool isInCursorMode = false;
  std::unique_ptr<platform::sqlserver::ServerCursor> cursor{};

  // The row count of a request that the client library has not counted. It is returned once, and the next statement drops it.
  std::optional<long> keptCount{};

  // The columns of the pending result set.
  std::vector<DbColumnInfo> columns{};

  // The parameters of the procedure that was last described.
  std::vector<DbColumnInfo> parameters{};

  // While the value of a column is null, its string is parked here so that the next row can reuse the buffer.
  std::vector<std::string> spareBuffers{};

  // Whether FMTONLY is on, so that the server describes statements without running them. The next cancel turns it off.
  bool formatOnly = false;

  // Whether the client library keeps the server from running statements, which SET NOEXEC must not end.
  bool translatesOnly = false;

  // Whether an asynchronous statement is running. All connections of a session share this flag, since it runs one statement at a time.
  std::shared_ptr<bool> sessionBusy = std::make_shared<bool>(false);

  int serverVersion = mss::serverVersion6;

  // ---- Settings from DBParm ----

  // The owner of the tables that hold extended attributes.
  std::string catalogOwner{mss::databaseOwner};

  platform::sqlserver::CursorOptions cursorOptions{};

  // Whether large values are read on this connection even if the host supplies a second one.
  bool selectsBlobsItself = false;

  // The names of the application and of the workstation, which the Login dialog proposes.
  std::string appName{};
  std::string hostName{};

  // Whether the list of procedures includes those of the database master.
  bool listsSystemProcedures = true;

  bool async = false;

  // The time after which an asynchronous statement is cancelled, or 0 for no limit.
  long timeoutSeconds = 0;

  // Whether the host may rely on a definition's column types instead of describing each result set.
  bool staticBind = true;

  // Whether datetime columns may appear in the WHERE clause of an update.
  bool dateTimeAllowed = false;

  // Whether a new identity value is read from @@identity instead of being taken as the column's maximum.
  bool atAtIdentity = false;

  // The greatest number of bytes that is fetched of a text value, if DBTEXTLIMIT sets one.
  std::optional<long> textLimit{};
};

namespace mss {

// Returns whether the block has a connection whose session is not running a statement. Otherwise it makes the request fail.
bool requireConnection(DbTransaction& block);

// Logs in, after closing any connection that the block still has.
void connect(DbTransaction& block);

// Selects the database and sets the isolation level and the text size.
void prepareSession(DbTransaction& block);

// Opens a connection in cursor mode, in the session of another block.
void shareConnection(DbTransaction& block);

void disconnect(DbTransaction& block);

// Settings for the login count at the next one.
void applyDbParm(DbTransaction& block);

void findUserName(DbTransaction& block);

}  // namespace mss
