#pragma once
// The client objects of rows.

#include <string>

#include "vantile/html/pagewriter.h"

namespace vn::html {

// Writes an element that holds the script which creates the client object of a row, with its key, its status and its values.
void writeRowScript(PageWriter& page, long row);

// Appends the client objects of the rows before and behind the page, which expressions such as "price - price[-1]" read. Must be called
// between beginScript() and endScript().
void appendNeighborScript(std::string& script, PageWriter& page);

}  // namespace vn::html
