#include "mssdriver/admin/privileges.h"

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "hostapi/text.h"
#include "mssdriver/admin/accounts.h"
#include "mssdriver/connection.h"
#include "mssdriver/dialect.h"
#include "mssdriver/execute.h"
#include "mssdriver/query.h"
#include "platform/sqlserver/errorcode.h"

namespace mss {
namespace {

using platform::sqlserver::ErrorCode;

// ---- Reading ----

// One GRANT or REVOKE that the server has recorded.
struct RecordedPrivilege {
  std::string keyword;
  std::string grantee;
  Mark mark;

  // This is nullopt if the record is about all columns.
  std::optional<std::string> column{};
};

struct CommandAction {
  std::string_view keyword;

  // The value of sysprotects.action.
  int action;
};

constexpr CommandAction commandActions[] = {{"CREATE TABLE", 198}, {"CREATE VIEW", 207}, {"CREATE PROCEDURE", 222}, {"CREATE RULE", 236}};

Privilege unknownPrivilege(std::string_view keyword, std::size_t markCount = 1) {
  const std::vector<Mark> marks(markCount, Mark::unknown);
  return {std::string(keyword), marks, marks};
}

bool hasColumnMarks(const Privilege& privilege) { return privilege.keyword == "SELECT" || privilege.keyword == "UPDATE"; }

// The server lists a record for all columns before those for single ones, which override it. What nobody has granted counts as revoked.
Mark effectiveMark(const std::vector<RecordedPrivilege>& records, const Grantee& grantee, std::string_view keyword,
                   std::string_view column) {
  for (const std::string& source : {grantee.name, grantee.group, std::string(publicGroup)}) {
    const auto found = std::find_if(records.rbegin(), records.rend(), [&](const RecordedPrivilege& record) {
      return record.grantee == source && vm::equalsIgnoringAsciiCase(record.keyword, keyword) &&
             (!record.column || record.column == column);
    });
    if (found != records.rend()) return found->mark;
  }
  return Mark::revoked;
}

std::optional<std::vector<RecordedPrivilege>> readTableRecords(DbTransaction& block, const DbTableInfo& table) {
  const auto rows = query(block, "sp_helprotect " + literalOf(qualifiedIdentifier(table.owner, table.name)));
  if (!rows && ErrorCode(block.returnCode) == ErrorCode::noPrivilegesToList) {
    block.returnCode = dbSuccess;
    block.messageText.clear();
    return std::vector<RecordedPrivilege>();
  }
  if (!rows) return std::nullopt;

  const ProtectionColumns& columns = dialectOf(block).protection;
  std::vector<RecordedPrivilege> records;
  for (const Record& row : *rows) {
    const std::string type = row.unpaddedText(columns.type);
    const bool isGranted = vm::equalsIgnoringAsciiCase(type, "Grant") || vm::equalsIgnoringAsciiCase(type, "Grant_WGO");
    const Mark mark = isGranted ? Mark::granted : Mark::revoked;
    records.push_back({row.unpaddedText(columns.action), row.text(columns.grantee), mark});

    const std::string name = row.text(columns.columnName);
    const bool isForTable = columns.columnId ? row.isNull(columns.columnId) : name.starts_with('(') || name.starts_with('.');
    if (!isForTable) records.back().column = name;
  }
  return records;
}

std::optional<std::vector<RecordedPrivilege>> readCommandRecords(DbTransaction& block) {
  enum Column { granteeColumn = 1, actionColumn, typeColumn };
  constexpr int grantedTypes[] = {204, 205};  // with and without the right to grant it to others
  const auto rows = query(block, "select user_name(uid), action, protecttype from dbo.sysprotects");
  if (!rows) return std::nullopt;

  std::vector<RecordedPrivilege> records;
  for (const Record& row : *rows) {
    const auto* command = std::ranges::find(commandActions, row.number(actionColumn), &CommandAction::action);
    const bool isGranted = std::ranges::find(grantedTypes, row.number(typeColumn)) != std::end(grantedTypes);
    const Mark mark = isGranted ? Mark::granted : Mark::revoked;
    if (command != std::end(commandActions)) records.push_back({std::string(command->keyword), row.text(granteeColumn), mark});
  }
  return records;
}

// ---- Writing ----

// Collects GRANT and REVOKE statements, each of them once for every grantee.
class GrantWriter {
 public:
  explicit GrantWriter(std::span<const Grantee> grantees) : grantees_(grantees) {}

  // Adds a GRANT and a REVOKE for the changed ones among `privileges`, which have a single mark. `object` is the ON clause, or empty.
  void addWhole(std::span<const Privilege> privileges, const std::string& object) {
    for (const Mark mark : {Mark::granted, Mark::revoked}) {
      std::string keywords;
      for (const Privilege& privilege : privileges) {
        if (privilege.isChanged() && privilege.wanted[0] == mark) keywords += (keywords.empty() ? "" : ", ") + privilege.keyword + " ";
      }
      if (!keywords.empty()) add(mark, keywords + object);
    }
  }

