#pragma once
// Turns source rows into the cells of a crosstab. The rows are ordered once, by the column expressions and then by the row expressions.
// Each run of equal values is a cell; the runs give the keys in ascending order, and the result rows in the order in which they are met.
//
// All functions but `findRows` evaluate expressions, so functions of the host may run.

#include <cstddef>
#include <deque>
#include <span>
#include <string>
#include <vector>

#include "vantile/crosstab/headers.h"
#include "vantile/crosstab/source.h"
#include "vantile/rows/arranging/partition.h"
#include "vantile/rows/store/view.h"

namespace vn::crosstab {

// Returns how many keys a crosstab with these lists can have.
std::size_t keysThatFit(const Lists& lists);

// The rows of a crosstab before they enter its buffers.
struct ResultCells {
  std::size_t columnCount = 0;

  // One row after the other. Long texts point into `texts`.
  std::vector<Cell> cells{};
  std::deque<std::string> texts{};
};

class Pivot {
 public:
  // The view and the lists must outlive the pivot.
  Pivot(const View& source, const Lists& lists);

  std::size_t keyCount() const { return firstPartOfKey_.size() - 1; }

  // Returns the first keys, at most `maxCount` of them. The last one closes all levels.
  std::vector<ColumnKey> keys(std::size_t maxCount) const;

  // Finds the result row of each cell. Call it once, before `cells`.
  void findRows();

  // `firstColumns` gives, for each key, the number of the column for its first value. The values of a key without an entry, or with the
  // entry 0, are left out, but their rows appear.
  ResultCells cells(std::span<const int> firstColumns, std::size_t columnCount) const;

 private:
  const View& source_;
  const Lists& lists_;
  const Partition parts_;

  // The last element is the number of parts.
  std::vector<std::size_t> firstPartOfKey_;

  std::vector<unsigned> rowOfPart_;
  std::vector<unsigned> sourceRowOfRow_;
};

}  // namespace vn::crosstab
