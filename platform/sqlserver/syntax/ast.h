#pragma once
// The syntax trees of T-SQL statements, as parse.h produces them. Names are not yet looked up, and only literals have a type.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

// The name database.owner.name. A part that was not written is empty.
struct ObjectName {
  std::string database{};
  std::string owner{};
  std::string name{};
};

// Expressions and queries

struct Query;

// A value or a condition. The comment on each kind says which members it uses.
struct Expression {
  enum class Kind {
    literal,         // `value` and `type`, and `text` if it stands in double quotes, which newer servers have around names
    nullKeyword,     // the word NULL
    defaultKeyword,  // the word DEFAULT, in VALUES and SET
    column,          // `text` is the name, and `table` the qualifier
    identityColumn,  // IDENTITYCOL, with `table`
    rowId,           // the id of the row of the only table; no text parses to this
    allColumns,      // the asterisk, with `table`
    variable,        // `text` is the name with its @, in lower case
    unaryMinus,      // one operand
    bitwiseNot,      // one operand
    arithmetic,      // operands that are combined from left to right; `text` holds the operators between them, one character each
    searchedCase,    // pairs of condition and result, then the ELSE value if there is one
    simpleCase,      // the tested value, pairs of value and result, then the ELSE value if there is one
    call,            // `text` is the function's name in lower case; the operands are its arguments; `distinct`
    conversion,      // the value and an optional style; `type` is the target
    subquery,        // `query`

    // All kinds from here on are conditions.
    comparison,      // two operands; `text` is one of = <> < <= > >=
    outerJoin,       // the two sides of *= or =*; the side whose rows are all kept comes first
    logicalAnd,      // two or more operands
    logicalOr,       // two or more operands
    logicalNot,      // one operand
    between,         // the tested value and both bounds; `negated`
    inList,          // the tested value and the list; `negated`
    inSubquery,      // the tested value; `query` and `negated`
    like,            // the tested value, the pattern and an optional escape character; `negated`
    isNull,          // one operand; `negated`
    exists,          // `query`
    timestampEqual,  // the arguments of tsequal
  };

  Kind kind = Kind::nullKeyword;
  std::string text{};
  ObjectName table{};
  Datum value{};
  Type type{};
  bool negated = false;
  bool distinct = false;
  std::vector<Expression> operands{};
  std::shared_ptr<const Query> query{};

  bool isCondition() const { return kind >= Kind::comparison; }
};

// An element of a FROM clause: a table, or a join of two sources.
struct TableSource {
  enum class Join { none, inner, left, right, full, cross };

  ObjectName table{};
  std::string alias{};

  // True if a hint asks that the rows stay unchanged until the transaction ends.
  bool holdsLock = false;

  Join join = Join::none;
  std::vector<TableSource> sides{};
  std::optional<Expression> joinCondition{};
};

struct SelectItem {
  Expression value;
  std::string alias{};
};

struct Select {
  // True if UNION ALL rather than UNION connects this SELECT to the previous one.
  bool isUnionAll = false;

  bool distinct = false;
  std::vector<SelectItem> items{};
  std::vector<TableSource> from{};
  std::optional<Expression> where{};
  std::vector<Expression> groupBy{};
  std::optional<Expression> having{};
};

struct SortKey {
  Expression value;
  bool descending = false;
};

// One SELECT, or the union of several.
struct Query {
  std::vector<Select> selects{};
  std::vector<SortKey> orderBy{};
};

// Statements that change rows

// INSERT ... DEFAULT VALUES has neither values nor a query.
struct Insert {
  ObjectName table{};
  std::vector<std::string> columns{};
  std::vector<Expression> values{};
  std::optional<Query> query{};
};

struct Assignment {
  std::string column;
  Expression value;
};

struct Update {
  ObjectName table{};
  std::vector<Assignment> assignments{};
  std::optional<Expression> where{};
};

struct Delete {
  ObjectName table{};
  std::optional<Expression> where{};
};

// Statements that define tables and databases

struct ColumnDefinition {
  std::string name{};
  Type type{};

  bool identity = false;
  std::int64_t identitySeed = 1;
  std::int64_t identityStep = 1;

  // The source text of the default in parentheses, and the name of its constraint. Each may be empty.
  std::string defaultText{};
  std::string defaultName{};
};

// The values are those of sysconstraints.status.
enum class ConstraintKind { primaryKey = 1, unique, foreignKey, check, columnDefault };

// A key, a check, or a default that is added to an existing column. The default of a new column is part of its ColumnDefinition.
struct ConstraintDefinition {
  ConstraintKind kind = ConstraintKind::check;
  std::string name{};
  std::vector<std::string> columns{};

  // This is nullopt if the statement says neither CLUSTERED nor NONCLUSTERED.
  std::optional<bool> clustered{};

  // The target of a foreign key. Without columns it is the table's primary key.
  ObjectName referencedTable{};
  std::vector<std::string> referencedColumns{};

  // The condition of a check constraint and its source text.
  Expression condition{};
  std::string conditionText{};

  // The text of a default, as in ColumnDefinition.
  std::string defaultText{};
};

struct CreateTable {
  ObjectName table{};
  std::vector<ColumnDefinition> columns{};
  std::vector<ConstraintDefinition> constraints{};
};

// ALTER TABLE ... ADD
struct AddToTable {
  ObjectName table{};
  std::vector<ColumnDefinition> columns{};
  std::vector<ConstraintDefinition> constraints{};
};

// ALTER TABLE ... DROP CONSTRAINT
struct DropConstraints {
  ObjectName table{};
  std::vector<std::string> names{};
};

