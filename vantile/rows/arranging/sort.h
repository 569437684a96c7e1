#pragma once
// Computes the sorted order of a view's rows. Each key is evaluated once for each row and encoded as bytes (sortkey.h), and the bytes are
// sorted without a comparator (radixsort.h).

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/rows/ordering/sortkey.h"
#include "vantile/rows/store/view.h"

namespace vn {

// Encodes the sort keys of single rows. An expression sees its row as the only one, so that the key does not depend on the current order.
class RowKeyEncoder {
 public:
  // The view and the keys must outlive the encoder.
  RowKeyEncoder(const View& view, std::span<const SortKey> keys) : keys_(keys), reader_(view), evaluation_(view.vantile(), reader_) {}
  RowKeyEncoder(const RowKeyEncoder&) = delete;

  // Returns the concatenated bytes of all keys. They are valid until the next call.
  std::string_view keyOf(long row);

 private:
  // Hides all rows of `source` but one. That row keeps its index, so that the window knows which it is, but has the number 1.
  struct SingleRowReader : CellReader {
    const CellReader& source;
    long visibleRow = 0;

    explicit SingleRowReader(const CellReader& rows) : source(rows) {}
    long rowCount() const override { return visibleRow + 1; }
    const Cell* cells(long row) const override { return row == visibleRow ? source.cells(row) : nullptr; }
    long numberOf(long row) const override { return row - visibleRow + 1; }
    const Cell& originalCell(long row, int column) const override { return source.originalCell(row, column); }
    Cell aggregateValue(const Aggregate& aggregate, long row) const override { return source.aggregateValue(aggregate, row); }
    Cell retrievalArgument(int index) const override { return source.retrievalArgument(index); }
    bool isNew(long row) const override { return source.isNew(row); }
    bool isModified(long row) const override { return source.isModified(row); }
    long version() const override { return source.version(); }
  };

  std::span<const SortKey> keys_;
  std::string bytes_;
  SingleRowReader reader_;
  Evaluation evaluation_;
};

// Returns the indexes of the view's rows in sorted order, as Rows::reorder takes them. Rows with equal keys keep their order. The
// result is useless if a function of the host has changed the generation of the rows meanwhile.
std::vector<unsigned> sortedOrder(const View& view, std::span<const SortKey> keys);

// Sorts the view's rows by the sort order of its table, without notifying any window. Returns false and leaves the rows as they are if a
// function of the host has inserted, removed or moved some of them meanwhile.
bool sortRows(const View& view);

}  // namespace vn
