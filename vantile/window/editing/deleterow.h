#pragma once
// Deletes a row on behalf of a window, which also has to take care of the current cell.

#include "vantile/record/instance.h"

namespace vn {

// Moves a row, counted from 0, to the delete buffer. Returns false if there is no such row, or if the owner filters it out meanwhile. If
// the row was current, the next row takes its place; after the last row the one above becomes current. Text typed into the row is
// discarded.
bool deleteRow(VnInstance& vantile, long row);

}  // namespace vn
