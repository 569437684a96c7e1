#pragma once
// Connects the definition and the expressions of a rich text Vantile to the control that displays it.

#include "include/kqrtc80.h"
#include "vantile/record/instance.h"

namespace vn {

// Returns the settings with which the control starts. The texts point into the definition. `style` is a VnWindowStyle.
RtcCreateParams controlParamsOf(const VnInstance& vantile, unsigned style);

// Gives the Vantile its LiveDocument and its LayoutInfo.
void installControlDocument(VnInstance& vantile);

}  // namespace vn
