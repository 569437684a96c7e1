// Measures how wide a Vantile is. The result decides how far a window can scroll horizontally, and how many sheets or
// newspaper columns a page has.
#pragma once

#include "vantile/record/instance.h"
#include "vantile/render/target.h"

namespace vn {

// The right edge, in pixels of the target, of the rightmost visible object.
//
// If an object's visibility is an expression, a window always counts it, so that the user can scroll to it in whichever row it appears.
// Every other target counts the object only if it is visible on some row, so that no empty sheets are printed.
int contentWidth(VnInstance& vantile, const Target& target);

// The pages of a layout that are printed side by side. `width` is the distance in pixels from one column to the next.
struct NewspaperColumns {
  int count = 1;
  int width = 0;
};

// Returns the newspaper columns that the definition asks for, but only as many as fit beside each other into `available` pixels, so that
// none of the rows is cut or covered by the next column.
NewspaperColumns newspaperColumnsOf(VnInstance& vantile, const Target& target, int available);

// The right edge, in pixels, of the rightmost object including its border. Only the constants of the definition count, and invisible
// objects count too.
int definedWidth(const VnInstance& vantile, const Scale& scale);

}  // namespace vn
