#include "vantile/expr/expression.h"

#include "vantile/expr/operations/table.h"
#include "vantile/record/instance.h"

namespace vn {

bool Parameter::accepts(const Expression* argument, const Expression* before) const {
  if (!argument || (requiredKind && argument->kind() != *requiredKind)) return false;
  return acceptedTypes ? acceptedTypes & typeBit(argument->type()) : argument->type() == before->type();
}

ExpressionPtr computedFieldExpression(const VnInstance& vantile, std::string_view name) {
  const auto* field = cast<VnCompute>(vantile.findObject(name));
  return field && field->expression ? field->expression->expression : nullptr;
}

bool hasAggregate(const Expression& expression) {
  return expression.aggregate ||
         std::any_of(expression.operands.begin(), expression.operands.end(), [](const ExpressionPtr& part) { return hasAggregate(*part); });
}

}  // namespace vn
