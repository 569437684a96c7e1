#pragma once
// Writes the statements that create the objects of a database anew. The driver writes most of them: with dbKeepStatements it hands the
// statements of table design to the host instead of running them.

#include <string>
#include <vector>

#include "samples/database/database.h"

namespace kqdb {

// Returns the batches for the tables, views and procedures with these names, or for all if there are no names, in an order in which they
// can be run. Throws a std::runtime_error if one of the names is unknown.
std::vector<std::string> scriptOf(Database& database, const std::vector<std::string>& names);

}  // namespace kqdb
