#include "platform/sqlserver/execution/schema/triggers.h"

namespace platform::sqlserver {
namespace {

std::vector<std::string> triggerNamesOf(Sqlite& sqlite, const std::string& database, int constraintId) {
  PreparedStatement row =
      sqlite.query("SELECT name FROM " + quotedSchema(database) + ".sqlite_schema WHERE type = 'trigger' AND name LIKE ?",
                   {std::to_string(constraintId) + ".%"});
  std::vector<std::string> names;
  while (row.step()) names.push_back(row.text(0));
  return names;
}

}  // namespace

void createTriggers(Sqlite& sqlite, int constraintId, const std::vector<Trigger>& triggers) {
  int number = 0;
  for (const Trigger& trigger : triggers) {
    const std::string name = quoteIdentifier(std::to_string(constraintId) + "." + std::to_string(++number));
    sqlite.run("CREATE TRIGGER " + quotedSchema(trigger.table.database) + "." + name + " AFTER " + trigger.event + " ON " +
               trigger.table.unqualifiedSqlName() + " WHEN " + trigger.condition + " BEGIN SELECT " + trigger.action + "; END");
  }
}

void dropTriggers(Sqlite& sqlite, const std::string& database, int constraintId) {
  for (const std::string& name : triggerNamesOf(sqlite, database, constraintId)) {
    sqlite.run("DROP TRIGGER " + quotedSchema(database) + "." + quoteIdentifier(name));
  }
}

}  // namespace platform::sqlserver
