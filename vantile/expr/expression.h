#pragma once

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

enum class ResultType { text = 0, number = 1, boolean = 3, time = 5, date = 6, bitmap = 7, unknown = 8 };
struct Expression;
struct VnInstance;
class Evaluation;
using ExpressionPtr = std::shared_ptr<const Expression>;

// The greatest number of levels that an expression tree may have. Every walk over expressions is recursive, so a walk that goes on into
// other expressions (computed fields, DESCRIBE) must stop at this depth too.
constexpr int maxExpressionDepth = 5000;

struct Parameter {         // what an operation takes as an argument
  unsigned acceptedTypes;  // a bit for each result type that fits; 0: that of the argument before it
  Message mismatchError;   // the message when it does not fit
  std::optional<NodeKind> requiredKind{};
  bool accepts(const Expression* argument, const Expression* before) const;
};
struct Operation {  // what a node does: a row of one of the tables behind operation.h
  std::string_view name;
  OpCode code;
  NodeKind kind = NodeKind::other;
  ResultType resultType = ResultType::unknown;
  const Parameter* parameters = nullptr;
  int minArguments = 0, maxArguments = 0;  // how many arguments
  double (*evaluateNumber)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> double { return nullNumber; };
  bool (*evaluateBoolean)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> bool { return false; };
  VnDateTime (*evaluateDateTime)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> VnDateTime {
    return nullDateTime;
  };
  std::string_view (*evaluateText)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> std::string_view { return {}; };
};
struct Aggregate {                                              // sum(qty for group 1)
  enum Range { allRows = -1, pageRows = -2, objectRows = -3 };  // 0 and up: a group, the outermost is 0
  OpCode code{};
  int range = allRows;
  ExpressionPtr argument{}, rankedBy{}, rank{};
  bool isDistinct{};
  std::vector<ExpressionPtr> distinctKeys{};
  int slot = -1;  // where `rows` keeps its values; the one thing in an expression that changes
};
struct Expression {
  const Operation* operation;
  std::vector<ExpressionPtr> operands{};
  double numberValue{};  // of a literal, as the next two
  VnDateTime dateTimeValue{};
  std::string name{};        // also of a computed field or an external function, and the source of an item of a list
  int index{}, rowOffset{};  // of a column, from 1, or of a retrieval argument, from 0
  bool readsOriginal{};      // the value as retrieved
  std::shared_ptr<Aggregate> aggregate{};
  int height = 1;  // levels of nodes; bounded, since every walk goes down by calls

  OpCode code() const { return operation->code; }
  NodeKind kind() const { return operation->kind; }
  ResultType type() const { return operation->resultType; }
  double number(Evaluation& at) const {
    return operation->evaluateNumber(*this, at);
  }  // each answers its null for an expression of another type
  bool boolean(Evaluation& at) const { return operation->evaluateBoolean(*this, at); }
  VnDateTime dateTime(Evaluation& at) const { return operation->evaluateDateTime(*this, at); }
  std::string_view text(Evaluation& at) const { return operation->evaluateText(*this, at); }  // valid until the evaluation moves on
};

template <class F>
void forEachChild(const Aggregate& aggregate, F f) {
  for (const ExpressionPtr* part : {&aggregate.argument, &aggregate.rankedBy, &aggregate.rank})
    if (*part) f(**part);
  for (const ExpressionPtr& part : aggregate.distinctKeys) f(*part);
}
template <class F>
void forEachChild(const Expression& expression, F f) {  // those inside an aggregate too
  for (const ExpressionPtr& part : expression.operands) f(*part);
  if (expression.aggregate) forEachChild(*expression.aggregate, f);
}

// Returns the expression of the computed field with this name, or null if there is no such field or its expression has not compiled.
ExpressionPtr computedFieldExpression(const VnInstance& vantile, std::string_view name);

bool hasAggregate(const Expression& expression);

constexpr int toInt(double number) {  // towards zero, inside the range; 0 for what is no number
  return number >= 2147483647.0 ? 2147483647 : number <= -2147483648.0 ? -2147483647 - 1 : number == number ? int(number) : 0;
}

}  // namespace vn
