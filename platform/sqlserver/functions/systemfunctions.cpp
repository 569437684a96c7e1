// The built-in functions that look into the catalog or describe the connection. They return null for a name or id that does not exist.
// Those with an optional argument describe the connection's own database, user or login when it is omitted or NULL.

#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/sqlserver/functions/functioncall.h"
#include "platform/sqlserver/storage/rights.h"
#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/values/convert.h"

namespace platform::sqlserver {
namespace {

Rights rightsOf(const FunctionCall& call) { return {call.catalog(), call.connection().actingLoginId()}; }
DatabaseUser currentUser(const FunctionCall& call) { return rightsOf(call).userIn(call.connection().database); }

// Splits a text like "dbo.[part]" and fills in the database and the owner.
ObjectName objectNameArgument(const FunctionCall& call) {
  ObjectName object = splitObjectName(call.text(0));
  object.database = call.connection().databaseOr(object.database);
  object.owner = rightsOf(call).ownerMeantBy(object.database, object);
  return object;
}

std::string currentSchema(const FunctionCall& call) { return quotedSchema(call.connection().database); }

// The first value that the query returns, or null.
Datum lookUp(const FunctionCall& call, const std::string& sql, std::initializer_list<Datum> parameters) {
  PreparedStatement row = call.catalog().sqlite().query(sql, parameters);
  return row.step() ? row.datum(0) : Datum();
}

Datum objectIdOf(const FunctionCall& call) {
  const ObjectName object = objectNameArgument(call);
  const auto id = call.catalog().findObjectId(object.database, object.owner, object.name);
  return id ? Datum(*id) : Datum();
}

Datum objectNameOf(const FunctionCall& call) {
  return lookUp(call, "SELECT name FROM " + currentSchema(call) + ".sysobjects WHERE id = ?", {call.datum(0)});
}

// col_name(table id, column number)
Datum columnNameOf(const FunctionCall& call) {
  return lookUp(call, "SELECT name FROM " + currentSchema(call) + ".syscolumns WHERE id = ? AND colid = ?", {call.datum(0), call.datum(1)});
}

// index_col(table name, index number, position in the key)
Datum indexColumnOf(const FunctionCall& call) {
  const ObjectName object = objectNameArgument(call);
  const Table* table = call.catalog().findTable(object.database, object.owner, object.name);
  if (!table) return {};

  const auto index = std::ranges::find(table->indexes, call.integer(1), &Index::number);
  const std::int64_t position = call.integer(2);
  if (index == table->indexes.end() || position < 1 || position > std::ssize(index->columns)) return {};
  return index->columns[position - 1];
}

Datum databaseIdOf(const FunctionCall& call) {
  return lookUp(call, "SELECT dbid FROM _master.sysdatabases WHERE name = ?", {call.has(0) ? call.datum(0) : call.connection().database});
}

Datum databaseNameOf(const FunctionCall& call) {
  if (!call.has(0)) return call.connection().database;
  return lookUp(call, "SELECT name FROM _master.sysdatabases WHERE dbid = ?", {call.datum(0)});
}

Datum userIdOf(const FunctionCall& call) {
  if (!call.has(0)) return currentUser(call).id;
  return lookUp(call, "SELECT uid FROM " + currentSchema(call) + ".sysusers WHERE name = ?", {call.datum(0)});
}

Datum userNameOf(const FunctionCall& call) {
  if (!call.has(0)) return currentUser(call).name;
  return lookUp(call, "SELECT name FROM " + currentSchema(call) + ".sysusers WHERE uid = ?", {call.datum(0)});
}

Datum loginIdOf(const FunctionCall& call) {
  if (!call.has(0)) return call.connection().loginId;
  return lookUp(call, "SELECT suid FROM _master.syslogins WHERE name = ?", {call.datum(0)});
}

Datum loginNameOf(const FunctionCall& call) {
  if (!call.has(0)) return call.connection().loginName;
  return lookUp(call, "SELECT name FROM _master.syslogins WHERE suid = ?", {call.datum(0)});
}

Type returnsIdentity(std::span<const Type>) { return decimalType(maxNarrowPrecision, 0); }

// There are no triggers, so this is always @@identity.
Datum newIdentityOf(const FunctionCall& call) {
  const std::optional<std::int64_t> identity = call.connection().lastIdentity;
  return identity ? storeDecimal({*identity, 0}, returnsIdentity({})) : Datum();
}

}  // namespace

std::vector<Function> systemFunctions() {
  using enum Parameter;
  return {
      {"object_id", {text}, returnsInteger, objectIdOf},
      {"object_name", {integer}, returnsName, objectNameOf},
      {"col_name", {integer, integer}, returnsName, columnNameOf},
      {"index_col", {text, integer, integer}, returnsName, indexColumnOf},
      {"db_id", {text}, returnsInteger, databaseIdOf, /*optionalCount=*/1, /*takesNullAsOmitted=*/true},
      {"db_name", {integer}, returnsName, databaseNameOf, /*optionalCount=*/1, /*takesNullAsOmitted=*/true},
      {"user_id", {text}, returnsInteger, userIdOf, /*optionalCount=*/1, /*takesNullAsOmitted=*/true},
      {"user_name", {integer}, returnsName, userNameOf, /*optionalCount=*/1, /*takesNullAsOmitted=*/true},
      {"user", {}, returnsName, userNameOf},
      {"suser_id", {text}, returnsInteger, loginIdOf, /*optionalCount=*/1, /*takesNullAsOmitted=*/true},
      {"suser_name", {integer}, returnsName, loginNameOf, /*optionalCount=*/1, /*takesNullAsOmitted=*/true},
      {"system_user", {}, returnsName, loginNameOf},
      {"scope_identity", {}, returnsIdentity, newIdentityOf},
      {"host_name", {}, returnsName, [](const FunctionCall& call) -> Datum { return call.connection().workstation; }},
      {"host_id", {}, returnsName, [](const FunctionCall&) -> Datum { return std::to_string(getpid()); }},
  };
}

}  // namespace platform::sqlserver
