#pragma once
// Lists and changes the logins of the server and the groups and users of its databases. The administration dialogs and the administration
// objects both work through these functions.
//
// A function that fails returns nullopt or false and leaves the reason in the block. An empty `database` means the current one; the
// connection is back in its current database when a function returns.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbadmin.h"
#include "hostapi/database/dbblock.h"

namespace mss {

// The group to which every user belongs who is in no other.
constexpr char publicGroup[] = "public";

using AdminEntries = std::vector<DbAdminEntry>;

// Returns each name once.
std::vector<std::string> namesOf(const AdminEntries& entries);
AdminEntries membersOf(const AdminEntries& users, std::string_view group);

// ---- Logins ----

std::optional<AdminEntries> readLogins(DbTransaction& block);
std::optional<AdminEntries> readLoginsWithoutUser(DbTransaction& block, std::string_view database);
bool addLogin(DbTransaction& block, std::string_view login, std::string_view password);
bool dropLogin(DbTransaction& block, std::string_view login);

struct PasswordChange {
  std::string login;

  // The password of whoever is connected. The administrator may leave it empty.
  std::string callersPassword{};

  std::string newPassword{};
};

bool changePassword(DbTransaction& block, const PasswordChange& change);

// ---- Groups ----

std::optional<AdminEntries> readGroups(DbTransaction& block, std::string_view database);
bool addGroup(DbTransaction& block, const DbAdminEntry& group);
bool dropGroup(DbTransaction& block, const DbAdminEntry& group);

// ---- Users ----

// A user who is in several groups, as newer servers allow, has an entry for each.
std::optional<AdminEntries> readUsers(DbTransaction& block, std::string_view database);

// Like readUsers, but without dbo and the connection's own user.
std::optional<AdminEntries> readOtherUsers(DbTransaction& block, std::string_view database);

bool addUser(DbTransaction& block, const DbAdminEntry& user);
bool dropUser(DbTransaction& block, const DbAdminEntry& user);

// Moves the user from the group that the entry names into another one. Any further groups of the user stay. If the entry names no group,
// the user leaves none, unless the server allows only one.
bool moveToGroup(DbTransaction& block, const DbAdminEntry& user, std::string_view group);

}  // namespace mss