struct CreateIndex {
  std::string name{};
  ObjectName table{};
  bool unique = false;
  bool clustered = false;
  std::vector<std::string> columns{};
};

struct DropTables {
  std::vector<ObjectName> tables{};
};

struct IndexName {
  ObjectName table;
  std::string name;
};

struct DropIndexes {
  std::vector<IndexName> indexes{};
};

struct CreateDatabase {
  std::string name{};
};

struct DropDatabases {
  std::vector<std::string> names{};
};

// Statements about privileges

// What a privilege allows. The values are those of sysprotects.action.
enum class Action {
  select = 193,
  insert = 195,
  deleteRows = 196,
  update = 197,
  createTable = 198,
  createView = 207,
  createProcedure = 222,
  execute = 224,
  createRule = 236,
};

struct ActionName {
  Action action;
  std::string_view name;
};

inline constexpr ActionName actionNames[] = {
    {Action::select, "Select"},          {Action::insert, "Insert"},
    {Action::deleteRows, "Delete"},      {Action::update, "Update"},
    {Action::execute, "Execute"},        {Action::createTable, "Create Table"},
    {Action::createView, "Create View"}, {Action::createProcedure, "Create Procedure"},
    {Action::createRule, "Create Rule"},
};

inline std::string_view actionName(Action action) { return std::ranges::find(actionNames, action, &ActionName::action)->name; }

// GRANT or REVOKE. Without actions it is about ALL of them, and without an object about statements like CREATE TABLE.
struct ChangePrivileges {
  enum class Kind { grant, revoke };

  Kind kind = Kind::grant;
  std::vector<Action> actions{};
  std::optional<ObjectName> object{};
  std::vector<std::string> columns{};
  std::vector<std::string> grantees{};
};

// Without a user, SETUSER returns to the connection's own identity.
struct SetUser {
  std::optional<std::string> user{};
};

// Procedures and views

struct Program;

struct ProcedureParameter {
  std::string name{};  // with its @
  Type type{};
  std::optional<Expression> defaultValue{};
  bool isOutput = false;
};

// This statement and CREATE VIEW are always a whole batch, and `text` is that batch.
struct CreateProcedure {
  ObjectName name{};
  std::string text{};
  std::vector<ProcedureParameter> parameters{};

  // The parameters are among the variables of the body.
  std::shared_ptr<const Program> body{};
};

struct CreateView {
  ObjectName name{};
  std::string text{};

  // This is empty if the columns take their names from the query.
  std::vector<std::string> columns{};

  Query query{};
};

struct DropProcedures {
  std::vector<ObjectName> procedures{};
};

struct DropViews {
  std::vector<ObjectName> views{};
};

// Statements that control the program. They name variables in lower case and with their @.

// IF and WHILE are turned into jumps. The targets are indexes of statements in the program.
struct Jump {
  // The jump is not taken if this condition is true. Without a condition it is always taken.
  std::optional<Expression> unless{};

  std::size_t target = 0;

  // The end of the whole IF or WHILE, where the program goes on if the condition fails with an error.
  std::size_t targetAfterError = 0;
};

// SET @x = and SELECT @x =. The last row of the query sets the variables; without a row they stay as they are.
struct AssignVariables {
  std::vector<std::string> variables{};
  Query values{};
};

struct Argument {
  // This is empty for an argument that is given by position.
  std::string parameter{};

  // This is nullopt for the word DEFAULT.
  std::optional<Expression> value{};

  // The variable that receives the parameter's last value, or empty.
  std::string outputVariable{};
};

struct Exec {
  ObjectName procedure{};
  std::vector<Argument> arguments{};

  // The variable that receives the return status, or empty.
  std::string statusVariable{};
};

struct Return {
  std::optional<Expression> status{};
};

struct Print {
  Expression text{};
};

struct RaiseError {
  Expression text{};
  Expression severity{};
  Expression state{};
};

// Statements that control the connection

struct UseDatabase {
  std::string name{};
};

struct TransactionControl {
  enum class Action { begin, commit, rollback, save };

  Action action = Action::begin;

  // The name of the transaction or savepoint, if one is given.
  std::string name{};
};

// A SET statement. The comment on each option says which members hold its value.
struct SetOption {
  enum class Option {
    textSize,        // `number`
    formatOnly,      // `on`
    noExecute,       // `on`
    showPlan,        // `on`
    showPlanText,    // `on`
    dateFormat,      // `text`
    repeatableRead,  // `on`, which is true for the isolation levels REPEATABLE READ and SERIALIZABLE
    identityInsert,  // `table` and `on`
    abortAtFailure,  // `on`
    noCount,         // `on`
    withoutEffect,   // a setting that describes what the server does anyway
  };

  Option option = Option::withoutEffect;
  bool on = false;
  std::int64_t number = 0;
  std::string text{};
  ObjectName table{};
};

using Statement =
    std::variant<Query, Insert, Update, Delete, CreateTable, AddToTable, DropConstraints, CreateIndex, DropTables, DropIndexes,
                 CreateDatabase, DropDatabases, UseDatabase, TransactionControl, SetOption, ChangePrivileges, SetUser, CreateProcedure,
                 CreateView, DropProcedures, DropViews, Jump, AssignVariables, Exec, Return, Print, RaiseError>;

struct Variable {
  Type type{};
  Datum value{};
};

// The keys are the names in lower case and with their @.
using Variables = std::map<std::string, Variable>;

// A batch or the body of a procedure, as a flat list of statements.
struct Program {
  std::vector<Statement> statements{};

  // All variables that the program declares. They exist from its start, and are null at first.
  Variables variables{};
};

}  // namespace platform::sqlserver
