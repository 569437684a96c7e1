#pragma once

#include "vantile/record/instance.h"

namespace vn {

int deleteRow(VnInstance& vantile, long row);  // from 1, 0: the current one. 1; -1: there is none

}  // namespace vn
