#pragma once
// Whether a person works in the Vantile, its edit windows included

#include "platform/draw/dc.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

bool hasFocus(const VnInstance& vantile);
void paintFocusRect(VnInstance& vantile, Dc& dc);  // a frame around what the keys act on
void invalidateFocusRect(VnInstance& vantile);
Param onSetFocus(VnInstance& vantile, Param other, Param);
Param onKillFocus(VnInstance& vantile, Param other, Param);

}  // namespace vn