  // The REVOKE comes first, so that a failure in between leaves too few privileges rather than too many.
  void addByColumn(const Privilege& privilege, const DbTableInfo& table, const std::string& object) {
    if (!privilege.isChanged()) return;

    for (const Mark mark : {Mark::revoked, Mark::granted}) {
      std::string columns;
      for (std::size_t i = 0; i < table.columns.size(); i++) {
        if (privilege.wanted[i] == mark) columns += (columns.empty() ? "" : ", ") + identifier(table.columns[i].name);
      }
      const bool isForAll = std::ranges::count(privilege.wanted, mark) == std::ssize(privilege.wanted);
      if (!columns.empty()) add(mark, privilege.keyword + " " + object + (isForAll ? " " : " (" + columns + ") "));
    }
  }

  const std::vector<std::string>& statements() const { return statements_; }

 private:
  void add(Mark mark, const std::string& subject) {
    const std::string start = mark == Mark::granted ? "GRANT " + subject + " TO " : "REVOKE " + subject + " FROM ";
    for (const Grantee& grantee : grantees_) statements_.push_back(start + identifier(grantee.name));
  }

  std::span<const Grantee> grantees_;
  std::vector<std::string> statements_;
};

}  // namespace

bool Privilege::isChanged() const { return wanted != loaded && std::ranges::count(wanted, Mark::unknown) == 0; }

std::optional<std::vector<Grantee>> readGrantees(DbTransaction& block) {
  const std::optional<AdminEntries> groups = readGroups(block, /*database=*/"");
  const std::optional<AdminEntries> users = groups ? readOtherUsers(block, /*database=*/"") : std::nullopt;
  if (!users) return std::nullopt;

  std::vector<Grantee> grantees;
  for (const DbAdminEntry& group : *groups) {
    grantees.push_back({group.name});
    for (const DbAdminEntry& user : membersOf(*users, group.name)) grantees.push_back({user.name, group.name});
  }
  return grantees;
}

std::optional<Privileges> readTablePrivileges(DbTransaction& block, const DbTableInfo& table, std::span<const Grantee> grantees) {
  Privileges privileges{unknownPrivilege("DELETE"), unknownPrivilege("INSERT"), unknownPrivilege("SELECT", table.columns.size()),
                        unknownPrivilege("UPDATE", table.columns.size())};
  if (grantees.size() != 1) return privileges;

  const auto records = requireConnection(block) ? readTableRecords(block, table) : std::nullopt;
  if (!records) return std::nullopt;

  const bool isOwner = grantees[0].name == table.owner;
  for (Privilege& privilege : privileges) {
    for (std::size_t i = 0; i < privilege.loaded.size(); i++) {
      const std::string column = hasColumnMarks(privilege) ? table.columns[i].name : "";
      privilege.loaded[i] = isOwner ? Mark::granted : effectiveMark(*records, grantees[0], privilege.keyword, column);
    }
    privilege.wanted = privilege.loaded;
  }
  return privileges;
}

std::optional<Privileges> readCommandPrivileges(DbTransaction& block, std::span<const Grantee> grantees) {
  Privileges privileges;
  for (const CommandAction& command : commandActions) privileges.push_back(unknownPrivilege(command.keyword));
  if (grantees.size() != 1) return privileges;

  const auto records = requireConnection(block) ? readCommandRecords(block) : std::nullopt;
  if (!records) return std::nullopt;

  for (Privilege& privilege : privileges) {
    privilege.loaded = {effectiveMark(*records, grantees[0], privilege.keyword, /*column=*/"")};
    privilege.wanted = privilege.loaded;
  }
  return privileges;
}

std::vector<std::string> tableGrants(const DbTableInfo& table, const Privileges& privileges, std::span<const Grantee> grantees) {
  const std::string object = "ON " + qualifiedIdentifier(table.owner, table.name);
  GrantWriter writer(grantees);
  writer.addWhole(std::span(privileges).first(selectPrivilege), object);
  writer.addByColumn(privileges[selectPrivilege], table, object);
  writer.addByColumn(privileges[updatePrivilege], table, object);
  return writer.statements();
}

std::vector<std::string> commandGrants(const Privileges& privileges, std::span<const Grantee> grantees) {
  GrantWriter writer(grantees);
  writer.addWhole(privileges, /*object=*/"");
  return writer.statements();
}

bool runGrants(DbTransaction& block, std::span<const std::string> statements, const std::string& owner) {
  if (!requireConnection(block)) return false;

  const bool actsAsOwner = dialectOf(block).ownersAreUsers && !owner.empty() && owner != block.userName && block.userName == databaseOwner;
  if (actsAsOwner && !runCommand(block, "setuser " + literalOf(owner))) return false;

  const bool succeeded = std::ranges::all_of(statements, [&](const std::string& statement) { return runCommand(block, statement); });
  if (actsAsOwner) query(block, "setuser", OnFailure::ignore);
  return succeeded;
}

}  // namespace mss
