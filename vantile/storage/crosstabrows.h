#pragma once
// A crosstab saves the rows of its source, and is computed from them again when they are loaded. It can then still be redefined.

#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/rows/store/view.h"
#include "vantile/storage/rowstreams.h"

namespace vn {

// Returns the view whose rows are saved for `displayed`: that view itself, or the one of a crosstab's source. Returns null for a crosstab
// that has no source yet, or whose computation has failed, because it would fail again when the rows are loaded.
View* viewToSave(VnInstance& vantile, View& displayed);

// Makes the rows of a stream the source of a crosstab, whose columns are those that the stream describes, and computes the crosstab.
// Returns false if the stream is damaged or does not fit the definition. May throw VantileGone.
bool loadCrosstabRows(VnInstance& vantile, std::string_view stream, RowState state);

}  // namespace vn
