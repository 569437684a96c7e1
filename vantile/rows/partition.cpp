#include "vantile/rows/partition.h"

#include <algorithm>
#include <array>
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

// The parts of a span of rows, numbered in the order in which they first appear.
struct UnorderedParts {
  std::vector<unsigned> partOfRow;
  std::vector<unsigned> firstRows;
  std::vector<unsigned> sizes;
};

UnorderedParts findParts(Evaluation& evaluation, RowSpan span, std::span<const SortKey> keys) {
  std::vector<ReadColumn> columns;
  for (const SortKey& key : keys)
    for (const ReadColumn& column : columnsReadBy(*key.value)) columns.push_back(column);

  UnorderedParts parts;
  platform::reserveWithHugePages(parts.partOfRow, std::size_t(std::max(span.end - span.first, 0L)));
  KeyNumbers numbers(parts.partOfRow.capacity());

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
      const unsigned part = parts.partOfRow.emplace_back(numbers.numberOf(identified.identity, identified.hash));
      if (part == parts.sizes.size()) {
        parts.firstRows.push_back(unsigned(identified.row));
        parts.sizes.push_back(0);
      }
      parts.sizes[part]++;
    }
  };
  forEachRow(columns, evaluation, span.first, span.end, [&] {
    IdentifiedRow& identified = block[count++];
    identified.identity.clear();
    for (const SortKey& key : keys) appendKeyIdentity(identified.identity, key, evaluation);
    identified.hash = numbers.prepare(identified.identity);
    identified.row = evaluation.row();
    if (count == block.size()) numberBlock();
  });
  numberBlock();
  return parts;
}

// Returns one list for each key, with its sort key in each of the rows.
std::vector<KeyList> encodeKeysOfRows(Evaluation& evaluation, std::span<const unsigned> rows, std::span<const SortKey> keys) {
  std::vector<KeyList> lists;
  std::string bytes;
  for (const SortKey& key : keys) {
    KeyList& list = lists.emplace_back(rows.size());
    for (const unsigned row : rows) {
      evaluation.moveTo(row);
      bytes.clear();
      appendSortKey(bytes, key, evaluation);
      list.add(bytes);
    }
  }
  return lists;
}

}  // namespace

// Only one row of each part is sorted, so the time grows with the number of rows no faster than that number.
Partition::Partition(const View& view, RowSpan span, std::span<const SortKey> keys) {
  Evaluation evaluation(view.vantile(), view);
  const UnorderedParts parts = findParts(evaluation, span, keys);
  const std::vector<KeyList> encodedKeys = encodeKeysOfRows(evaluation, parts.firstRows, keys);
  RadixSorter sorter(parts.sizes.size());
  for (auto list = encodedKeys.rbegin(); list != encodedKeys.rend(); ++list) sorter.sortBy(*list);

  // Where in `rows_` the next row of each unordered part goes.
  std::vector<unsigned> nextPlaces(parts.sizes.size());
  starts_.push_back(0);
  unsigned previous = 0;
  for (const unsigned part : sorter.order()) {
    const auto differs = [&](const KeyList& list) { return size() == 0 || list[part] != list[previous]; };
    firstDifferences_.push_back(unsigned(std::ranges::find_if(encodedKeys, differs) - encodedKeys.begin()));
    nextPlaces[part] = starts_.back();
    starts_.push_back(starts_.back() + parts.sizes[part]);
    previous = part;
  }

  platform::reserveWithHugePages(rows_, parts.partOfRow.size());
  rows_.resize(parts.partOfRow.size());
  for (std::size_t index = 0; index < rows_.size(); index++)
    rows_[nextPlaces[parts.partOfRow[index]]++] = unsigned(span.first + long(index));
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
