#pragma once
// The SQLite triggers that enforce check constraints and foreign keys. Their names are the constraint's id, a period and a number.

#include <string>
#include <vector>

#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/storage/table.h"

namespace platform::sqlserver {

// After `event`, like "INSERT", on a row of `table` for which `condition` holds, the trigger evaluates the expression `action`.
struct Trigger {
  const Table& table;
  std::string event;
  std::string condition;
  std::string action;
};

void createTriggers(Sqlite& sqlite, int constraintId, const std::vector<Trigger>& triggers);
void dropTriggers(Sqlite& sqlite, const std::string& database, int constraintId);

}  // namespace platform::sqlserver
