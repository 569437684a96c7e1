#pragma once
// Name resolution and the rule of GROUP BY. Every SELECT has a Scope with the tables of its FROM clause, which is linked to the scope of
// the enclosing query. GroupingCheck follows the uses of columns through all scopes of a statement.

#include <cstddef>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/storage/table.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

struct ScopeTable {
  const Table* table;

  // The alias in T-SQL, or else the table's name.
  std::string name;

  // The alias in the translated SQL.
  std::string sqlAlias;

  // True if an outer join fills in nulls where this table has no matching row.
  bool isOptional = false;
};

struct Scope;

struct ResolvedColumn {
  const Scope* scope;
  const ScopeTable* table;
  const TableColumn* column;
};

struct Scope {
  const Scope* outer = nullptr;
  std::vector<ScopeTable> tables{};

  // The translated SQL of the GROUP BY expressions.
  std::set<std::string> groupKeys{};

  // True once an aggregate over the rows of this scope has been translated.
  bool hasAggregate = false;

  // Returns the table of this scope that `qualifier` names, or null.
  const ScopeTable* findTable(const ObjectName& qualifier) const;

  // Returns whether a table of this scope or an outer one has a column with this name.
  bool hasColumn(std::string_view columnName) const;

  // Looks for a column or IDENTITYCOL here and then in the outer scopes. Throws a ServerError if it is unknown or ambiguous.
  ResolvedColumn resolve(const Expression& reference) const;
};

// In a grouped query, the select list, HAVING and ORDER BY may use a column only inside an aggregate or inside an expression that is a
// group key. That includes uses in their subqueries. This class logs every use; the translator takes a mark before a part of the
// statement, and afterwards says what holds for the uses since that mark.
class GroupingCheck {
 public:
  using Mark = std::size_t;

  Mark mark() const { return uses_.size(); }
  void recordUse(const ResolvedColumn& column);

  // The uses make up the expression `sql`. They are allowed if that is a group key of their scope.
  void allowIfGroupKey(Mark since, const std::string& sql);

  // The uses are in an aggregate of `scope`. Throws a ServerError if all belong to outer scopes, because SQLite would then aggregate
  // over the outer query.
  void allowInAggregate(Mark since, const Scope& scope);

  // Throws a ServerError if a use of a column of `scope` has not been allowed.
  void requireGrouped(Mark since, const Scope& scope) const;

  // The indexes in `scope.tables` of the tables whose columns were used.
  std::set<std::size_t> tablesUsed(Mark since, const Scope& scope) const;

  // Call this when `scope` ends.
  void forget(const Scope& scope);

 private:
  struct Use {
    const Scope* scope;
    const ScopeTable* table;
    const TableColumn* column;
    bool isAllowed = false;
  };

  std::vector<Use> uses_;
};

}  // namespace platform::sqlserver
