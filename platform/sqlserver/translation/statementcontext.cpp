// The functions of StatementContext, which look up names on behalf of the user and check the user's privileges.

#include <algorithm>
#include <memory>
#include <optional>
#include <string>

#include "platform/sqlserver/translation/translate.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

// The user of the same name in another database may belong to another login. Only dbo is the same everywhere.
bool isDefinersUserIn(const Definer& definer, std::string_view database) {
  return definer.owner == databaseOwner || sameDatabase(definer.database, database);
}

ObjectName completeName(const StatementContext& context, const ObjectName& name) {
  const std::string& database = context.connection.databaseOr(name.database);
  std::string user = context.rights.userIn(database).name;
  if (context.definer) user = isDefinersUserIn(*context.definer, database) ? context.definer->owner : databaseOwner;
  return {database, context.catalog.ownerMeantBy(database, name, user), name.name};
}

bool needsNoPrivilege(const StatementContext& context, const std::string& database, const std::string& owner) {
  if (context.rights.actsAsOwner(database, owner)) return true;
  return context.definer && context.definer->owner == owner && isDefinersUserIn(*context.definer, database);
}

// `Object` is a Table or a CatalogObject.
template <typename Object>
ServerError permissionDenied(std::string_view permission, const Object& object, const TableColumn* column = nullptr) {
  const std::string columnText = column ? "column '" + column->name + "' of " : "";
  return ServerError(ErrorCode::permissionDenied,
                     {permission, columnText + "'" + object.owner + "." + object.name + "' in database '" + object.database + "'"});
}

}  // namespace

std::optional<CatalogObject> StatementContext::findObject(const ObjectName& name) const {
  const ObjectName full = completeName(*this, name);
  return catalog.findObject(full.database, full.owner, full.name);
}

const Table* StatementContext::findTable(const ObjectName& name) const {
  const auto find = [&](const ObjectName& wanted) {
    const ObjectName full = completeName(*this, wanted);
    return catalog.findTable(full.database, full.owner, full.name);
  };
  const Table* const table = find(name);
  if (!definer || !definer->runsElsewhere || !name.database.empty() || (table && table->isSystemTable)) return table;
  return find({definer->database, name.owner, name.name});
}

std::shared_ptr<const Procedure> StatementContext::findProcedure(const ObjectName& name) const {
  const ObjectName full = completeName(*this, name);
  return catalog.findProcedure(full.database, full.owner, full.name);
}

const Table& StatementContext::requireTable(const ObjectName& name) const {
  const Table* table = findTable(name);
  if (!table) throw ServerError(ErrorCode::invalidObjectName, {name.owner.empty() ? name.name : name.owner + "." + name.name});
  return *table;
}

const Table& StatementContext::requireUserTable(const ObjectName& name) const {
  const Table& table = requireTable(name);
  if (table.isSystemTable) throw ServerError(ErrorCode::systemTableIsReadOnly);
  if (table.isView()) throw notSupported("changing the view " + table.name);
  return table;
}

bool StatementContext::needsNoPrivilegeFor(const Table& table) const { return needsNoPrivilege(*this, table.database, table.owner); }

void StatementContext::requireRight(Action action, const Table& table, const TableColumn* column) const {
  if (needsNoPrivilegeFor(table) || (table.isSystemTable && action == Action::select)) return;

  const auto isGrantedFor = [&](const TableColumn& candidate) {
    return rights.isGranted(action, table.database, table.id, table.columnNumber(candidate.name));
  };
  const bool isGranted = column ? isGrantedFor(*column) : std::ranges::any_of(table.columns, isGrantedFor);
  if (!isGranted) throw permissionDenied(actionName(action), table, column);
}

void StatementContext::requireRight(Action action, const CatalogObject& object) const {
  if (needsNoPrivilege(*this, object.database, object.owner) || rights.isGranted(action, object.database, object.id)) return;
  throw permissionDenied(actionName(action), object);
}

void StatementContext::requireOwnership(const Table& table) const {
  if (!rights.actsAsOwner(table.database, table.owner)) throw permissionDenied("Owner's", table);
}

void StatementContext::requireOwnership(const CatalogObject& object) const {
  if (!rights.actsAsOwner(object.database, object.owner)) throw permissionDenied("Owner's", object);
}

std::string StatementContext::ownerOfNew(const ObjectName& name, Action creation) const {
  const std::string database = lowerCase(connection.databaseOr(name.database));
  rights.requireStatement(creation, database);
  if (name.owner.empty()) return rights.userIn(database).name;

  catalog.attach(database);
  PreparedStatement user =
      catalog.sqlite().query("SELECT name FROM " + quotedSchema(database) + ".sysusers WHERE name = ? AND suid IS NOT NULL", {name.owner});
  if (!user.step()) throw ServerError(ErrorCode::unknownUser, {name.owner});

  const std::string owner = user.text(0);
  if (!rights.actsAsOwner(database, owner))
    throw ServerError(ErrorCode::statementDenied, {std::string(actionName(creation)) + " for another owner:", database});
  return owner;
}

}  // namespace platform::sqlserver
