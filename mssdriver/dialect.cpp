#include "mssdriver/dialect.h"

#include "mssdriver/connection.h"

namespace mss {
namespace {

// In the first query, groups have no login, and a null in the list would make NOT IN unknown for every login.
constexpr Dialect version6{
    .loginsWithoutUser =
        "select m.name from master.dbo.syslogins m where m.suid not in (select suid from dbo.sysusers where suid is not null) "
        "order by name",
    .listGroups = "sp_helpgroup",
    .addGroup = "sp_addgroup",
    .dropGroup = "sp_dropgroup",
    .usersHaveSeveralGroups = false,
    .protection = {.type = 1, .action = 2, .grantee = 3, .columnName = 4, .columnId = 5},
    .ownersAreUsers = true,
    .showPlan = "set showplan on",
    .hidePlan = "set showplan off",
    .sendsPlanAsRows = false,
    .countsKeyColumns = true,
    .hasOuterJoinOperators = true,
    .hasComputedColumns = false,
    .listsSystemObjects = false,
    .parameterType = "",
    .newIdentity = "",
};

constexpr Dialect version7 = [] {
  Dialect dialect = version6;
  dialect.loginsWithoutUser =
      "select m.name from master.dbo.syslogins m where m.sid not in (select sid from dbo.sysusers where sid is not null) order by name";
  dialect.listGroups = "sp_helprole";
  dialect.addGroup = "sp_addrole";
  dialect.dropGroup = "sp_droprole";
  dialect.usersHaveSeveralGroups = true;
  dialect.protection = {.type = 5, .action = 6, .grantee = 3, .columnName = 7, .columnId = 0};
  dialect.showPlan = "set showplan_text on";
  dialect.hidePlan = "set showplan_text off";
  dialect.sendsPlanAsRows = true;
  dialect.countsKeyColumns = false;
  dialect.hasOuterJoinOperators = false;
  dialect.hasComputedColumns = true;
  dialect.parameterType =
      "t.name + case when t.name in ('decimal', 'numeric') then '(' + convert(varchar(9), c.prec) + ',' + convert(varchar(9), c.scale)"
      " + ')' when t.name like '%char' or t.name like '%binary'"
      " then '(' + isnull(nullif(convert(varchar(9), isnull(c.prec, c.length)), '-1'), 'max') + ')' else '' end";
  dialect.newIdentity = "select @@identity";
  return dialect;
}();

// @@identity also counts the rows that a trigger inserts into another table. The scope is that of the application's own statements, and has
// no value if a procedure or a trigger has inserted the row.
constexpr Dialect version8 = [] {
  Dialect dialect = version7;
  dialect.listsSystemObjects = true;
  dialect.newIdentity = "select scope_identity()";
  return dialect;
}();

constexpr Dialect version9 = [] {
  Dialect dialect = version8;
  dialect.ownersAreUsers = false;
  return dialect;
}();

}  // namespace

const Dialect& dialectOf(const DbTransaction& block) {
  const int version = block.connection ? block.connection->serverVersion : serverVersion6;
  if (version >= serverVersion9) return version9;
  return version < serverVersion7 ? version6 : version < serverVersion8 ? version7 : version8;
}

}  // namespace mss
