#pragma once
// Writes a position or a size into the definition, as a grid does when it places its columns and a drag does when it ends.

#include "vantile/record/attr.h"

namespace vn {

// What becomes of the expression that follows the constant of an attribute.
enum class OldExpression { keep, drop };

// Gives the attribute a new constant, in the units of the definition. Other attributes that shared its value are not affected.
// The caller reports the change with markDefinitionChanged.
void setLength(VnAttr& attribute, int units, OldExpression expression);

}  // namespace vn
