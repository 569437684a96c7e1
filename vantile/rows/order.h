#pragma once

#include <span>
#include <string>
#include <vector>

#include "vantile/rows/sortkey.h"
#include "vantile/rows/view.h"

namespace vn {

struct KeyList {  // one behind the other; none is the beginning of another one
  std::string bytes{};
  std::vector<std::size_t> ends{};
  std::string_view operator[](std::size_t place) const {
    const std::size_t begin = place ? ends[place - 1] : 0;
    return std::string_view(bytes).substr(begin, ends[place] - begin);
  }
};
std::vector<unsigned> orderOf(const KeyList& keys);  // their places; equal ones stay as they are

class RowKeys {  // of rows that are to be sorted: a key sees its row alone
 public:
  RowKeys(const View& view, std::span<const SortKey> keys) : keys_(keys), row_(view), at_(view.vantile(), row_) {}
  RowKeys(const RowKeys&) = delete;
  void append(std::string& bytes, long row);

 private:
  struct OneRow : CellReader {
    const CellReader& all;
    long row = 0;
    explicit OneRow(const CellReader& rows) : all(rows) {}
    long rowCount() const override { return 1; }
    const Cell* cells(long index) const override { return index == 0 ? all.cells(row) : nullptr; }
    const Cell& original(long, int column) const override { return all.original(row, column); }
    Cell aggregate(const Aggregate& aggregate, long) const override { return all.aggregate(aggregate, row); }
    Cell argument(int index) const override { return all.argument(index); }
    bool isNew(long) const override { return all.isNew(row); }
    bool isModified(long) const override { return all.isModified(row); }
  };
  std::span<const SortKey> keys_;
  OneRow row_;
  Evaluation at_;
};
std::vector<unsigned> orderOf(const View& view, std::span<const SortKey> keys);

}  // namespace vn
