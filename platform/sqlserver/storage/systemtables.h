#pragma once
// The layout of the system tables (sysobjects, syscolumns and so on), which are real tables in every database file.
// Catalog reads and changes them; this module creates them and encodes a column as a row of syscolumns.

#include <string>

#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/storage/table.h"

namespace platform::sqlserver {

// The values of sysobjects.type.
enum class ObjectType : char {
  userTable = 'U',
  systemTable = 'S',
  view = 'V',
  procedure = 'P',
  key = 'K',
  foreignKey = 'F',
  check = 'C',
  columnDefault = 'D',
};

// Two internal tables, which T-SQL cannot reach because their names contain a period.
// The first has the columns id, value and step. The id is that of a table with an identity column, or one of those below.
// The second exists in master only and has the columns suid and hash.
constexpr char counterTable[] = "\".counter\"";
constexpr char passwordTable[] = "\".password\"";

constexpr int timestampCounterId = 0;
constexpr int objectCounterId = -1;
constexpr int loginCounterId = -2;

// The ids of the server's administrator in syslogins and of dbo in sysusers.
constexpr int administratorLoginId = 1;
constexpr int databaseOwnerUserId = 1;

// sysusers lists groups too: "public", to which everybody belongs, and the others from `firstGroupId` on.
constexpr int publicGroupId = 0;
constexpr int firstGroupId = 16384;

// The user of all logins that have none of their own, if the database has it. No login has its suid.
constexpr char guestUser[] = "guest";
constexpr int guestUserId = 2;
constexpr int guestLoginId = -1;

// sysreferences has this many columns for the key of each of the two tables.
constexpr int maxForeignKeyColumns = 16;

// The bits of syscolumns.status.
constexpr int nullableColumnStatus = 0x08;
constexpr int identityColumnStatus = 0x80;

// Creates and fills the system tables in `file`, a new and empty database. The master database has some more of them.
void createSystemTables(Sqlite& file, const std::string& database);

// Adds the last column of `table` to syscolumns in `schema`. `defaultId` is the object id of the column's default, or 0.
void recordLastColumn(Sqlite& sqlite, const std::string& schema, const Table& table, int defaultId);

}  // namespace platform::sqlserver
