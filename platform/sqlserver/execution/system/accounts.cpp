// The system procedures that list and change logins, groups and users, and the one that lists an object's privileges.
// Only the administrator changes accounts, except that every login can change its own password.

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/execution/system/systemprocedures.h"
#include "platform/sqlserver/storage/logins.h"
#include "platform/sqlserver/storage/rights.h"
#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

// The name that the administrator gets if another login is added before the administrator has logged in by name.
constexpr char defaultAdministrator[] = "sa";

// Ids are stored as smallint.
constexpr int maxAccountId = INT16_MAX;

// Logins

std::optional<int> findLoginId(Sqlite& sqlite, const std::string& name) {
  PreparedStatement row = sqlite.query("SELECT suid FROM _master.syslogins WHERE name = ?", {name});
  return row.step() ? std::optional(int(row.integer(0))) : std::nullopt;
}

int requireLoginId(Sqlite& sqlite, const std::string& name) {
  const std::optional<int> id = findLoginId(sqlite, name);
  if (!id) throw ServerError(ErrorCode::unknownLogin, {name});
  return *id;
}

void requireNoUser(Session& session, const std::string& database, const std::string& login, int loginId) {
  session.attach(database);
  PreparedStatement user = session.sqlite().query("SELECT name FROM " + quotedSchema(database) + ".sysusers WHERE suid = ?", {loginId});
  if (user.step()) throw ServerError(ErrorCode::loginHasUser, {login, user.text(0), database});
}

// Names ignore blanks at their end, so one that ends with a blank could pass for "guest" or for the empty name.
bool isValidLoginName(const std::string& name) {
  const bool isWellFormed = !name.empty() && name.size() <= maxNameLength && !name.ends_with(' ') && name.find('\0') == std::string::npos;
  return isWellFormed && !sameName(name, guestUser);
}

SystemResult addLogin(const SystemCall& call) {
  call.connection.statementContext().rights.requireAdministrator("sp_addlogin");
  const std::string name = call.text(0);
  if (!isValidLoginName(name)) throw notSupported("the name '" + name + "'");

  Session& session = *call.connection.session;
  Sqlite& sqlite = session.sqlite();
  session.write(masterDatabase, [&] {
    if (findLoginId(sqlite, name)) throw ServerError(ErrorCode::duplicateLogin, {name});

    // Without a row for the administrator, the server would take this login for its first one. No password fits that row yet.
    if (!hasLogins(sqlite)) recordLogin(sqlite, administratorLoginId, defaultAdministrator);

    std::optional<int> id = findLoginId(sqlite, name);
    if (!id) {
      id = session.catalog().nextLoginId();
      if (*id > maxAccountId) throw notSupported("so many logins");
      recordLogin(sqlite, *id, name);
    }
    storePassword(sqlite, *id, call.text(1));
  });
  return std::nullopt;
}

SystemResult dropLogin(const SystemCall& call) {
  call.connection.statementContext().rights.requireAdministrator("sp_droplogin");
  Session& session = *call.connection.session;
  const std::string name = call.text(0);
  const int id = requireLoginId(session.sqlite(), name);
  if (id == administratorLoginId) throw ServerError(ErrorCode::accountCannotBeDropped, {name});

  for (const std::string& database : session.server().databases()) requireNoUser(session, database, name, id);
  session.write(masterDatabase, [&] { removeLogin(session.sqlite(), id); });
  return std::nullopt;
}

// The old password is always the caller's own. The administrator need not give it.
SystemResult changePassword(const SystemCall& call) {
  enum Parameter { oldPassword, newPassword, login };
  Session& session = *call.connection.session;
  const ConnectionState& state = call.connection.state;
  const int callerId = state.actingLoginId();

  session.write(masterDatabase, [&] {
    const int id = call.isNull(login) ? callerId : requireLoginId(session.sqlite(), call.text(login));
    if (id != callerId) call.connection.statementContext().rights.requireAdministrator("sp_password");
    if (!session.sqlite().query("SELECT 1 FROM _master.syslogins WHERE suid = ?", {id}).step())
      throw ServerError(ErrorCode::unknownLogin, {state.loginName});

    const bool needsOldPassword = callerId != administratorLoginId || !call.isNull(oldPassword);
    if (needsOldPassword && !isPasswordOf(session.sqlite(), callerId, call.text(oldPassword))) throw ServerError(ErrorCode::wrongPassword);
    storePassword(session.sqlite(), id, call.text(newPassword));
  });
  return std::nullopt;
}

// Groups and users

// The table sysusers of one database. It must be used inside Session::write.
class UserTable {
 public:
  UserTable(Session& session, const std::string& database)
      : session_(session), sqlite_(session.sqlite()), database_(database), schema_(quotedSchema(database)) {}

  void addGroup(const std::string& name) {
    if (sameName(name, guestUser)) throw notSupported("a group named guest");
    const int id = freeIdBetween(firstGroupId, maxAccountId);
    add(name, id, /*loginId=*/Datum(), id);
  }

