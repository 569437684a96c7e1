#include "platform/sqlserver/execution/statements/plan.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <string_view>
#include <variant>

#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {
namespace {

constexpr std::size_t planIndentation = 2;

// The words after which a step names the table that it reads.
constexpr std::string_view tableStepPrefixes[] = {"SCAN ", "SEARCH ", "MATERIALIZE ", "CO-ROUTINE ", "BLOOM FILTER ON ", "RIGHT-JOIN "};

// Turns "SEARCH t1 USING INDEX 7.part_pk (id=?)" into "SEARCH part USING INDEX part_pk (id=?)".
std::string withUserNames(std::string step, const TableAliases& aliases) {
  for (const std::string_view prefix : tableStepPrefixes) {
    if (!step.starts_with(prefix)) continue;
    const std::string alias = step.substr(prefix.size(), step.find(' ', prefix.size()) - prefix.size());
    const auto entry = aliases.find(alias);
    if (entry == aliases.end()) continue;

    const Table& table = *entry->second;
    const std::string indexPrefix = table.storedIndexName({});
    const std::size_t index = step.find("INDEX " + indexPrefix);
    if (index != std::string::npos) step.erase(step.find(indexPrefix, index), indexPrefix.size());
    return step.replace(prefix.size(), alias.size(), table.name);
  }
  return step;
}

// `Translation` is a QueryTranslation or a ChangeTranslation.
template <typename Translation>
std::vector<std::string> explain(Sqlite& sqlite, const Translation& translation) {
  enum Field { id, parent, unused, detail };

  // SQLite does not prepare an EXPLAIN again when the indexes have changed.
  sqlite.clearStatementCache();
  PreparedStatement step = sqlite.queryBorrowing("EXPLAIN QUERY PLAN " + translation.sql, translation.parameters);

  std::vector<std::string> lines;
  std::map<std::int64_t, std::size_t> childIndentation;
  while (step.step()) {
    const std::size_t indentation = childIndentation[step.integer(parent)];
    childIndentation[step.integer(id)] = indentation + planIndentation;
    lines.push_back(std::string(indentation, ' ') + withUserNames(step.text(detail), translation.tableAliases));
  }
  return lines;
}

}  // namespace

std::vector<std::string> planOf(Connection& connection, const Statement& statement) {
  Session& session = *connection.session;
  session.prepareToRead();
  const auto plan = [&](const auto& rowStatement) {
    return explain(session.sqlite(), translate(connection.statementContext(), rowStatement));
  };

  if (const auto* query = std::get_if<Query>(&statement)) return plan(*query);
  if (const auto* assignment = std::get_if<AssignVariables>(&statement)) return plan(assignment->values);
  if (const auto* insert = std::get_if<Insert>(&statement)) return plan(*insert);
  if (const auto* update = std::get_if<Update>(&statement)) return plan(*update);
  if (const auto* deletion = std::get_if<Delete>(&statement)) return plan(*deletion);
  return {};
}

}  // namespace platform::sqlserver
