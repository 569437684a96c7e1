#pragma once
// The letter case into which a column turns whatever is typed or pasted, as with "edit.case=upper".

#include <string>

#include "vantile/record/instance.h"

namespace vn {

// Converts a typed text to the letter case of the current column.
std::string inCaseOfColumn(VnInstance& vantile, std::string text);

}  // namespace vn
