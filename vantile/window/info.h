#pragma once

#include "vantile/record/instance.h"

namespace vn {

void informExpressions(VnInstance& vantile);  // of what only a window knows

}  // namespace vn
