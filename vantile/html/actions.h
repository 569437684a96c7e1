#pragma once
// The actions that a page posts, such as "Update" and "PageNext".

#include <string_view>

#include "vantile/record/instance.h"

namespace vn::html {

// Applies a posted context and carries out the action. Returns what vnSetHTMLAction returns. May throw VantileGone.
int performAction(VnInstance& vantile, std::string_view action, std::string_view context);

// Returns whether the action does what a restricted script must not do.
bool usesDatabase(std::string_view action);

}  // namespace vn::html
