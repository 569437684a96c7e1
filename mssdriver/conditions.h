#pragma once
// Cuts the WHERE or HAVING clause of a statement into the conditions that a design environment shows as the rows of a grid.
// This works on the text alone and needs no connection.

#include <optional>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/database/dbcatalog.h"

namespace mss {

// Returns the conditions of the clause that begins with `keyword`, or nullopt if the statement has no such clause or the clause is more
// than simple comparisons joined by AND and OR. Opening parentheses stay in the left operand; closing ones are dropped.
std::optional<std::vector<DbCondition>> conditionsOf(std::string_view statement, std::string_view keyword);

// The handler of DbOperation::parseConditions.
void parseConditions(DbTransaction& block);

}  // namespace mss
