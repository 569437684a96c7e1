#pragma once
// How the cells of query mode are edited. A cell keeps the edit style of its column object, with two exceptions: the sort row has a list of
// directions, and a column with "criteria.override_edit" has a plain edit field. Rows are indexes into the displayed rows, from 0.

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/rows/codetable.h"

namespace vn {

// Returns the style that replaces the object's own on this row, or null if none does. The result is valid for ever.
const VnEditStyle* queryEditStyle(const VnInstance& vantile, const VnColumnObject& object, long row);

// Returns the style with which the object edits its item on this row.
const VnEditStyle& editStyleOn(const VnInstance& vantile, const VnColumnObject& object, long row);

// Returns the choices for a cell: the directions in the sort row, and elsewhere the result of `codeTableOf`.
const CodeTable* codeTableAt(const VnInstance& vantile, int column, long row);

}  // namespace vn
