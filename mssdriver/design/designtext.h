#pragma once
// The pieces of text that the statements for tables and those for keys have in common.

#include <string>
#include <string_view>

#include "hostapi/database/dbcatalog.h"
#include "hostapi/database/sqlname.h"
#include "mssdriver/query.h"

namespace mss {

// The host writes names as a statement needs them. One that lacks its quotes gets them here, so that it can never be anything but a name.
inline std::string designName(std::string_view name) { return vm::sqlName(name, identifier); }

// Returns "owner.name", or only the name if there is no owner.
inline std::string ownerAndName(const std::string& owner, const std::string& name) {
  return owner.empty() ? designName(name) : designName(owner) + "." + designName(name);
}
inline std::string ownerAndName(const DbTableInfo& table) { return ownerAndName(table.owner, table.name); }

inline std::string alterTableLine(const DbTableInfo& table) { return "ALTER TABLE " + ownerAndName(table) + "\n"; }

}  // namespace mss
