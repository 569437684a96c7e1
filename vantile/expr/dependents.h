#pragma once

#include <memory>
#include <span>
#include <vector>

#include "vantile/expr/expression.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

class Dependents {  // who shows what; made anew after the definition has changed
 public:
  struct Entry {
    VnObject* object;
    bool readsOtherRows;
  };                                    // otherRows: it reads another row than its own
  using List = std::span<const Entry>;  // newest first
  explicit Dependents(const VnInstance& vantile);
  List ofColumn(int column) const { return column >= 1 && column < int(columns_.size()) ? List(columns_[column]) : List(); }
  List ofPage() const { return lists_[page]; }
  List ofClock() const { return lists_[clock]; }
  List ofRowSet() const { return lists_[rowSet]; }
  List ofCurrentRow() const { return lists_[currentRow]; }
  List ofSelection() const { return lists_[selection]; }

 private:
  enum Source { page, clock, rowSet, currentRow, selection, sourceCount };
  struct Collector;
  std::vector<std::vector<Entry>> columns_;  // by number
  std::vector<Entry> lists_[sourceCount];
};

// One of each, at the place that its `slot` tells; equal ones have the same slot. Those of a graph or crosstab have one each.
std::vector<std::shared_ptr<Aggregate>> assignAggregateSlots(const VnInstance& vantile);

}  // namespace vn
