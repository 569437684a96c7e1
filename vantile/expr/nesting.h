#pragma once
// Limits for evaluations that start inside other evaluations: computed fields that name each other, and DESCRIBE, which can evaluate any
// text. Without them a definition could overflow the stack or take exponential time. The limits hold for the whole thread, because a nested
// evaluation has an Evaluation of its own and may even belong to another Vantile.

#include <optional>
#include <string>
#include <string_view>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

// Takes levels from the thread's budget of maxExpressionDepth and returns them when it is destroyed. Reserve the height of an expression
// before evaluating it inside another one, and use null as its value if the reservation is not granted.
class DepthReservation {
 public:
  explicit DepthReservation(int levels);
  ~DepthReservation();
  DepthReservation(const DepthReservation&) = delete;
  DepthReservation& operator=(const DepthReservation&) = delete;

  bool isGranted() const { return isGranted_; }

 private:
  int levels_;
  bool isGranted_;
};

// A cut-off is a null that replaces a value because of these limits or because the value depends on itself. A result during whose
// evaluation the thread's count has changed depends on where the evaluation began, and must not be reused by other expressions.
void countCutOff();
long cutOffCount();

// Carries out the DESCRIBE function. While one request is being served, each different request inside it is served only once. Returns
// nullopt for a request that is met again inside itself, and for requests that are nested too deeply or are too many.
std::optional<std::string> describeFromExpression(const Evaluation& caller, std::string_view request);

// Returns whether the computed field is already being evaluated, for the row of `evaluation`, by a caller that waits for DESCRIBE to
// return.
bool isFieldAwaitingDescribe(const Expression& field, const Evaluation& evaluation);

}  // namespace vn
