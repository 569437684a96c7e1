#include "platform/sqlserver/storage/rights.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

constexpr int byteRange = 256;

int columnNumberOf(const Datum& stored) {
  const auto* bytes = std::get_if<Bytes>(&stored);
  if (!bytes) return wholeObject;

  int number = 0;
  for (const unsigned char byte : bytes->value.substr(0, 2)) number = number * byteRange + byte;
  return number;
}

DatabaseUser loadUser(Catalog& catalog, const std::string& database, int loginId) {
  catalog.attach(database);
  PreparedStatement row =
      catalog.sqlite().query("SELECT uid, gid, name FROM " + quotedSchema(database) + ".sysusers WHERE suid IN (?, ?) ORDER BY suid DESC",
                             {loginId, guestLoginId});
  if (row.step()) return {.id = int(row.integer(0)), .groupId = int(row.integer(1)), .name = row.text(2)};

  if (database != masterDatabase) throw ServerError(ErrorCode::noUserInDatabase, {database});
  return {.id = guestUserId, .groupId = publicGroupId, .name = guestUser};
}

}  // namespace

Datum storedColumnNumber(int columnNumber) {
  if (columnNumber == wholeObject) return {};
  return Bytes{std::string{char(columnNumber / byteRange), char(columnNumber % byteRange)}};
}

const DatabaseUser& Rights::userIn(std::string_view database) const {
  static const DatabaseUser owner{.id = databaseOwnerUserId, .groupId = publicGroupId, .name = databaseOwner};
  return loginId_ == administratorLoginId ? owner : cacheOf(database).user;
}

bool Rights::actsAsOwner(std::string_view database, std::string_view owner) const {
  const DatabaseUser& user = userIn(database);
  return user.isDatabaseOwner() || user.name == owner;
}

bool Rights::isGranted(Action action, std::string_view database, int objectId, int columnNumber) const {
  const DatabaseUser& user = userIn(database);
  if (user.isDatabaseOwner()) return true;

  const std::vector<ProtectionRow>& rows = protectionsOf(database, objectId);
  for (const int grantee : {user.id, user.groupId, publicGroupId}) {
    for (const int column : {columnNumber, wholeObject}) {
      const auto found = std::ranges::find_if(
          rows, [&](const ProtectionRow& row) { return row.userId == grantee && row.action == action && row.columnNumber == column; });
      if (found != rows.end()) return found->protection == Protection::granted;
    }
  }
  return false;
}

void Rights::requireStatement(Action action, std::string_view database) const {
  if (!isGranted(action, database, noObjectId)) throw ServerError(ErrorCode::statementDenied, {actionName(action), database});
}

void Rights::requireAdministrator(std::string_view statement) const {
  if (loginId_ != administratorLoginId) throw ServerError(ErrorCode::statementDenied, {statement, masterDatabase});
}

std::string Rights::ownerMeantBy(std::string_view database, const ObjectName& name) const {
  return catalog_.ownerMeantBy(database, name, userIn(database).name);
}

Rights::CachedDatabase& Rights::cacheOf(std::string_view database) const {
  const std::string name = lowerCase(database);
  auto entry = cache_.find(name);
  if (entry == cache_.end()) entry = cache_.emplace(name, CachedDatabase{loadUser(catalog_, name, loginId_)}).first;
  return entry->second;
}

const std::vector<Rights::ProtectionRow>& Rights::protectionsOf(std::string_view database, int objectId) const {
  CachedDatabase& cached = cacheOf(database);
  if (const auto entry = cached.protections.find(objectId); entry != cached.protections.end()) return entry->second;

  PreparedStatement row = catalog_.sqlite().query(
      "SELECT uid, action, columns, protecttype FROM " + quotedSchema(database) + ".sysprotects WHERE id = ? AND uid IN (?, ?, ?)",
      {objectId, cached.user.id, cached.user.groupId, publicGroupId});
  std::vector<ProtectionRow> rows;
  while (row.step())
    rows.push_back({int(row.integer(0)), Action(row.integer(1)), columnNumberOf(row.datum(2)), Protection(row.integer(3))});
  return cached.protections[objectId] = std::move(rows);
}

}  // namespace platform::sqlserver
