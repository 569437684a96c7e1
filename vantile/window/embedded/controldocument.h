#pragma once
// Connects the definition and the expressions of a rich text Vantile to the control that displays it.

#include <string>
#include <vector>

#include "include/kqrtc80.h"
#include "vantile/record/instance.h"

namespace vn {

// Returns the names of the input fields that show rows, with a null behind the last. They point into the definition.
std::vector<const char*> rowFieldsOf(const VnInstance& vantile);

// Returns the name of the file whose text the control shows first, or an empty string. The file is searched for like a picture. If it is
// not found, the result is the name in the definition.
std::string initialFileOf(const VnInstance& vantile);

// Returns the settings with which the control starts, without the initial file. The texts point into the definition. `style` is a
// VnWindowStyle.
RtcCreateParams controlParamsOf(const VnInstance& vantile, unsigned style, const std::vector<const char*>& rowFields);

// Gives the Vantile its LiveDocument and its LayoutInfo.
void installControlDocument(VnInstance& vantile);

}  // namespace vn
