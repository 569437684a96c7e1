#pragma once

#include "vantile/expr/attributepool.h"
#include "vantile/record/instance.h"

namespace vn {

void finishDefinition(VnInstance& vantile, AttributePool& values);  // what can only be done when every statement has been read; never fails

}  // namespace vn
