#pragma once
// Whether a person works in the Vantile, its edit windows included

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

bool hasFocus(const VnInstance& vantile);
Param onSetFocus(VnInstance& vantile, Param other, Param);
Param onKillFocus(VnInstance& vantile, Param other, Param);

}  // namespace vn
