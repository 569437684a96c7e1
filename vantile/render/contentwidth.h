// Measures how wide a Vantile is. The result decides how far a window can scroll horizontally, and over how many sheets a page is printed.
#pragma once

#include "vantile/record/instance.h"
#include "vantile/render/target.h"

namespace vn {

// The right edge, in pixels of the target, of the rightmost visible object.
//
// If an object's visibility is an expression, a window evaluates it for the first row only, because it measures after every change.
// Every other target counts the object if it is visible on any row, so that nothing is missing from a printout.
int contentWidth(VnInstance& vantile, const Target& target);

}  // namespace vn
