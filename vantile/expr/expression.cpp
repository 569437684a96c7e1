#include "vantile/expr/expression.h"

#include "vantile/expr/operation.h"

namespace vn {

bool Parameter::fits(const Expression* argument, const Expression* before) const {
  if (!argument || (!node.empty() && argument->operation->name != node)) return false;
  return types ? types & bitOf(argument->type()) : argument->type() == before->type();
}

bool hasAggregate(const Expression& expression) {
  return expression.aggregate ||
         std::any_of(expression.parts.begin(), expression.parts.end(), [](const ExpressionPtr& part) { return hasAggregate(*part); });
}

}  // namespace vn
