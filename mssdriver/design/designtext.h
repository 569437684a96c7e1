#pragma once
// The pieces of text that the statements for tables and those for keys have in common.

#include <string>

#include "hostapi/database/dbcatalog.h"

namespace mss {

// Returns "owner.name" without adding quotes, or only the name if there is no owner.
inline std::string ownerAndName(const std::string& owner, const std::string& name) { return owner.empty() ? name : owner + "." + name; }
inline std::string ownerAndName(const DbTableInfo& table) { return ownerAndName(table.owner, table.name); }

inline std::string alterTableLine(const DbTableInfo& table) { return "ALTER TABLE " + ownerAndName(table) + "\n"; }

}  // namespace mss
