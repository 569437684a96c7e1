#pragma once
// How long a text the user may type into a cell. The edit style limits the value; what its display format adds does not count.

#include "vantile/record/editstyles.h"
#include "vantile/record/value.h"
#include "vantile/rows/textvalue.h"

namespace vn {

// Returns the most bytes of a value that can be typed, or 0 if there is no limit.
int textLimitOf(const VnEditStyle& style);

// Returns how many bytes a control must hold so that values up to `limit` can be typed as the format writes them. 0 stands for any
// number, and is also the result for dates with a format, which are as long as that says.
int limitOfEditedText(int limit, const ShownItem& shown, VnValueType type);

// Returns whether the new value is a text beyond the limit. A text that has been longer before may stay so, but does not grow.
bool exceedsTextLimit(const DbValue& value, const DbValue& oldValue, int limit);

}  // namespace vn
