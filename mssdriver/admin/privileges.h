#pragma once
// The privileges of a user or group, as the security dialogs edit them: what holds on the server, what the administrator wants instead,
// and the GRANT and REVOKE statements that lead from one to the other. A function that fails leaves the reason in the block.

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/database/dbcatalog.h"

namespace mss {

enum class Mark { unknown, granted, revoked };

struct Privilege {
  // The keywords, such as "SELECT" or "CREATE TABLE".
  std::string keyword;

  // SELECT and UPDATE have a mark for each column of the table, and the other privileges a single one. A privilege whose wanted marks
  // are unknown is left as it is.
  std::vector<Mark> loaded;
  std::vector<Mark> wanted;

  bool isChanged() const;
};

using Privileges = std::vector<Privilege>;

// The positions of the privileges for a table.
enum TablePrivilege { deletePrivilege, insertPrivilege, selectPrivilege, updatePrivilege };

struct Grantee {
  std::string name;

  // The group of a user. It is empty if the grantee is a group itself.
  std::string group{};
};

// Returns each group followed by its users, except dbo and the connection's own user.
std::optional<std::vector<Grantee>> readGrantees(DbTransaction& block);

// These return the four privileges for a table and the four for statements. For a single grantee each mark says what holds: the user's
// own privilege, else that of the group, else that of "public". For any other number of grantees all marks are unknown.
std::optional<Privileges> readTablePrivileges(DbTransaction& block, const DbTableInfo& table, std::span<const Grantee> grantees);
std::optional<Privileges> readCommandPrivileges(DbTransaction& block, std::span<const Grantee> grantees);

// These return the statements for the privileges that have changed.
std::vector<std::string> tableGrants(const DbTableInfo& table, const Privileges& privileges, std::span<const Grantee> grantees);
std::vector<std::string> commandGrants(const Privileges& privileges, std::span<const Grantee> grantees);

// Runs the statements up to the first that fails. If `owner` is a user, dbo runs them in that name.
bool runGrants(DbTransaction& block, std::span<const std::string> statements, const std::string& owner = "");

}  // namespace mss
