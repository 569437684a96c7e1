#pragma once
// The client objects of rows.

#include <string>

#include "vantile/html/pagewriter.h"

namespace vn::html {

// Writes the script that creates the client object of a row, with its key, its status and its values. Must be called inside a script.
void writeRowScript(PageWriter& page, long row);

}  // namespace vn::html
