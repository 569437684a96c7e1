#pragma once
// The tables of operations: every operator and function of the expression language is a row in one of the sources of this folder. A row
// gives a name, a code and a lambda without captures, from whose signature the types of the arguments and of the result are derived:
//
//     {"left", OpCode::left, [](Text text, double count) -> Text { ... }},
//
// signature.h lists the types that such a lambda may take and return. If several rows have the same name, the parser chooses the first that
// accepts the arguments. A function that reads more than its arguments says what:
//
//     {"today", OpCode::today, Reads::clock, [](Evaluation& eval) -> Date { ... }},
//
// ARCHITECTURE.md says how to add a function.

#include <span>
#include <string_view>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/expr/operations/signature.h"

namespace vn {

struct OperationRow : Operation {
  template <class Lambda>
  constexpr OperationRow(std::string_view rowName, OpCode rowCode, Lambda lambda)
      : OperationRow(rowName, rowCode, NodeKind::other, lambda) {
    static_assert(!LambdaInvoker<Lambda>::mayReadContext,
                  "Say what the function reads besides its arguments, as in {name, code, Reads::none, lambda}.");
  }

  template <class Lambda>
  constexpr OperationRow(std::string_view rowName, OpCode rowCode, Reads rowReads, Lambda lambda)
      : OperationRow(rowName, rowCode, NodeKind::other, lambda) {
    reads = rowReads;
  }

  template <class Lambda>
  constexpr OperationRow(std::string_view rowName, OpCode rowCode, NodeKind rowKind, Lambda) : Operation{rowName, rowCode, rowKind} {
    using Invoker = LambdaInvoker<Lambda>;
    resultType = Invoker::Result::type;
    setParameters<typename Invoker::Parameters>();
    setEvaluator<Invoker>();
  }

  template <class List>
  constexpr void setParameters() {
    parameters = List::parameters.data();
    minArguments = List::minArguments;
    maxArguments = List::maxArguments;
  }

 private:
  template <class Invoker>
  constexpr void setEvaluator() {
    constexpr ResultType type = Invoker::Result::type;
    if constexpr (type == ResultType::number) {
      evaluateNumber = [](const Expression& node, Evaluation& eval) -> double { return Invoker::invoke(node, eval); };
    } else if constexpr (type == ResultType::boolean) {
      evaluateBoolean = [](const Expression& node, Evaluation& eval) -> bool { return Invoker::invoke(node, eval); };
    } else if constexpr (type == ResultType::text || type == ResultType::bitmap) {
      evaluateText = [](const Expression& node, Evaluation& eval) -> Text { return Invoker::invoke(node, eval); };
    } else if constexpr (type == ResultType::date || type == ResultType::time) {
      evaluateDateTime = [](const Expression& node, Evaluation& eval) -> VnDateTime { return Invoker::invoke(node, eval); };
    }
  }
};

using OperationTable = std::span<const OperationRow>;
extern const OperationTable operatorOperations;
extern const OperationTable syntaxOperations;
extern const OperationTable numberFunctions;
extern const OperationTable textFunctions;
extern const OperationTable dateFunctions;
extern const OperationTable rowFunctions;
extern const OperationTable aggregateFunctions;
extern const OperationTable crosstabFunctions;

// These return the overloads of a function or operator in the order of their rows, or an empty span if the name is unknown.
std::span<const Operation* const> functionsNamed(std::string_view lowerName);
std::span<const Operation* const> operatorsNamed(std::string_view lowerName);

// Returns the first operation with this code.
const Operation& operationWithCode(OpCode code);

// Returns the syntax operation, such as a column reference or CASE, that has this kind and result type. It must exist.
const Operation& operationOfKind(NodeKind kind, ResultType type);

// Returns the type of the values that a test after WHEN compares with. The nodes for TO and IS have no type of their own.
ResultType testedType(const Expression& test);

}  // namespace vn
