#include "mssdriver/catalog/objects.h"

#include <algorithm>
#include <cstddef>
#include <string_view>
#include <utility>

#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "mssdriver/catalog/tables.h"
#include "mssdriver/connection.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

// The server appends a procedure's number to its name, as in "restock;1". An empty `database` stands for the current one.
std::optional<std::vector<DbProcInfo>> readProcedures(DbTransaction& block, std::string_view database) {
  enum Column { owner = 2, numberedName };
  const InDatabase visit(block, database);
  if (!visit) return std::nullopt;

  const auto records = query(block, "exec sp_stored_procedures");
  if (!records) return std::nullopt;

  std::vector<DbProcInfo> procedures;
  for (const Record& record : *records) {
    if (isHiddenOwner(block, record.text(owner))) continue;
    const std::string name = record.text(numberedName);
    const std::size_t separator = mbcs::rfind(name, ';');
    const int number = separator == mbcs::npos ? 0 : int(vm::parseLeadingInteger(name.substr(separator + 1)));
    procedures.push_back({.name = name.substr(0, separator), .owner = record.text(owner), .number = number});
  }
  return procedures;
}

// A procedure of the current database hides those of master that have its name.
bool appendProceduresOfMaster(DbTransaction& block, std::vector<DbProcInfo>& procedures) {
  auto shared = readProcedures(block, "master");
  if (!shared) return false;

  std::erase_if(*shared,
                [&](const DbProcInfo& procedure) { return std::ranges::count(procedures, procedure.name, &DbProcInfo::name) > 0; });
  for (DbProcInfo& procedure : *shared) {
    procedure.fromMaster = true;
    procedures.push_back(std::move(procedure));
  }
  return true;
}

}  // namespace

std::optional<std::vector<std::string>> readDatabaseNames(DbTransaction& block) {
  const auto records = query(block, "sp_databases");
  if (!records) return std::nullopt;
  return firstColumnOf(*records);
}

void listDatabases(DbTransaction& block) {
  if (auto names = readDatabaseNames(block)) returnList(block, std::move(*names));
}

void listProcedures(DbTransaction& block) {
  auto procedures = readProcedures(block, /*database=*/"");
  if (!procedures) return;
  if (block.connection->listsSystemProcedures && !appendProceduresOfMaster(block, *procedures)) return;
  returnList(block, std::move(*procedures));
}

}  // namespace mss
