#pragma once
// The aggregate functions.

#include <memory>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/value.h"

namespace vn {

class Accumulator {  // one aggregate function over one range
 public:
  virtual ~Accumulator() = default;
  virtual void add(Evaluation& at) = 0;    // is given all rows that count, in order
  virtual Cell value(Evaluation& at) = 0;  // so far; may move `at`. A text is good until the next call
};
std::unique_ptr<Accumulator> makeAccumulator(const Aggregate& aggregate);

}  // namespace vn
