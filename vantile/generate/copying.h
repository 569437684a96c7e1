#pragma once
// Writes the properties that a generated object takes over from another object, besides those that looks.h writes.

#include "vantile/generate/draft.h"

namespace vn::generator {

// Writes the edit style and all other properties of `object` that an object of type `type` can have too, without those that belong to
// `object` alone. A check box is not copied.
void copyProperties(Draft& draft, const VnObject& object, VnObjectType type);

}  // namespace vn::generator
