#pragma once
// What the driver's own statements have to say differently to different versions of the server. SQL Server has replaced procedures, columns
// and options over the years, and refuses the old ones sooner or later. A request handler takes the text or the answer from dialectOf(), so
// that only this module knows versions.

#include <string_view>

#include "hostapi/database/dbblock.h"

namespace mss {

// Where sp_helprotect has what the driver needs of its rows. Columns count from 1.
struct ProtectionColumns {
  int type;
  int action;
  int grantee;
  int columnName;

  // This is null if the row is about the whole table. If there is no such column, the name is then a sign or a word in parentheses.
  int columnId;
};

struct Dialect {
  // ---- Logins, groups and users ----

  // Selects the names of the logins that have no user in the current database.
  std::string_view loginsWithoutUser;

  // Newer servers have roles in place of groups, and a user can be a member of several.
  std::string_view listGroups;
  std::string_view addGroup;
  std::string_view dropGroup;
  bool usersHaveSeveralGroups;

  ProtectionColumns protection;

  // Whether the owner of a table is a user, in whose name the rights to it are granted. In newer servers it is a schema.
  bool ownersAreUsers;

  // ---- Plans ----

  std::string_view showPlan;
  std::string_view hidePlan;

  // Whether a plan arrives as rows in place of the statement's own, which is not run. Otherwise it arrives as messages, and NOEXEC has to
  // keep the statement from running.
  bool sendsPlanAsRows;

  // ---- The catalog ----

  // Whether the conditions on sysindexes find the columns of a key. In newer servers they miss some once a column has been dropped.
  bool countsKeyColumns;

  // Whether `*=` and `=*` can be written. Otherwise an outer join has to stand in the FROM clause.
  bool hasOuterJoinOperators;

  // Whether the server can compute columns of a table from others, and says so in syscolumns.
  bool hasComputedColumns;

  // Whether the lists of tables and procedures contain hundreds that belong to the server itself.
  bool listsSystemObjects;

  // The declaration of a parameter's type, as an expression over its row `c` of syscolumns and the row `t` of systypes. It is empty if the
  // numbers of the types tell them apart. Those of newer servers do not.
  std::string_view parameterType;

  // ---- Identity values ----

  // Selects the identity value of the session's last INSERT. It is empty if only the table's highest value can be selected.
  std::string_view newIdentity;
};

// Without a connection, the result is that of the oldest version.
const Dialect& dialectOf(const DbTransaction& block);

}  // namespace mss
