#pragma once
// Protects a visitor who goes back to an older page, or has two pages open, from saving what that page does not show.

#include <vector>

#include "vantile/html/context/readcontext.h"
#include "vantile/record/instance.h"

namespace vn::html {

// Returns whether the Vantile has unsaved changes that the posted page neither had nor brings along. Call this when the context has been
// applied.
bool hasUnseenChanges(VnInstance& vantile, const Context& context);

// Takes those changes out of `pendingChanges`, the ones that a page of another Vantile brings along, that would replace unsaved values of
// this Vantile or delete their rows. The values have come from other pages, and may be newer. Returns what has been taken out.
std::vector<RowChange> takeConflictingChanges(VnInstance& vantile, std::vector<RowChange>& pendingChanges);

}  // namespace vn::html
