#pragma once
// Loads the nested reports that the pages of a target show. Printing a Vantile, saving it and making a picture of it begin with this.

#include "vantile/record/instance.h"
#include "vantile/render/target.h"

namespace vn {

// Returns false if the database reports an error. Nothing is loaded again while rows, definitions and pages are unchanged. This calls
// foreign code, and may throw VantileGone.
bool loadNestedReports(VnInstance& root, const Target& target);

}  // namespace vn
