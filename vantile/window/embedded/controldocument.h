#pragma once
// Connects the definition and the expressions of a rich text Vantile to the control that displays it.

#include <string>
#include <vector>

#include "include/kqrtc80.h"
#include "vantile/record/instance.h"

namespace vn {

// Returns the names of the input fields that show rows, with a null behind the last. They point into the definition.
std::vector<const char*> rowFieldsOf(const VnInstance& vantile);

// Returns the file with whose text the control starts, or an empty string. It is looked for where pictures are. If it is missing, this is
// the name that the definition gives it.
std::string initialFileOf(const VnInstance& vantile);

// Returns the settings with which the control starts, without the initial file. The texts point into the definition. `style` is a
// VnWindowStyle.
RtcCreateParams controlParamsOf(const VnInstance& vantile, unsigned style, const std::vector<const char*>& rowFields);

// Gives the Vantile its LiveDocument and its LayoutInfo.
void installControlDocument(VnInstance& vantile);

}  // namespace vn
