#pragma once
// Nobody can scroll on paper. Texts that may be wider than a sheet are therefore broken into lines, and their rows grow with them.

#include "vantile/generate/draft.h"

namespace vn::generator {

// Chooses the columns whose texts are broken into lines, and their widths, for a layout that has all fields of a SELECT side by side. None
// of these columns is wider than A4 or Letter paper, and those that meet on a sheet share what the other columns leave of it.
void breakLongTexts(const Draft& draft, Fields& fields);

// Appends the property that makes the detail band grow, if there is such a column.
void writeGrowingHeight(Draft& draft, const Fields& fields);

// Returns the height that the longest text of such a column is likely to need in a band that cannot grow.
int heightOfLongText(const Draft& draft, const Field& field);

}  // namespace vn::generator
