#pragma once
// Protects a visitor who goes back to an older page, or has two pages open, from saving what that page does not show.

#include "vantile/html/context/readcontext.h"
#include "vantile/record/instance.h"

namespace vn::html {

// Returns whether the Vantile has unsaved changes that the posted page neither had nor brings along. Call this when the context has been
// applied.
bool hasUnseenChanges(VnInstance& vantile, const Context& context);

}  // namespace vn::html
