#pragma once
// Switches query mode on and off. These functions notify the window, and so may throw VantileGone.

#include "vantile/record/instance.h"
#include "vantile/rows/store/querytexts.h"

namespace vn {

// Returns whether the Vantile takes criteria and is not retrieving.
bool canChangeQueryMode(VnInstance& vantile);

// These accept the typed text first. They return false if query mode would have to be entered, as it is by a query sort, but cannot be.
bool setQueryMode(VnInstance& vantile, bool on);
bool setQuerySort(VnInstance& vantile, QuerySort sort);

// Empties all criteria and switches the query sort off. The Vantile stays in query mode, or outside it.
void clearCriteria(VnInstance& vantile);

}  // namespace vn
