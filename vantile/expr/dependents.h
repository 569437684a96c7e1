#pragma once
// Finds the objects that must be painted again when a cell, the clock, the current row or the selection changes. Building the lists is
// cheap, so they are built anew after each change of the definition instead of being updated.

#include <span>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

class Dependents {
 public:
  struct Entry {
    // This is null for an expression of a band, such as its color.
    VnObject* object;

    // The object may read the column from other rows than its own, through a row offset, an aggregate or DESCRIBE. A change in one row
    // therefore affects the object in all rows.
    bool readsOtherRows;

    bool operator==(const Entry&) const = default;
  };

  // A list has each object once, in the reverse order of the definition.
  using List = std::span<const Entry>;

  explicit Dependents(const VnInstance& vantile);
  bool operator==(const Dependents&) const = default;

  // The objects that display the column or read it, directly or through computed fields. The list is empty if there is no such column.
  List ofColumn(int column) const { return column >= 1 && column < int(byColumn_.size()) ? List(byColumn_[column]) : List(); }

  // The objects whose expressions read the clock.
  List ofClock() const { return clock_; }

  // The objects whose expressions read the number of the current row.
  List ofCurrentRow() const { return currentRow_; }

  // The objects whose expressions read which rows are selected.
  List ofSelection() const { return selection_; }

  // Whether an expression can ask for any property: with DESCRIBE, or in a function of the host. A sum or a height can then depend even on
  // a color.
  bool canReadProperties() const { return canReadProperties_; }

 private:
  class Collector;

  // Indexed by column number; element 0 is not used.
  std::vector<std::vector<Entry>> byColumn_;
  std::vector<Entry> clock_;
  std::vector<Entry> currentRow_;
  std::vector<Entry> selection_;
  bool canReadProperties_ = false;
};

}  // namespace vn
