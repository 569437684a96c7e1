#pragma once
// The state that a running statement can see and change through the functions that SQLite calls.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/catalog.h"

namespace platform::sqlserver {

// What a statement can ask about its connection, through functions like user_name() and variables like @@rowcount.
struct ConnectionState {
  std::string serverName{};
  std::string workstation{};
  std::string loginName{};
  int loginId = administratorLoginId;
  int processId = 1;

  // The login of the user that SETUSER has named.
  std::optional<int> impersonatedLoginId{};

  std::string database = masterDatabase;  // in lower case
  std::string dateOrder = "mdy";

  // The time at which the statement started, so that getdate() is the same for all its rows.
  std::int64_t statementTicks = 0;

  std::optional<std::int64_t> lastIdentity{};
  std::int64_t lastRowCount = 0;
  int lastErrorNumber = 0;
  int transactionCount = 0;

  // The login whose rights the statements have.
  int actingLoginId() const { return impersonatedLoginId.value_or(loginId); }

  // The database that a name refers to: `writtenDatabase`, or the current one if that is empty.
  const std::string& databaseOr(const std::string& writtenDatabase) const { return writtenDatabase.empty() ? database : writtenDatabase; }
};

// A foreign key value for which a trigger has found no referenced row. The statement may yet supply that row or remove the referring one.
struct PossibleOrphan {
  int constraintId;
  std::vector<Datum> key;
};

// Each session has one of these.
struct CallContext {
  Catalog* catalog = nullptr;

  // The connection whose statement is running.
  ConnectionState* connection = nullptr;

  // The database that the statement changes, in lower case.
  std::string writtenDatabase{};

  // An exception cannot pass through SQLite, so a function that fails leaves its error here.
  std::optional<ServerError> pendingError{};

  std::vector<PossibleOrphan> possibleOrphans{};
  std::int64_t lastTimestamp = 0;
};

}  // namespace platform::sqlserver
