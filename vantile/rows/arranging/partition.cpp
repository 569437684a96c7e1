#include "vantile/rows/arranging/partition.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <string_view>
#include <utility>

#include "platform/files/pagememory.h"
#include "vantile/expr/rowscan.h"
#include "vantile/rows/ordering/accumulators.h"
#include "vantile/rows/ordering/keynumbers.h"
#include "vantile/rows/ordering/radixsort.h"

namespace vn {

namespace {

// Appends bytes that are the same for two rows exactly if their keys are equal. For a text that is much cheaper than its sort key.
void appendKeyIdentity(std::string& bytes, const SortKey& key, Evaluation& evaluation) {
  if (key.value->type() != ResultType::text) return appendSortKey(bytes, key, evaluation);

  const std::string_view text = key.value->text(evaluation);
  const unsigned size = isNull(text) ? ~0u : unsigned(text.size());
  bytes.append(reinterpret_cast<const char*>(&size), sizeof size);
  bytes += text;
}

std::size_t rowCountOf(RowSpan span) { return std::size_t(std::max(span.end - span.first, 0L)); }

// The distinct values of a key, numbered from 0.
struct NumberedValues {
  std::pmr::vector<unsigned> numberOfRow;
  std::vector<unsigned> firstRowOfNumber{};
};

// Numbers the values in the order in which they first appear.
NumberedValues numberValues(Evaluation& evaluation, RowSpan span, const SortKey& key) {
  const std::size_t rowCount = rowCountOf(span);
  NumberedValues values{.numberOfRow = std::pmr::vector<unsigned>(platform::memoryForArray(rowCount))};
  values.numberOfRow.reserve(rowCount);
  KeyNumbers numbers(rowCount);

  // The slots of a few rows are fetched from memory at the same time.
  struct IdentifiedRow {
    std::string identity;
    unsigned hash;
    long row;
  };
  std::array<IdentifiedRow, 16> block{};
  std::size_t count = 0;
  const auto numberBlock = [&] {
    for (const IdentifiedRow& identified : std::span(block).first(std::exchange(count, 0))) {
      const unsigned number = values.numberOfRow.emplace_back(numbers.numberOf(identified.identity, identified.hash));
      if (number == values.firstRowOfNumber.size()) values.firstRowOfNumber.push_back(unsigned(identified.row));
    }
  };
  forEachRow(*key.value, evaluation, span.first, span.end, [&] {
    IdentifiedRow& identified = block[count++];
    identified.identity.clear();
    appendKeyIdentity(identified.identity, key, evaluation);
    identified.hash = numbers.prepare(identified.identity);
    identified.row = evaluation.row();
    if (count == block.size()) numberBlock();
  });
  numberBlock();
  return values;
}

// The place of each row's value among the distinct values of a key in ascending order.
struct RankedRows {
  std::pmr::vector<unsigned> ranks;
  std::size_t rankCount;
};

// Only one row of each value is sorted.
RankedRows rankRows(Evaluation& evaluation, RowSpan span, const SortKey& key) {
  NumberedValues values = numberValues(evaluation, span, key);
  KeyList sortKeys(values.firstRowOfNumber.size());
  std::string bytes;
  for (const unsigned row : values.firstRowOfNumber) {
    evaluation.moveTo(row);
    bytes.clear();
    appendSortKey(bytes, key, evaluation);
    sortKeys.add(bytes);
  }

  std::vector<unsigned> rankOfNumber(sortKeys.size());
  unsigned rank = 0;
  for (const unsigned number : sortedOrder(sortKeys)) rankOfNumber[number] = rank++;
  for (unsigned& number : values.numberOfRow) number = rankOfNumber[number];
  return {std::move(values.numberOfRow), rankOfNumber.size()};
}

// Sorts the indexes of rows by their ranks. Rows with equal ranks keep their order.
void sortByRank(std::pmr::vector<unsigned>& rows, const RankedRows& key) {
  // Where the next row of each rank goes.
  std::pmr::vector<unsigned> places(key.rankCount + 1, platform::memoryForArray(key.rankCount));
  for (const unsigned rank : key.ranks) places[rank + 1]++;
  std::partial_sum(places.begin(), places.end(), places.begin());

  std::pmr::vector<unsigned> sorted(rows.size(), rows.get_allocator());
  for (const unsigned row : rows) sorted[places[key.ranks[row]]++] = row;
  rows.swap(sorted);
}

}  // namespace

// Ranks are small numbers, so all rows are sorted by them in a short time.
Partition::Partition(const View& view, RowSpan span, std::span<const SortKey> keys)
    : keyCount_(keys.size()),
      rows_(rowCountOf(span), platform::memoryForArray(rowCountOf(span))),
      starts_(rows_.get_allocator()),
      ranks_(rows_.get_allocator()) {
  Evaluation evaluation(view.vantile(), view);
  std::vector<RankedRows> rankedKeys;
  for (const SortKey& key : keys) rankedKeys.push_back(rankRows(evaluation, span, key));

  std::iota(rows_.begin(), rows_.end(), 0u);
  for (auto key = rankedKeys.rbegin(); key != rankedKeys.rend(); ++key) sortByRank(rows_, *key);

  starts_.reserve(rows_.size() + 1);
  ranks_.reserve(rows_.size() * keyCount_);
  for (std::size_t index = 0; index < rows_.size(); index++) {
    const unsigned row = rows_[index];
    const auto isAsBefore = [&](const RankedRows& key) { return key.ranks[row] == key.ranks[rows_[index - 1]]; };
    if (index > 0 && std::ranges::all_of(rankedKeys, isAsBefore)) continue;

    starts_.push_back(unsigned(index));
    for (const RankedRows& key : rankedKeys) ranks_.push_back(key.ranks[row]);
  }
  starts_.push_back(unsigned(rows_.size()));
  for (unsigned& row : rows_) row += unsigned(span.first);
}

Evaluation& PartEvaluator::on(std::span<const unsigned> part) {
  part_ = part;
  for (auto& [aggregate, value] : values_) value.isCurrent = false;
  evaluation_.moveTo(part.empty() ? -1 : long(part.front()));
  return evaluation_;
}

Cell PartEvaluator::aggregateValue(const Aggregate& aggregate, long row) const {
  if (aggregate.range != Aggregate::objectRows) return view_.aggregateValue(aggregate, row);

  PartValue& value = values_[&aggregate];
  if (value.isCurrent) return value.cell;

  value.cell = Cell();
  value.isCurrent = true;
  if (aggregate.code != OpCode::cumulativeSum) {
    accumulate(aggregate, part_, value);
    return value.cell;
  }

  // A cumulative sum differs from row to row, so it is not cached.
  accumulate(aggregate, {part_.begin(), std::ranges::upper_bound(part_, row, {}, [](unsigned index) { return long(index); })}, value);
  value.isCurrent = false;
  return value.cell;
}

void PartEvaluator::accumulate(const Aggregate& aggregate, std::span<const unsigned> rows, PartValue& result) const {
  // The rows of a part lie far apart in memory.
  constexpr std::size_t prefetchDistance = 12;
  const std::vector<ReadColumn> columns =
      aggregate.argument && rows.size() > prefetchDistance ? columnsReadBy(*aggregate.argument) : std::vector<ReadColumn>();

  Evaluation evaluation(view_.vantile(), *this);
  const auto accumulator = makeAccumulator(aggregate);
  for (std::size_t index = 0; index < rows.size(); index++) {
    if (const Cell* later = index + prefetchDistance < rows.size() ? cells(rows[index + prefetchDistance]) : nullptr)
      for (const ReadColumn& column : columns) __builtin_prefetch(later + column.number);

    evaluation.moveTo(rows[index]);
    accumulator->add(evaluation);
  }

  result.cell = accumulator->value(evaluation);
  if (isNull(result.cell.text())) return;
  result.text = result.cell.text();
  result.cell = Cell::text(result.text);
}

}  // namespace vn
