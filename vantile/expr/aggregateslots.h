#pragma once
// Numbers the aggregates of a definition, so that the rows module can compute each of them once and cache its values.

#include <memory>
#include <vector>

#include "vantile/expr/expression.h"
#include "vantile/record/instance.h"

namespace vn {

// Sets Aggregate::slot throughout the definition and returns one aggregate for each slot, in the order of the slots. Equal aggregates share
// a slot, except those over the rows of a graph or crosstab. Call it again after the definition has changed.
std::vector<std::shared_ptr<Aggregate>> assignAggregateSlots(const VnInstance& vantile);

}  // namespace vn
