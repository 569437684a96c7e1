#pragma once

#include "vantile/expr/values.h"
#include "vantile/record/instance.h"

namespace vn {

void finish(VnInstance& vantile, Values& values);  // what can only be done when every statement has been read; never fails

}  // namespace vn