  // The guest is added by giving "guest" as the login.
  void addUser(const std::string& login, const std::string& name, const std::string& group) {
    if (sameName(login, guestUser) && sameName(name, guestUser)) return add(guestUser, guestUserId, guestLoginId, groupId(group));

    const int loginId = requireLoginId(sqlite_, login);
    if (sameName(name, guestUser)) throw notSupported("the name guest for the user of a login");
    requireNoUser(session_, database_, login, loginId);
    add(name, freeIdBetween(guestUserId + 1, firstGroupId - 1), loginId, groupId(group));
  }

  void dropGroup(const std::string& name) {
    const int id = groupId(name);
    if (id == publicGroupId) throw ServerError(ErrorCode::accountCannotBeDropped, {name});
    if (sqlite_.query("SELECT 1 FROM " + schema_ + ".sysusers WHERE gid = ?1 AND uid <> ?1", {id}).step())
      throw ServerError(ErrorCode::groupHasMembers, {name});
    remove(id);
  }

  void dropUser(const std::string& name) {
    const int id = userId(name);
    if (id == databaseOwnerUserId) throw ServerError(ErrorCode::accountCannotBeDropped, {name});
    if (PreparedStatement object = sqlite_.query("SELECT name FROM " + schema_ + ".sysobjects WHERE uid = ? ORDER BY id", {id});
        object.step())
      throw ServerError(ErrorCode::userOwnsObjects, {name, object.text(0)});
    remove(id);
  }

  void changeGroup(const std::string& group, const std::string& user) {
    sqlite_.run("UPDATE " + schema_ + ".sysusers SET gid = ? WHERE uid = ?", {groupId(group), userId(user)});
  }

  // Does nothing if the user is in another group.
  void leaveGroup(const std::string& group, const std::string& user) {
    sqlite_.run("UPDATE " + schema_ + ".sysusers SET gid = ? WHERE uid = ? AND gid = ?", {publicGroupId, userId(user), groupId(group)});
  }

 private:
  // Groups are the rows without a login.
  int groupId(const std::string& name) { return idOf(name, "suid IS NULL", ErrorCode::unknownGroup); }
  int userId(const std::string& name) { return idOf(name, "suid IS NOT NULL", ErrorCode::unknownUser); }

  int idOf(const std::string& name, const std::string& condition, ErrorCode whenMissing) {
    PreparedStatement row = sqlite_.query("SELECT uid FROM " + schema_ + ".sysusers WHERE name = ? AND " + condition, {name});
    if (!row.step()) throw ServerError(whenMissing, {name});
    return int(row.integer(0));
  }

  int freeIdBetween(int first, int last) {
    int id = first;
    PreparedStatement used = sqlite_.query("SELECT uid FROM " + schema_ + ".sysusers WHERE uid >= ? ORDER BY uid", {first});
    while (used.step() && used.integer(0) == id) id++;
    if (id > last) throw notSupported("so many users or groups");
    return id;
  }

  // Names ignore blanks at their end, so one that ends with a blank could pass for "guest" or for the empty name.
  void add(const std::string& name, int id, const Datum& loginId, int group) {
    checkNewName(name);
    if (name.ends_with(' ')) throw notSupported("a name that ends with a blank");
    if (sqlite_.query("SELECT 1 FROM " + schema_ + ".sysusers WHERE name = ?", {name}).step())
      throw ServerError(ErrorCode::duplicateUserOrGroup, {name});
    sqlite_.run("INSERT INTO " + schema_ + ".sysusers VALUES (?,?,?,?)", {id, loginId, group, name});
  }

  // The id will be used again, so its privileges must not stay behind.
  void remove(int id) {
    for (const char* table : {".sysprotects", ".sysusers"}) sqlite_.run("DELETE FROM " + schema_ + table + " WHERE uid = ?", {id});
  }

  Session& session_;
  Sqlite& sqlite_;
  std::string database_;
  std::string schema_;
};

SystemResult changeUserTable(const SystemCall& call, std::string_view procedure, const std::function<void(UserTable)>& change) {
  Session& session = *call.connection.session;
  const std::string& database = call.connection.state.database;
  if (!call.connection.statementContext().rights.userIn(database).isDatabaseOwner())
    throw ServerError(ErrorCode::statementDenied, {procedure, database});

  session.write(database, [&] { change(UserTable(session, database)); });
  return std::nullopt;
}

SystemResult addGroup(const SystemCall& call) {
  return changeUserTable(call, "sp_addgroup", [&](UserTable users) { users.addGroup(call.text(0)); });
}

SystemResult dropGroup(const SystemCall& call) {
  return changeUserTable(call, "sp_dropgroup", [&](UserTable users) { users.dropGroup(call.text(0)); });
}

SystemResult addUser(const SystemCall& call) {
  enum Parameter { login, name, group };
  return changeUserTable(call, "sp_adduser", [&](UserTable users) {
    users.addUser(call.text(login), call.text(call.isNull(name) ? login : name), call.isNull(group) ? "public" : call.text(group));
  });
}

