#include "hostapi/database/outerjoin.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <map>
#include <set>
#include <string_view>

#include "hostapi/database/sqlname.h"
#include "hostapi/database/sqltext.h"
#include "mbcs/mbcs.h"

namespace vm {
namespace {

// Tables are given by their positions in the list.
using TableSet = std::set<std::size_t>;

std::optional<std::size_t> tableOfColumn(std::span<const std::string> tables, std::string_view column) {
  const std::string_view name = lastNamePart(column);
  if (name.size() == column.size()) return std::nullopt;

  const std::string_view qualifier = column.substr(0, column.size() - name.size() - 1);
  const auto found = std::ranges::find_if(tables, [&](const std::string& table) {
    return mbcs::compareNoCase(table, qualifier) == 0 || mbcs::compareNoCase(lastNamePart(table), qualifier) == 0;
  });
  return found == tables.end() ? std::nullopt : std::optional(std::size_t(found - tables.begin()));
}

// Whether one of the condition's tokens is the table's name, with or without quotes, and a point follows.
bool namesTable(std::string_view condition, std::string_view table) {
  const std::string name = unquote(lastNamePart(table));
  const std::vector<std::string_view> tokens = tokensOf(condition);
  for (std::size_t i = 0; i + 1 < tokens.size(); i++) {
    if (tokens[i + 1] == "." && mbcs::compareNoCase(unquote(tokens[i]), name) == 0) return true;
  }
  return false;
}

std::string conjunction(std::span<const std::string> conditions) {
  std::string text;
  for (const std::string& condition : conditions) text += (text.empty() ? "" : " and ") + condition;
  return text;
}

// Returns the optional tables, each after those that its joins preserve.
std::optional<std::vector<std::size_t>> inJoinOrder(std::map<std::size_t, TableSet> preservedTablesOf) {
  std::vector<std::size_t> order;
  while (!preservedTablesOf.empty()) {
    const auto isWaiting = [&](std::size_t table) { return preservedTablesOf.contains(table); };
    const auto next =
        std::ranges::find_if(preservedTablesOf, [&](const auto& entry) { return std::ranges::none_of(entry.second, isWaiting); });
    if (next == preservedTablesOf.end()) return std::nullopt;

    order.push_back(next->first);
    preservedTablesOf.erase(next);
  }
  return order;
}

}  // namespace

std::optional<std::string> fromClauseWithJoins(std::span<const std::string> tables, std::span<const OuterJoin> joins,
                                               std::vector<std::string> conditions) {
  std::map<std::size_t, TableSet> preservedTablesOf;
  for (const OuterJoin& join : joins) {
    const auto preserved = tableOfColumn(tables, join.preservedColumn);
    const auto optional = tableOfColumn(tables, join.optionalColumn);
    if (!preserved || !optional) return std::nullopt;

    preservedTablesOf[*optional].insert(*preserved);
    conditions.push_back(join.condition);
  }
  const auto order = inJoinOrder(preservedTablesOf);
  if (!order) return std::nullopt;

  // Each condition belongs to the last join whose optional table it names.
  std::string joinClauses;
  for (auto table = order->rbegin(); table != order->rend(); ++table) {
    const auto ofJoin =
        std::ranges::stable_partition(conditions, [&](const std::string& text) { return !namesTable(text, tables[*table]); });
    joinClauses.insert(0, " LEFT OUTER JOIN " + tables[*table] + " ON " + conjunction(ofJoin));
    conditions.erase(ofJoin.begin(), ofJoin.end());
  }

  // After a comma, a join could not refer to the tables before it.
  std::string from;
  for (std::size_t table = 0; table < tables.size(); table++) {
    if (!preservedTablesOf.contains(table)) from += (from.empty() ? " FROM " : " CROSS JOIN ") + tables[table];
  }
  return from + joinClauses + (conditions.empty() ? "" : " WHERE " + conjunction(conditions));
}

std::vector<std::string> splitAtAnd(const std::string& condition) {
  if (condition.empty()) return {};
  if (findKeyword(condition, "or") != mbcs::npos) return {"(" + condition + ")"};

  constexpr std::size_t andLength = 3;
  std::vector<std::string> parts;
  std::size_t begin = 0;
  std::size_t searchFrom = 0;
  for (std::size_t found = findKeyword(condition, "and"); found != mbcs::npos; found = findKeyword(condition, "and", searchFrom)) {
    // The first AND after BETWEEN separates its two limits.
    const std::size_t between = findKeyword(condition, "between", searchFrom);
    searchFrom = found + andLength;
    if (between < found) continue;

    parts.push_back(condition.substr(begin, found - begin));
    begin = searchFrom;
  }
  parts.push_back(condition.substr(begin));
  for (std::string& part : parts) {
    part.erase(0, part.find_first_not_of(' '));
    part.erase(part.find_last_not_of(' ') + 1);
  }
  return parts;
}

}  // namespace vm
