#pragma once
// Decides how often each grid column of a dynamic crosstab's design is copied, by what its object in the detail band reads.

#include <vector>

#include "vantile/record/gridtable.h"
#include "vantile/record/instance.h"

namespace vn::crosstab {

// The copies follow each other in this order.
enum class Role {
  // A row column, or a field that reads no value. It appears once, at the left.
  rowSide,

  // A value column, and a field that reads one. They appear for every key.
  valueColumn,
  valueField,

  // A field with a crosstab function that names a header. It appears behind each key that closes the level of that header.
  subtotal,

  // A field that reads values only through the other crosstab functions. It appears once, at the right.
  total
};

struct DesignedColumn {
  const GridTable::Entry* entry;
  Role role;

  // For a subtotal, the number of outer levels that a key must close.
  int closedLevels = 0;
};

// Returns the design's grid columns in the order of their roles, with the subtotals of inner levels first.
std::vector<DesignedColumn> designedColumnsOf(const VnInstance& design, int rowColumnCount);

}  // namespace vn::crosstab
