#pragma once
// The aggregate functions of expressions: sum, avg, count, first, last, min, max, median and the others.

#include <memory>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/value.h"

namespace vn {

// Computes one aggregate function over one range of rows, such as a group.
class Accumulator {
 public:
  virtual ~Accumulator() = default;

  // Takes the evaluation's current row into account. Rows must be added in order.
  virtual void add(Evaluation& evaluation) = 0;

  // Returns the result for the rows added so far, and may move the evaluation to another row. A text in the result is valid only until the
  // accumulator or the evaluation is used again.
  virtual Cell value(Evaluation& evaluation) = 0;
};

// Returns an empty accumulator for the aggregate, which must outlive it.
std::unique_ptr<Accumulator> makeAccumulator(const Aggregate& aggregate);

}  // namespace vn
