#pragma once
// Describes the target of a nested report: the area that its object has in the band of the parent, on the parent's own target. The child is
// laid out there like any Vantile.
//
// Only a report with "height.autosize" in a detail band with "height.autosize" grows and breaks. Any other shows its first page only.

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/render/target.h"

namespace vn {

// Whether a child always has the size of its object, as a graph and a document do.
bool fillsObject(const VnInstance& child);

// Whether the report takes the height of its rows.
bool growsWithRows(const VnReport& report);

// Whether the report continues on the next page of the parent.
bool breaksAcrossPages(const VnReport& report);

// Whether this is a composite Vantile that is not nested itself.
bool isCompositeRoot(const VnInstance& vantile);

// Whether the report of a composite Vantile begins a page of its own because of "newpage".
bool startsNewPage(const VnInstance& parent, const VnReport& report, const Target& target);

// The target for the rows of the child, with an endless page.
Target nestedTarget(const VnReport& report, const VnInstance& child, const Target& parent);

struct NewspaperColumns {
  int count = 1;

  // The distance in pixels from one column to the next, or 0 if there is a single column.
  int width = 0;
};

// The newspaper columns of a report on `target`, which is its nestedTarget. Columns that would begin beyond the edge of the object are not
// used, because their rows would be lost.
NewspaperColumns newspaperColumnsOf(const VnReport& report, const VnInstance& child, const Target& parent, const Target& target);

}  // namespace vn
