#pragma once
// The order in which the bands of a Vantile are written: headers, then the rows with the headers and trailers of their groups, then the
// summary and the footer. All layouts follow it.

#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/view.h"

namespace vn::html {

// Rows count from 0, and `end` is the row behind the last one.
struct RowRange {
  long first = 0;
  long end = 0;
};

class BandWriter {
 public:
  virtual ~BandWriter() = default;

  // Begins a row, or what stands before the first or behind the last row.
  enum class Section { row, edge };
  virtual void beginSection(long row, Section section) = 0;

  // Writes a band for the evaluation's row. A band with several rows side by side must stop at `endRow`.
  enum class Repetition { once, eachRow };
  virtual void writeBand(const VnBand& band, Evaluation& evaluation, Repetition repetition, long endRow) = 0;
};

// Moves `evaluation` along and leaves it where it was.
void walkBands(const View& view, RowRange rows, Evaluation& evaluation, BandWriter& writer);

}  // namespace vn::html
