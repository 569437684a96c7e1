#pragma once
// Names objects and table columns at run time, so that property values can refer to them.

#include <string>

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

// Returns a name such as "obj_81274" that no object and no table column has.
std::string unusedName(const VnInstance& vantile);

void giveUniqueName(VnInstance& vantile, VnObject& object);

}  // namespace vn
