#include "vantile/record/lengths.h"

#include <memory>
#include <string>
#include <utility>

namespace vn {

void setLength(VnAttr& attribute, int units, OldExpression expression) {
  AttrValue value{.source = std::to_string(units)};
  value.constantSize = value.source.size();
  value.number = units;

  if (attribute && expression == OldExpression::keep) {
    value.source += attribute->source.substr(attribute->constantSize);
    value.expression = attribute->expression;
  }
  attribute = VnAttr(std::make_shared<const AttrValue>(std::move(value)));
}

}  // namespace vn
