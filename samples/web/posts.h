#pragma once
// Removes parts of a context, the text in which a page posts its changes. It is in UTF-8.

#include <string>

#include "include/kqvne80.h"

namespace web {

// Removes the items with a character that the active code page lacks, because browsers send all letters of the world, and a code page has
// some hundred. Returns these characters and their cells, such as "'Ł' of 'name' in row 2", or an empty text.
std::string removeUnstorableItems(VnWindow window, std::string& context);

// Returns the context without the rows that it deletes.
std::string withoutDeletions(const std::string& context);

}  // namespace web
