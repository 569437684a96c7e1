#include "platform/sqlserver/translation/scope.h"

#include <algorithm>
#include <optional>
#include <span>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

// `tables` are some or all of the tables of `scope`.
std::optional<ResolvedColumn> findColumnIn(const Scope& scope, std::span<const ScopeTable> tables, const Expression& reference) {
  std::optional<ResolvedColumn> found;
  for (const ScopeTable& candidate : tables) {
    const bool wantsIdentity = reference.kind == Expression::Kind::identityColumn;
    const TableColumn* column = wantsIdentity ? candidate.table->identityColumn() : candidate.table->findColumn(reference.text);
    if (!column) continue;
    if (found) throw ServerError(ErrorCode::ambiguousColumnName, {reference.text});
    found = {&scope, &candidate, column};
  }
  return found;
}

}  // namespace

const ScopeTable* Scope::findTable(const ObjectName& qualifier) const {
  for (const ScopeTable& candidate : tables) {
    const Table& table = *candidate.table;
    if (!qualifier.database.empty() && !sameDatabase(qualifier.database, table.database)) continue;
    if (!qualifier.owner.empty() && !sameName(qualifier.owner, table.owner)) continue;

    // With an owner in front, the table's own name works even if it has an alias.
    if (sameName(qualifier.name, candidate.name) || (!qualifier.owner.empty() && sameName(qualifier.name, table.name))) return &candidate;
  }
  return nullptr;
}

bool Scope::hasColumn(std::string_view columnName) const {
  const auto isInTable = [&](const ScopeTable& candidate) { return candidate.table->findColumn(columnName) != nullptr; };
  return std::ranges::any_of(tables, isInTable) || (outer && outer->hasColumn(columnName));
}

ResolvedColumn Scope::resolve(const Expression& reference) const {
  const bool isQualified = !reference.table.name.empty();
  for (const Scope* scope = this; scope; scope = scope->outer) {
    if (!isQualified) {
      if (const auto found = findColumnIn(*scope, scope->tables, reference)) return *found;
    } else if (const ScopeTable* table = scope->findTable(reference.table)) {
      if (const auto found = findColumnIn(*scope, {table, 1}, reference)) return *found;
      break;
    }
  }
  throw ServerError(ErrorCode::invalidColumnName, {isQualified ? reference.table.name + "." + reference.text : reference.text});
}

void GroupingCheck::recordUse(const ResolvedColumn& column) { uses_.push_back({column.scope, column.table, column.column}); }

void GroupingCheck::allowIfGroupKey(Mark since, const std::string& sql) {
  for (Use& use : std::span(uses_).subspan(since)) {
    if (use.scope->groupKeys.contains(sql)) use.isAllowed = true;
  }
}

void GroupingCheck::allowInAggregate(Mark since, const Scope& scope) {
  bool usesOwnColumn = false;
  for (Use& use : std::span(uses_).subspan(since)) {
    if (use.scope != &scope) continue;
    use.isAllowed = true;
    usesOwnColumn = true;
  }
  if (since < uses_.size() && !usesOwnColumn) throw notSupported("an aggregate of the columns of an outer query");
}

void GroupingCheck::requireGrouped(Mark since, const Scope& scope) const {
  for (const Use& use : std::span(uses_).subspan(since)) {
    if (use.scope == &scope && !use.isAllowed) throw ServerError(ErrorCode::columnNotGrouped, {use.column->name});
  }
}

std::set<std::size_t> GroupingCheck::tablesUsed(Mark since, const Scope& scope) const {
  std::set<std::size_t> indexes;
  for (const Use& use : std::span(uses_).subspan(since)) {
    if (use.scope == &scope) indexes.insert(use.table - scope.tables.data());
  }
  return indexes;
}

void GroupingCheck::forget(const Scope& scope) {
  std::erase_if(uses_, [&](const Use& use) { return use.scope == &scope; });
}

}  // namespace platform::sqlserver
