#pragma once
// The last pass of the compiler, for everything that can be done only after all statements have been parsed.

#include "vantile/expr/attributepool.h"
#include "vantile/record/instance.h"

namespace vn {

// Numbers the groups, turns computed table columns into computed fields, compiles the expressions collected in `attributes`, parses the
// sort orders and adds the default formats. It never fails: an expression that does not compile evaluates to a default.
void finishDefinition(VnInstance& vantile, AttributePool& attributes);

}  // namespace vn
