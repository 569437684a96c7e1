#pragma once
// Loads the nested reports that the pages of a target show. Whoever prints a Vantile or makes a picture of it calls this first; a save
// does so by itself.

#include "vantile/record/instance.h"
#include "vantile/render/target.h"

namespace vn {

// It costs little if rows, definitions and pages are unchanged. Returns false if the database fails meanwhile. This calls foreign code, and
// may throw VantileGone.
bool loadNestedReports(VnInstance& root, const Target& target);

}  // namespace vn
