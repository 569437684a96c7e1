#pragma once
// Names an object at run time, so that a property value can refer to it.

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

// Gives the object a name such as "obj_81274" that no other object and no table column has.
void giveUniqueName(VnInstance& vantile, VnObject& object);

}  // namespace vn
