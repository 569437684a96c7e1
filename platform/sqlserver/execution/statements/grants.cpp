#include "platform/sqlserver/execution/statements/grants.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/storage/rights.h"

namespace platform::sqlserver {
namespace {

// What a GRANT or REVOKE is about.
struct GrantTarget {
  int objectId = noObjectId;
  std::string name{};

  // The privileges that can be given for it. ALL means these.
  std::vector<Action> possibleActions{};

  std::vector<int> columnNumbers{wholeObject};
};

GrantTarget statementTarget(const StatementContext& context, const std::string& database) {
  if (!context.rights.userIn(database).isDatabaseOwner()) throw ServerError(ErrorCode::statementDenied, {"GRANT or REVOKE", database});
  return {.name = database, .possibleActions = {Action::createTable, Action::createView, Action::createProcedure, Action::createRule}};
}

GrantTarget objectTarget(const StatementContext& context, const ChangePrivileges& statement) {
  const std::optional<CatalogObject> object = context.findObject(*statement.object);
  if (!object) throw ServerError(ErrorCode::invalidObjectName, {statement.object->name});
  if (object->type == ObjectType::systemTable) throw ServerError(ErrorCode::systemTableIsReadOnly);
  context.requireOwnership(*object);

  GrantTarget target{.objectId = object->id, .name = object->name};
  if (object->type == ObjectType::procedure && statement.columns.empty()) {
    target.possibleActions = {Action::execute};
    return target;
  }

  const Table& table = context.requireTable({object->database, object->owner, object->name});
  if (statement.columns.empty()) {
    target.possibleActions = {Action::select, Action::insert, Action::deleteRows, Action::update};
    return target;
  }

  target.possibleActions = {Action::select, Action::update};
  target.columnNumbers.clear();
  for (const std::string& column : statement.columns) target.columnNumbers.push_back(table.columnNumber(column));
  return target;
}

int granteeId(Sqlite& sqlite, const std::string& schema, const std::string& name) {
  PreparedStatement row = sqlite.query("SELECT uid FROM " + schema + ".sysusers WHERE name = ?", {name});
  if (!row.step()) throw ServerError(ErrorCode::unknownGrantee, {name});
  return int(row.integer(0));
}

// A row for the whole object replaces those for its columns.
void recordProtection(Sqlite& sqlite, const std::string& schema, const GrantTarget& target, int userId, Action action,
                      Protection protection) {
  for (const int number : target.columnNumbers) {
    const Datum column = storedColumnNumber(number);
    sqlite.run("DELETE FROM " + schema + ".sysprotects WHERE id = ?1 AND uid = ?2 AND action = ?3 AND (?4 IS NULL OR columns = ?4)",
               {target.objectId, userId, int(action), column});
    sqlite.run("INSERT INTO " + schema + ".sysprotects VALUES (?,?,?,?,?)",
               {target.objectId, userId, int(action), int(protection), column});
  }
}

}  // namespace

void executeDefinition(Connection& connection, const ChangePrivileges& statement) {
  const std::string database = connection.state.databaseOr(statement.object ? statement.object->database : "");
  const std::string schema = quotedSchema(database);
  const Protection protection = statement.kind == ChangePrivileges::Kind::grant ? Protection::granted : Protection::revoked;

  connection.session->write(database, [&] {
    const StatementContext context = connection.statementContext();
    const GrantTarget target = statement.object ? objectTarget(context, statement) : statementTarget(context, database);
    Sqlite& sqlite = connection.session->sqlite();

    for (const Action action : statement.actions.empty() ? target.possibleActions : statement.actions) {
      if (std::ranges::count(target.possibleActions, action) == 0)
        throw ServerError(ErrorCode::privilegeDoesNotApply, {actionName(action), target.name});
      for (const std::string& grantee : statement.grantees) {
        recordProtection(sqlite, schema, target, granteeId(sqlite, schema, grantee), action, protection);
      }
    }
  });
}

void executeDefinition(Connection& connection, const SetUser& statement) {
  ConnectionState& state = connection.state;
  if (state.loginId != administratorLoginId) throw ServerError(ErrorCode::statementDenied, {"SETUSER", state.database});
  if (!statement.user) return state.impersonatedLoginId.reset();

  connection.session->attach(state.database);
  PreparedStatement user = connection.session->sqlite().query(
      "SELECT suid FROM " + quotedSchema(state.database) + ".sysusers WHERE name = ? AND suid IS NOT NULL", {*statement.user});
  if (!user.step()) throw ServerError(ErrorCode::unknownUser, {*statement.user});
  state.impersonatedLoginId = int(user.integer(0));
}

}  // namespace platform::sqlserver
