#include "mssdriver/admin/accounts.h"

#include <algorithm>
#include <iterator>

#include "hostapi/text.h"
#include "mssdriver/connection.h"
#include "mssdriver/dialect.h"
#include "mssdriver/execute.h"
#include "mssdriver/query.h"
#include "platform/window/cursor.h"

namespace mss {
namespace {

constexpr std::string_view anyDatabase = "";

// The query returns the name and, for a user, the group and the login.
std::optional<AdminEntries> readAdminEntries(DbTransaction& block, std::string_view database, std::string_view sql) {
  enum Column { nameColumn = 1, groupColumn, loginColumn };
  if (!requireConnection(block)) return std::nullopt;

  const platform::WaitCursor waitCursor;
  const InDatabase inDatabase(block, database);
  const auto records = inDatabase ? query(block, sql) : std::nullopt;
  if (!records) return std::nullopt;

  AdminEntries entries;
  for (const Record& record : *records) {
    entries.push_back({record.text(nameColumn), std::string(database), record.text(groupColumn), record.text(loginColumn)});
  }
  return entries;
}

// The arguments are SQL.
bool callAccountProcedure(DbTransaction& block, std::string_view database, std::string_view procedure,
                          const std::vector<std::string>& arguments) {
  if (!requireConnection(block)) return false;
  std::string call(procedure);
  for (const std::string& argument : arguments) call += (&argument == arguments.data() ? " " : ", ") + argument;

  const platform::WaitCursor waitCursor;
  const InDatabase inDatabase(block, database);
  return inDatabase && runCommand(block, call);
}

std::string literalOrNull(std::string_view text) { return text.empty() ? "null" : literalOf(text); }

}  // namespace

std::vector<std::string> namesOf(const AdminEntries& entries) {
  std::vector<std::string> names;
  for (const DbAdminEntry& entry : entries) {
    if (std::ranges::count(names, entry.name) == 0) names.push_back(entry.name);
  }
  return names;
}

AdminEntries membersOf(const AdminEntries& users, std::string_view group) {
  AdminEntries members;
  std::ranges::copy_if(users, std::back_inserter(members), [&](const DbAdminEntry& user) { return user.group == group; });
  return members;
}

// ---- Logins ----

std::optional<AdminEntries> readLogins(DbTransaction& block) {
  return readAdminEntries(block, anyDatabase, "select name from master.dbo.syslogins order by name");
}

std::optional<AdminEntries> readLoginsWithoutUser(DbTransaction& block, std::string_view database) {
  return readAdminEntries(block, database, dialectOf(block).loginsWithoutUser);
}

bool addLogin(DbTransaction& block, std::string_view login, std::string_view password) {
  return callAccountProcedure(block, anyDatabase, "sp_addlogin", {literalOf(login), literalOrNull(password)});
}

bool dropLogin(DbTransaction& block, std::string_view login) {
  return callAccountProcedure(block, anyDatabase, "sp_droplogin", {literalOf(login)});
}

bool changePassword(DbTransaction& block, const PasswordChange& change) {
  return callAccountProcedure(block, anyDatabase, "sp_password",
                              {literalOrNull(change.callersPassword), literalOrNull(change.newPassword), literalOf(change.login)});
}

// ---- Groups ----

std::optional<AdminEntries> readGroups(DbTransaction& block, std::string_view database) {
  std::optional<AdminEntries> groups = readAdminEntries(block, database, dialectOf(block).listGroups);
  if (!groups) return std::nullopt;

  // The second column is the group's id, and the third, if there is one, says whether the role is one for applications, which has no
  // members.
  std::erase_if(*groups, [](const DbAdminEntry& group) { return group.login == "1"; });
  for (DbAdminEntry& group : *groups) group.group = group.login = "";
  return groups;
}

bool addGroup(DbTransaction& block, const DbAdminEntry& group) {
  return callAccountProcedure(block, group.database, dialectOf(block).addGroup, {literalOf(group.name)});
}

bool dropGroup(DbTransaction& block, const DbAdminEntry& group) {
  return callAccountProcedure(block, group.database, dialectOf(block).dropGroup, {literalOf(group.name)});
}

// ---- Users ----

std::optional<AdminEntries> readUsers(DbTransaction& block, std::string_view database) {
  return readAdminEntries(block, database, "sp_helpuser");
}

std::optional<AdminEntries> readOtherUsers(DbTransaction& block, std::string_view database) {
  std::optional<AdminEntries> users = readUsers(block, database);
  if (users) std::erase_if(*users, [&](const DbAdminEntry& user) { return user.name == databaseOwner || user.name == block.userName; });
  return users;
}

bool addUser(DbTransaction& block, const DbAdminEntry& user) {
  std::vector<std::string> arguments{literalOf(user.login), literalOf(user.name)};
  if (!vm::equalsIgnoringAsciiCase(user.group, publicGroup)) arguments.push_back(literalOf(user.group));
  return callAccountProcedure(block, user.database, "sp_adduser", arguments);
}

bool dropUser(DbTransaction& block, const DbAdminEntry& user) {
  return callAccountProcedure(block, user.database, "sp_dropuser", {literalOf(user.name)});
}

// The user joins the new group before leaving the old one, so that a failure in between takes no right away.
bool moveToGroup(DbTransaction& block, const DbAdminEntry& user, std::string_view group) {
  if (!dialectOf(block).usersHaveSeveralGroups)
    return callAccountProcedure(block, user.database, "sp_changegroup", {literalOf(group), literalOf(user.name)});

  const auto isListed = [](std::string_view role) { return !role.empty() && role != publicGroup; };
  const auto call = [&](std::string_view procedure, std::string_view role) {
    return callAccountProcedure(block, user.database, procedure, {literalOf(role), literalOf(user.name)});
  };
  if (user.group == group) return true;
  return (!isListed(group) || call("sp_addrolemember", group)) && (!isListed(user.group) || call("sp_droprolemember", user.group));
}

}  // namespace mss
