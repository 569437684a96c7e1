#pragma once
// Measures how wide a Vantile is, and the nested reports in it. The result decides how far a window can scroll horizontally, and over how
// many sheets a page is printed.

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/render/target.h"

namespace vn {

// The right edge, in pixels of the target, of the rightmost visible object.
//
// If an object's visibility is an expression, a window always counts it, so that the user can scroll to it in whichever row it appears, and
// so does paper, on which all pages have the same sheets. A picture counts the object only if it is visible on some row.
int contentWidth(VnInstance& vantile, const Target& target);

// The right edge, in pixels, of the rightmost object including its border. Only the constants of the definition count, and invisible
// objects count too.
int definedWidth(const VnInstance& vantile, const Scale& scale);

// The width in pixels of the area to which the child of a report is clipped. It is that of the object, except that a crosstab has as much
// as it needs.
int reportWidth(const VnReport& report, const Target& parent, int objectWidth);

// The width in pixels of what the child draws there. It is 0 if no child is loaded.
int drawnReportWidth(const VnReport& report, const Target& parent, int objectWidth);

}  // namespace vn
