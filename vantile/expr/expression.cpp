#include "vantile/expr/expression.h"

#include "vantile/expr/operations/table.h"

namespace vn {

bool Parameter::accepts(const Expression* argument, const Expression* before) const {
  if (!argument || (!node.empty() && argument->operation->name != node)) return false;
  return acceptedTypes ? acceptedTypes & typeBit(argument->type()) : argument->type() == before->type();
}

bool hasAggregate(const Expression& expression) {
  return expression.aggregate ||
         std::any_of(expression.operands.begin(), expression.operands.end(), [](const ExpressionPtr& part) { return hasAggregate(*part); });
}

}  // namespace vn
