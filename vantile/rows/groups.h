#pragma once

#include <span>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/value.h"

namespace vn {

class Groups {  // breaks and sums of all levels, from one pass over the rows
 public:
  int levels() const;
  int startsAt(long row) const, endsAt(long row) const;  // the outermost level that starts, ends there; levels(): none
  std::span<const long> starts(int level) const;         // the first row of each group
  Cell value(const Aggregate& aggregate, long row) const;
};
class Accumulator {  // one aggregate function over one range; a table leads from its code to its maker
 public:
  virtual ~Accumulator() = default;
  virtual void add(Evaluation& at) = 0;  // is given only rows that count
  virtual Cell value(long row) = 0;      // the same for every row of the range, but for cumulativesum
};

}  // namespace vn
