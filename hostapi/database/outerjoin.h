#pragma once
// Writes outer joins into the FROM clause of a query, for servers that have no `*=`. The query returns the same rows as with `*=`: a
// condition that names an optional table belongs to its join, and does not exclude the rows that are kept without a partner.

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace vm {

// All names are written as the statement needs them. The columns are qualified with their tables.
struct OuterJoin {
  // The table of this column keeps all its rows.
  std::string preservedColumn;

  // The table of this column is the optional one.
  std::string optionalColumn;

  std::string condition;
};

// Returns " FROM ... WHERE ..." for these tables and for conditions that must all be true. Returns nullopt if a join names a table that is
// not in the list, or if the joins go round in a circle.
std::optional<std::string> fromClauseWithJoins(std::span<const std::string> tables, std::span<const OuterJoin> joins,
                                               std::vector<std::string> conditions);

// Splits a condition at each AND that is not within parentheses. A condition with such an OR is returned whole, in parentheses.
std::vector<std::string> splitAtAnd(const std::string& condition);

}  // namespace vm
