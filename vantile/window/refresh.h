#pragma once

#include "vantile/record/instance.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

void refresh(VnInstance& vantile, const Options& touched);  // the one place that brings a window in step

}  // namespace vn