SystemResult dropUser(const SystemCall& call) {
  return changeUserTable(call, "sp_dropuser", [&](UserTable users) { users.dropUser(call.text(0)); });
}

SystemResult changeGroup(const SystemCall& call) {
  return changeUserTable(call, "sp_changegroup", [&](UserTable users) { users.changeGroup(call.text(0), call.text(1)); });
}

// Newer servers have roles in place of groups. Here a role is a group, so a user is in one at a time.

SystemResult addRoleMember(const SystemCall& call) {
  return changeUserTable(call, "sp_addrolemember", [&](UserTable users) { users.changeGroup(call.text(0), call.text(1)); });
}

SystemResult dropRoleMember(const SystemCall& call) {
  return changeUserTable(call, "sp_droprolemember", [&](UserTable users) { users.leaveGroup(call.text(0), call.text(1)); });
}

// Lists

SystemResult listUsers(const SystemCall& call) {
  const std::string users = quotedSchema(call.connection.state.database) + ".sysusers";
  return QueryTranslation{.sql = "SELECT u.name, g.name, l.name FROM " + users + " u JOIN " + users +
                                 " g ON g.uid = u.gid LEFT JOIN _master.syslogins l ON l.suid = u.suid WHERE u.suid IS NOT NULL ORDER BY 1",
                          .columns = {{"UserName", nameType()}, {"GroupName", nameType()}, {"LoginName", nameType()}}};
}

SystemResult listGroups(const SystemCall& call) {
  return QueryTranslation{
      .sql = "SELECT name, uid FROM " + quotedSchema(call.connection.state.database) + ".sysusers WHERE suid IS NULL ORDER BY 1",
      .columns = {{"Group_name", nameType()}, {"Group_id", typeOf(TypeKind::smallInt)}}};
}

SystemResult listRoles(const SystemCall& call) {
  return QueryTranslation{
      .sql = "SELECT name, uid, 0 FROM " + quotedSchema(call.connection.state.database) + ".sysusers WHERE suid IS NULL ORDER BY 1",
      .columns = {{"RoleName", nameType()}, {"RoleId", typeOf(TypeKind::smallInt)}, {"IsAppRole", typeOf(TypeKind::integer)}}};
}

// The row for all columns comes before those for single ones, which override it. Its ColumnId is null, which tells it from a column named
// All.
SystemResult listPrivileges(const SystemCall& call) {
  const std::optional<CatalogObject> object = call.connection.statementContext().findObject(splitObjectName(call.text(0)));
  if (!object) throw ServerError(ErrorCode::invalidObjectName, {call.text(0)});

  std::string action = "CASE p.action";
  for (const ActionName& known : actionNames)
    action += " WHEN " + std::to_string(int(known.action)) + " THEN " + sqlLiteral(std::string(known.name));

  const std::string schema = quotedSchema(object->database);
  return QueryTranslation{
      .sql = "SELECT iif(p.protecttype = ?, 'Grant', 'Revoke'), " + action + " END, u.name, coalesce(c.name, 'All'), c.colid FROM " +
             schema + ".sysprotects p JOIN " + schema + ".sysusers u USING (uid) LEFT JOIN " + schema +
             ".syscolumns c ON c.id = p.id AND printf('%04X', c.colid) = hex(p.columns) WHERE p.id = ? ORDER BY 3, 2, c.colid",
      .parameters = {int(Protection::granted), object->id},
      .columns = {{"ProtectType", nameType()},
                  {"Action", nameType()},
                  {"Grantee", nameType()},
                  {"Column", nameType()},
                  {"ColumnId", typeOf(TypeKind::smallInt)}}};
}

}  // namespace

// Passwords are of type text, because a varchar would cut a long one.
std::vector<SystemProcedure> accountProcedures() {
  return {
      {"sp_addlogin", "@loginame varchar(255), @passwd text = null", addLogin},
      {"sp_droplogin", "@loginame varchar(255)", dropLogin},
      {"sp_password", "@old text = null, @new text, @loginame varchar(255) = null", changePassword},
      {"sp_addgroup", "@grpname varchar(255)", addGroup},
      {"sp_dropgroup", "@grpname varchar(255)", dropGroup},
      {"sp_adduser", "@loginame varchar(255), @name_in_db varchar(255) = null, @grpname varchar(255) = null", addUser},
      {"sp_dropuser", "@name_in_db varchar(255)", dropUser},
      {"sp_changegroup", "@grpname varchar(255), @username varchar(255)", changeGroup},
      {"sp_addrole", "@rolename varchar(255)", addGroup},
      {"sp_droprole", "@rolename varchar(255)", dropGroup},
      {"sp_addrolemember", "@rolename varchar(255), @membername varchar(255)", addRoleMember},
      {"sp_droprolemember", "@rolename varchar(255), @membername varchar(255)", dropRoleMember},
      {"sp_helprole", "", listRoles},
      {"sp_helpuser", "", listUsers},
      {"sp_helpgroup", "", listGroups},
      {"sp_helprotect", "@name varchar(255)", listPrivileges},
  };
}

}  // namespace platform::sqlserver
