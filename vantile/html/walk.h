#pragma once
// The order in which the bands of a Vantile are written: headers, then the rows with the headers and trailers of their groups, then the
// summary and the footer. All layouts follow it.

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

  // Begins a line, which is a single row or the rows that the detail band displays side by side.
  virtual void beginLine(RowRange line) = 0;

  // Begins what stands before the first or behind the last row, for which expressions use `row`.
  virtual void beginEdge(long row) = 0;

  // `line` holds the rows of the current line. At the edges this is a single row, which need not exist.
  enum class BandUse { once, eachLine };
  virtual void writeBand(const VnBand& band, RowRange line, BandUse use) = 0;
};

// A line ends early where a new group begins, as it does on the screen.
void walkBands(const View& view, RowRange rows, BandWriter& writer);

}  // namespace vn::html
