#pragma once
// Writes the table statement of a generated definition: its columns, the source of its rows, and how it updates.

#include "vantile/generate/draft.h"

namespace vn::generator {

// Also gives the described fields their names, and appends the crosstab statement if the style asks for one.
void writeTable(Draft& draft, Fields& fields, const Request& request);

}  // namespace vn::generator
