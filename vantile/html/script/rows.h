#pragma once
// The client objects of rows.

#include <string>

#include "vantile/html/pagewriter.h"

namespace vn::html {

// Writes an element that holds the script which creates the client object of a row, with its key, its status and its values.
void writeRowScript(PageWriter& page, long row);

}  // namespace vn::html
