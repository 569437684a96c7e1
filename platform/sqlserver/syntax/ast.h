#pragma once
// A batch of T-SQL as statements. What is accepted here can be carried out; all else is refused by name.

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

struct ObjectName {
  std::string database{}, owner{}, name{};  // empty: the current one
};

struct Query;
struct Expression {
  enum Kind {
    constant,
    column,
    identityColumn,
    allColumns,
    variable,
    defaultValue,
    negative,
    complement,
    calculation,
    choice,
    call,
    conversion,
    subquery,
    comparison,
    both,
    either,
    opposite,
    between,
    listed,
    like,
    isNull,
    exists,
    sameTimestamp  // these are conditions
  };
  Kind kind = constant;
  std::string text{};               // sign or name
  ObjectName table{};               // of a column, as far as it is written
  Datum value{};                    // of a constant
  Type type{};                      // of a constant; what a conversion is to give
  bool negated = false;             // NOT BETWEEN, NOT IN, NOT LIKE, IS NOT NULL
  bool distinct = false;            // count(distinct x)
  std::vector<Expression> parts{};  // of a choice: conditions and values in turn, then what else
  std::shared_ptr<const Query> query{};
  bool isCondition() const { return kind >= comparison; }
};
struct TableSource {  // a table, or two sources joined
  enum Join { none, inner, left, right, full, cross };
  ObjectName table{};
  std::string alias{};
  bool locks = false;  // the rows read stay as they are until the transaction ends
  Join join = none;
  std::vector<TableSource> sides{};
  std::optional<Expression> on{};
};

struct SelectItem {
  Expression value;
  std::string name{};
};
struct Select {
  bool distinct = false, unionAll = false;  // unionAll: how it joins the one before
  std::vector<SelectItem> items{};
  std::vector<TableSource> from{};
  std::optional<Expression> where{}, having{};
  std::vector<Expression> groups{};
};
struct SortKey {
  Expression value;
  bool descending = false;
};
struct Query {
  std::vector<Select> selects{};
  std::vector<SortKey> order{};
};

struct Insert {
  ObjectName table{};
  std::vector<std::string> columns{};
  std::vector<Expression> values{};  // neither values nor query: defaults only
  std::optional<Query> query{};
};
struct Update {
  ObjectName table{};
  std::vector<std::pair<std::string, Expression>> changes{};
  std::optional<Expression> where{};
};
struct Delete {
  ObjectName table{};
  std::optional<Expression> where{};
};

struct ColumnDefinition {
  std::string name{};
  Type type{};
  bool identity = false;
  std::int64_t seed = 1, step = 1;
  std::string defaultText{}, defaultName{};  // the text as written, in parentheses
};
struct ConstraintDefinition {
  enum Kind { primaryKey = 1, unique, foreignKey, check };  // as in sysconstraints
  Kind kind = check;
  std::string name{};
  bool clustered = false;
  std::vector<std::string> columns{};
  ObjectName referenced{};
  std::vector<std::string> referencedColumns{};  // empty: the primary key
  Expression condition{};
  std::string text{};
};
struct CreateTable {
  ObjectName table{};
  bool exists = false;  // ALTER TABLE … ADD
  std::vector<ColumnDefinition> columns{};
  std::vector<ConstraintDefinition> constraints{};
};
struct CreateIndex {
  std::string name{};
  ObjectName table{};
  bool unique = false, clustered = false;
  std::vector<std::string> columns{};
};
struct DropTables {
  std::vector<ObjectName> tables{};
};
struct DropIndexes {
  std::vector<ObjectName> indexes{};  // owner: the table
};
struct CreateDatabase {
  std::string name{};
};
struct DropDatabases {
  std::vector<std::string> names{};
};
struct UseDatabase {
  std::string name{};
};
struct TransactionControl {
  enum Kind { begin, commit, rollback, save };
  Kind kind = begin;
  std::string name{};
};
struct SetOption {
  std::string option{}, value{};  // in lower case
  ObjectName table{};
};

using Statement = std::variant<Query, Insert, Update, Delete, CreateTable, CreateIndex, DropTables, DropIndexes, CreateDatabase,
                               DropDatabases, UseDatabase, TransactionControl, SetOption>;

std::vector<Statement> parseBatch(std::string_view text);  // UTF-8; throws 105, 170 and 40000
Expression parseExpression(std::string_view text);         // a value or a condition

}  // namespace platform::sqlserver
