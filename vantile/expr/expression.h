#pragma once
// Compiled expressions. An expression is an immutable tree of nodes that the parser (parser.h) builds and that any number of attributes may
// share. Each node points to the Operation that evaluates it. Call number(), boolean(), dateTime() or text() with an Evaluation
// (evaluation.h) to get the value of an expression for a row.

#include <climits>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqvm80.h"
#include "vantile/expr/opcode.h"
#include "vantile/record/messages.h"
#include "vantile/record/value.h"

namespace vn {

class Evaluation;
struct Expression;
struct VnInstance;
using ExpressionPtr = std::shared_ptr<const Expression>;

// The type of an expression. `date` covers dates with and without a time of day. The values are stored in compiled definitions.
enum class ResultType { text = 0, number = 1, boolean = 3, time = 5, date = 6, bitmap = 7, unknown = 8 };

// A set of result types, with one bit for each.
using TypeSet = unsigned;
constexpr TypeSet typeBit(ResultType type) { return 1u << unsigned(type); }
constexpr bool isInSet(ResultType type, TypeSet types) { return (typeBit(type) & types) != 0; }
constexpr TypeSet allTypes = ~0u;
constexpr TypeSet comparableTypes =
    typeBit(ResultType::text) | typeBit(ResultType::number) | typeBit(ResultType::time) | typeBit(ResultType::date);

// The greatest number of levels that an expression tree may have. Walks over expressions are recursive, so a walk that goes on into other
// expressions (computed fields, DESCRIBE) must stop at this depth too. The limit leaves enough stack in builds with sanitizers.
constexpr int maxExpressionDepth = 1000;

// What an operation accepts as one of its arguments.
struct Parameter {
  // As the value of `acceptedTypes`, this demands the type of the preceding argument.
  static constexpr TypeSet typeOfPrevious = 0;

  TypeSet acceptedTypes;
  Message mismatchError;

  // If this is set, the argument must be a node of this kind, not an expression that merely has the right type.
  std::optional<NodeKind> requiredKind{};

  // A null `argument` is never accepted. `previous` is null for the first argument.
  bool accepts(const Expression* argument, const Expression* previous) const;
};

// What the value of a function depends on besides its arguments. Layouts, groups and windows know from it when they must evaluate an
// expression again, and web pages whether a visitor may call the function.
enum class Reads {
  none,
  clock,
  currentRow,
  selection,

  // Whether rows have been modified.
  rowStatus,

  // Any property or item, as DESCRIBE does.
  anyProperty,

  // The files of the application. Visitors of a web page may not read them.
  files,

  // Anything else, such as the number of the row or page, or chance.
  other
};

// What a node does: an operator, a function, or a piece of syntax such as a literal. The operations are listed in operations/.
struct Operation {
  // The operator or function as it is written, in lower case.
  std::string_view name;
  OpCode code;
  NodeKind kind = NodeKind::other;
  Reads reads = Reads::none;
  ResultType resultType = ResultType::unknown;

  // An array of `maxArguments` elements.
  const Parameter* parameters = nullptr;
  int minArguments = 0;
  int maxArguments = 0;

  // An operation replaces the evaluator for its result type. The other three return the null value of their type.
  double (*evaluateNumber)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> double { return nullNumber; };
  bool (*evaluateBoolean)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> bool { return false; };
  VnDateTime (*evaluateDateTime)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> VnDateTime {
    return nullDateTime;
  };
  std::string_view (*evaluateText)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> std::string_view { return {}; };
};

// A call of an aggregate function, such as sum(qty for group 1). The rows module computes its values; an expression only reads them.
struct Aggregate {
  // The ranges that are not groups. `objectRows` are the rows of the graph or crosstab that the expression belongs to.
  enum Range { allRows = -1, pageRows = -2, objectRows = -3 };

  OpCode code{};

  // A Range, or the index of a group, where 0 is the outermost.
  int range = allRows;
  ExpressionPtr argument{};

  // LARGE and SMALL return `argument` from the row that comes at position `rank` when the rows are ordered by `rankedBy`.
  ExpressionPtr rankedBy{};
  ExpressionPtr rank{};

  // With DISTINCT, rows count once for each combination of `distinctKeys`, or of `argument` if there are no keys.
  bool isDistinct{};
  std::vector<ExpressionPtr> distinctKeys{};

  // The index under which the values are cached, set by assignAggregateSlots(). This is the only mutable part of an expression.
  int slot = -1;
};

struct Expression {
  const Operation* operation;
  std::vector<ExpressionPtr> operands{};

  // The value of a number literal, and that of a date or time literal.
  double numberValue{};
  VnDateTime dateTimeValue{};

  // The exact value of a number literal, which may have more digits than a double holds.
  std::optional<Decimal> exactValue{};

  // The value of a text literal, the name of a computed field or host function, or the source text of a list or list item.
  std::string name{};

  // The number of a column (from 1) or the index of a retrieval argument (from 0).
  int index{};

  // A column reference such as qty[-1] adds this to the row being evaluated. So does GETROW.
  int rowOffset{};

  // The column reference reads the value as it was retrieved: qty.original.
  bool readsOriginal{};

  // Set in the nodes of aggregate functions, which have no operands.
  std::shared_ptr<Aggregate> aggregate{};

  // The number of levels of the tree that starts here.
  int height = 1;

  OpCode code() const { return operation->code; }
  NodeKind kind() const { return operation->kind; }
  ResultType type() const { return operation->resultType; }

  // These evaluate the expression. If it has another type they return null (boolean() returns false).
  double number(Evaluation& evaluation) const { return operation->evaluateNumber(*this, evaluation); }
  bool boolean(Evaluation& evaluation) const { return operation->evaluateBoolean(*this, evaluation); }
  VnDateTime dateTime(Evaluation& evaluation) const { return operation->evaluateDateTime(*this, evaluation); }

  // The text is valid until the evaluation is moved or destroyed, or the rows change.
  std::string_view text(Evaluation& evaluation) const { return operation->evaluateText(*this, evaluation); }
};

template <class Visitor>
void forEachChild(const Aggregate& aggregate, Visitor visit) {
  for (const ExpressionPtr* child : {&aggregate.argument, &aggregate.rankedBy, &aggregate.rank}) {
    if (*child) visit(**child);
  }
  for (const ExpressionPtr& key : aggregate.distinctKeys) visit(*key);
}

// Calls `visit` with each direct child of the node: its operands, or the expressions inside its aggregate.
template <class Visitor>
void forEachChild(const Expression& expression, Visitor visit) {
  for (const ExpressionPtr& operand : expression.operands) visit(*operand);
  if (expression.aggregate) forEachChild(*expression.aggregate, visit);
}

// Returns the expression of the computed field with this name, or null if there is no such field or its expression has not compiled.
ExpressionPtr computedFieldExpression(const VnInstance& vantile, std::string_view name);

// Returns whether the tree calls an aggregate function. The computed fields that it names are not searched.
bool hasAggregate(const Expression& expression);

// Truncates towards zero and clamps to the range of int. Not-a-number gives 0.
constexpr int toInt(double number) {
  if (number >= INT_MAX) return INT_MAX;
  if (number <= INT_MIN) return INT_MIN;
  const bool isNan = number != number;
  return isNan ? 0 : int(number);
}

}  // namespace vn
