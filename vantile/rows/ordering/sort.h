#pragma once

#include <memory_resource>
#include <span>
#include <string>
#include <vector>

#include "vantile/rows/ordering/sortkey.h"
#include "vantile/rows/store/view.h"

namespace vn {

class KeyList {  // keys in one text; none is the beginning of another one
 public:
  explicit KeyList(std::size_t expected = 0);
  void add(std::string_view key) {
    bytes_ += key;
    ends_.push_back(bytes_.size());
    if (ends_.size() == 1000) expectLike(bytes_.size() / 1000 + 1);
  }
  void clear() {
    bytes_.clear();
    ends_.clear();
  }
  std::size_t size() const { return ends_.size(); }
  std::string_view operator[](std::size_t place) const {
    const std::size_t begin = place ? ends_[place - 1] : 0;
    return {bytes_.data() + begin, ends_[place] - begin};
  }

 private:
  void expectLike(std::size_t size) { bytes_.reserve(std::min(size * expected_, std::size_t(1) << 28)); }  // so that few copies are made
  std::size_t expected_;
  std::pmr::string bytes_;
  std::pmr::vector<std::size_t> ends_;
};
std::vector<unsigned> sortedOrder(const KeyList& keys);  // their places; equal ones stay as they are

class RowKeyEncoder {  // of rows that are to be sorted: a key sees its row alone
 public:
  RowKeyEncoder(const View& view, std::span<const SortKey> keys) : keys_(keys), row_(view), at_(view.vantile(), row_) {}
  RowKeyEncoder(const RowKeyEncoder&) = delete;
  std::string_view keyOf(long row);  // good until the next one

 private:
  struct OneRow : CellReader {
    const CellReader& all;
    long row = 0;
    explicit OneRow(const CellReader& rows) : all(rows) {}
    long rowCount() const override { return 1; }
    const Cell* cells(long index) const override { return index == 0 ? all.cells(row) : nullptr; }
    const Cell& originalCell(long, int column) const override { return all.originalCell(row, column); }
    Cell aggregateValue(const Aggregate& aggregate, long) const override { return all.aggregateValue(aggregate, row); }
    Cell retrievalArgument(int index) const override { return all.retrievalArgument(index); }
    bool isNew(long) const override { return all.isNew(row); }
    bool isModified(long) const override { return all.isModified(row); }
  };
  std::span<const SortKey> keys_;
  std::string key_;
  OneRow row_;
  Evaluation at_;
};
std::vector<unsigned> sortedOrder(const View& view, std::span<const SortKey> keys);

}  // namespace vn
