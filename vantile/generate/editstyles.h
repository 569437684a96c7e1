#pragma once
// Writes the attributes of a column object's edit style from a style in the catalog.

#include "vantile/generate/draft.h"

namespace vn::generator {

// In a query, every style becomes a field in which any criterion can be typed, with a list of the style's values if it has some.
void writeEditStyle(Draft& draft, const vm::StoredEditStyle& style);

// Appends the `values` of the table column, if the style has any.
void writeCodeTable(Draft& draft, const vm::StoredEditStyle& style);

}  // namespace vn::generator
