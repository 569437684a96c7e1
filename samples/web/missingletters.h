#pragma once
// Finds what a page has posted but the database cannot store. Browsers send all letters of the world, and a code page has some hundred.

#include <string>

#include "include/kqvne80.h"

namespace web {

// Removes the items with a character that the active code page lacks from a posted context, which is in UTF-8. Returns these characters and
// their cells, such as "'Ł' of 'name' in row 2", or an empty text.
std::string removeUnstorableItems(VnWindow window, std::string& context);

}  // namespace web
