#pragma once
// Decides what a login may do. The administrator is dbo in every database and may do everything. Any other login acts as its user in
// sysusers, and has the privileges that sysprotects gives to that user, to the user's group or to the group "public".
//
// A Rights object caches what it reads, so it must not outlive the statement for which it was made.

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/storage/catalog.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// The values of sysprotects.protecttype.
enum class Protection { granted = 205, revoked = 206 };

// The object id of the rows in sysprotects that allow or forbid a statement, like CREATE TABLE.
constexpr int noObjectId = 0;

// A row of sysprotects is about one column, counted from 1, or about the object as a whole.
constexpr int wholeObject = 0;

// The value of sysprotects.columns: the column's number in two bytes, high byte first, or null for the whole object.
Datum storedColumnNumber(int columnNumber);

struct DatabaseUser {
  int id;
  int groupId;
  std::string name;

  bool isDatabaseOwner() const { return id == databaseOwnerUserId; }
};

class Rights {
 public:
  Rights(Catalog& catalog, int loginId) : catalog_(catalog), loginId_(loginId) {}

  // A login without a user of its own is the guest, whom master always admits. Throws a ServerError if the database has no guest.
  const DatabaseUser& userIn(std::string_view database) const;

  // True for dbo and for the user called `owner`. They need no privilege for that user's objects.
  bool actsAsOwner(std::string_view database, std::string_view owner) const;

  // The user's own row decides, else the group's, else that of "public". For each of them a column's row overrides the object's.
  bool isGranted(Action action, std::string_view database, int objectId, int columnNumber = wholeObject) const;

  // The `require` functions throw a ServerError if the answer is no. `statement` names what was attempted.
  void requireStatement(Action action, std::string_view database) const;
  void requireAdministrator(std::string_view statement) const;

  // A name without an owner means the user's own object if there is one, and else that of dbo. Returns the owner to look for.
  std::string ownerMeantBy(std::string_view database, const ObjectName& name) const;

 private:
  struct ProtectionRow {
    int userId;
    Action action;
    int columnNumber;
    Protection protection;
  };

  struct CachedDatabase {
    DatabaseUser user;

    // The rows that concern the user, by object id.
    std::map<int, std::vector<ProtectionRow>> protections{};
  };

  CachedDatabase& cacheOf(std::string_view database) const;
  const std::vector<ProtectionRow>& protectionsOf(std::string_view database, int objectId) const;

  Catalog& catalog_;
  int loginId_;
  mutable std::map<std::string, CachedDatabase> cache_;
};

}  // namespace platform::sqlserver
