#pragma once
// The client objects of columns and computed fields, with their validation rules, formats and expressions.

#include "vantile/html/pagewriter.h"

namespace vn::html {

// Writes the client objects of all columns, and those of the column objects and computed fields that depend on them. The latter are added
// to `page.scriptedObjects`. Must be called between beginScript() and endScript().
void writeColumnScripts(PageWriter& page);

}  // namespace vn::html
