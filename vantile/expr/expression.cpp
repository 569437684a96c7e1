#include "vantile/expr/expression.h"

#include <algorithm>

#include "vantile/record/instance.h"

namespace vn {

bool Parameter::accepts(const Expression* argument, const Expression* previous) const {
  if (!argument) return false;
  if (requiredKind && argument->kind() != *requiredKind) return false;
  return acceptedTypes == typeOfPrevious ? argument->type() == previous->type() : isInSet(argument->type(), acceptedTypes);
}

ExpressionPtr computedFieldExpression(const VnInstance& vantile, std::string_view name) {
  const auto* field = cast<VnCompute>(vantile.findObject(name));
  return field && field->expression ? field->expression->expression : nullptr;
}

bool hasAggregate(const Expression& expression) {
  return expression.aggregate ||
         std::ranges::any_of(expression.operands, [](const ExpressionPtr& operand) { return hasAggregate(*operand); });
}

}  // namespace vn
