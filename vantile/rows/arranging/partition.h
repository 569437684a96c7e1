#pragma once
// Divides rows into parts with equal keys, as GROUP BY does, without moving any row. Graphs and crosstabs make one item of each part:
//
//   const Partition parts(view, {0, view.rowCount()}, keys);
//   PartEvaluator evaluator(view);
//   for (std::size_t part = 0; part < parts.size(); part++) use(sum.number(evaluator.on(parts.rows(part))));

#include <algorithm>
#include <cstddef>
#include <map>
#include <memory_resource>
#include <span>
#include <string>

#include "vantile/expr/evaluation.h"
#include "vantile/rows/ordering/sortkey.h"
#include "vantile/rows/store/view.h"

namespace vn {

// The parts are in the order of their keys, as a sort would leave them. It is a snapshot, which does not follow changes of the rows.
class Partition {
 public:
  Partition(const View& view, RowSpan span, std::span<const SortKey> keys);

  std::size_t size() const { return starts_.size() - 1; }

  // Returns a number for each key. Parts with equal values of the key have the same number, and greater values have a greater one.
  std::span<const unsigned> ranks(std::size_t part) const { return std::span(ranks_).subspan(part * keyCount_, keyCount_); }

  // Returns the index of the first key in which a part differs from the part before it. That is 0 for the first part.
  std::size_t differsAt(std::size_t part) const {
    return part == 0 ? 0 : std::size_t(std::ranges::mismatch(ranks(part), ranks(part - 1)).in1 - ranks(part).begin());
  }

  // Returns the rows of a part in the order of the view. No part is empty.
  std::span<const unsigned> rows(std::size_t part) const {
    return std::span(rows_).subspan(starts_[part], starts_[part + 1] - starts_[part]);
  }

 private:
  const std::size_t keyCount_;

  // The rows of all parts, and where each part starts among them. The last start is the end.
  std::pmr::vector<unsigned> rows_;
  std::pmr::vector<unsigned> starts_;

  // The ranks of each part, one part after the other.
  std::pmr::vector<unsigned> ranks_;
};

// Evaluates expressions whose aggregates "for graph", "for crosstab" and "for object" cover some of the rows. Other aggregates, and
// references to other rows, mean what they mean in the view.
class PartEvaluator : private CellReader {
 public:
  explicit PartEvaluator(const View& view) : PartEvaluator(view, {0, view.rowCount()}) {}

  // The expressions cannot refer to rows outside `span`, and number its rows from 1.
  PartEvaluator(const View& view, RowSpan span) : view_(view), span_(span), evaluation_(view.vantile(), *this) {}
  PartEvaluator(const PartEvaluator&) = delete;

  // Returns an evaluation that stands on the first row of `part`, and may be moved. It is valid until the next call, and `part` must be
  // too.
  Evaluation& on(std::span<const unsigned> part);

 private:
  // The value of an aggregate, together with the text to which it may refer.
  struct PartValue {
    Cell cell{};
    std::string text{};

    // Whether the value belongs to the current part. It is null while it is being computed, which ends the recursion if the aggregate
    // contains itself.
    bool isCurrent = false;
  };

  long rowCount() const override { return std::min(span_.end, view_.rowCount()); }
  const Cell* cells(long row) const override { return row >= span_.first && row < span_.end ? view_.View::cells(row) : nullptr; }
  long numberOf(long row) const override { return row - span_.first + 1; }
  const Cell& originalCell(long row, int column) const override { return view_.originalCell(row, column); }
  Cell aggregateValue(const Aggregate& aggregate, long row) const override;
  Cell retrievalArgument(int index) const override { return view_.retrievalArgument(index); }
  bool isNew(long row) const override { return view_.isNew(row); }
  bool isModified(long row) const override { return view_.isModified(row); }
  long version() const override { return view_.version(); }

  void accumulate(const Aggregate& aggregate, std::span<const unsigned> rows, PartValue& result) const;

  const View& view_;
  const RowSpan span_;
  std::span<const unsigned> part_;
  Evaluation evaluation_;

  // The entries stay from part to part, because there can be a million parts.
  mutable std::map<const Aggregate*, PartValue> values_;
};

}  // namespace vn
