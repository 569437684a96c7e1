#include "vantile/rows/store/groups.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

#include "platform/support/resizepart.h"
#include "vantile/expr/aggregateslots.h"
#include "vantile/expr/ownrow.h"
#include "vantile/expr/rowscan.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/ordering/accumulators.h"
#include "vantile/rows/ordering/sortkey.h"

namespace vn {

namespace {

// An aggregate can use another one through a computed field, and must then be computed in a later pass over the rows.
class PassPlanner {
 public:
  explicit PassPlanner(const VnInstance& vantile) : vantile_(vantile) {}

  // Returns the first pass, from 0, in which all aggregates that this one uses are known.
  int passOf(const Aggregate& aggregate) {
    int pass = 0;
    forEachChild(aggregate, [&](const Expression& child) { pass = std::max(pass, passesNeededBy(child)); });
    return pass;
  }

  // Returns whether any aggregate examined so far depends on the selection or the current row.
  bool hasSeenSelection() const { return hasSeenSelection_; }

  // Returns whether any aggregate examined so far depends on the clock.
  bool hasSeenClock() const { return hasSeenClock_; }

 private:
  int passesNeededBy(const Expression& expression) {
    // The entry is made before descending, which ends the recursion if computed fields refer to each other.
    const auto [entry, isFirstVisit] = passesByExpression_.try_emplace(&expression);
    if (!isFirstVisit || depth_ == maxExpressionDepth) return entry->second;

    depth_++;
    int passes = 0;
    forEachChild(expression, [&](const Expression& child) { passes = std::max(passes, passesNeededBy(child)); });
    if (expression.kind() == NodeKind::computedField)
      if (const auto field = computedFieldExpression(vantile_, expression.name)) passes = std::max(passes, passesNeededBy(*field));
    depth_--;

    const Reads reads = expression.operation->reads;
    if (reads == Reads::selection || reads == Reads::currentRow) hasSeenSelection_ = true;
    if (reads == Reads::clock) hasSeenClock_ = true;
    entry->second = expression.aggregate ? passes + 1 : passes;
    return entry->second;
  }

  const VnInstance& vantile_;
  std::map<const Expression*, int> passesByExpression_;
  int depth_ = 0;
  bool hasSeenSelection_ = false;
  bool hasSeenClock_ = false;
};

// One of the expressions in the "by" list of a group.
struct BreakKey {
  SortKey key;
  int level;
  // If the key is a plain column, this is its type.
  VnValueType columnType;
};

std::vector<BreakKey> breakKeysOf(const VnInstance& vantile) {
  std::vector<BreakKey> keys;
  for (std::size_t level = 0; level < vantile.groups.size(); level++) {
    for (const AnyAttr& by : vantile.groups[level]->by.keys) {
      if (!by || !by->expression) continue;
      const SortKey key{by->expression};
      const VnColumn* const column = columnAt(vantile, key.column);
      keys.push_back({key, int(level), column ? column->type.type : VnValueType::none});
    }
  }
  return keys;
}

bool equalsPreviousRow(const BreakKey& by, Evaluation& evaluation) {
  const long row = evaluation.row();
  const Cell* const cells = evaluation.rows().cells(row);
  const Cell* const previousCells = evaluation.rows().cells(row - 1);

  // For a plain column, comparing the cells decides most cases without encoding anything.
  if (by.key.column && cells && previousCells) {
    if (cellsEqual(cells[by.key.column], previousCells[by.key.column], by.columnType)) return true;
    if (by.key.value->type() == ResultType::text) return false;
  }

  const auto encodedKey = [&](long index) {
    std::string bytes;
    evaluation.moveTo(index);
    appendSortKey(bytes, by.key, evaluation);
    return bytes;
  };
  const std::string previous = encodedKey(row - 1);
  return encodedKey(row) == previous;
}

// Returns the outermost level at which a group starts with the evaluation's row, or `levelCount` if none does.
int findBreakLevel(std::span<const BreakKey> keys, int levelCount, Evaluation& evaluation) {
  if (evaluation.row() == 0) return 0;
  const auto changed = std::ranges::find_if(keys, [&](const BreakKey& by) { return !equalsPreviousRow(by, evaluation); });
  return changed == keys.end() ? levelCount : changed->level;
}

void addColumnsReadBy(std::vector<ReadColumn>& columns, const Expression& expression) {
  for (const ReadColumn& column : columnsReadBy(expression)) columns.push_back(column);
}

bool isCumulative(const Aggregate& aggregate) { return aggregate.code == OpCode::cumulativeSum; }

// The columns that a set of expressions reads, or nullopt if one of them depends on anything else.
using ColumnsRead = std::optional<std::set<int>>;

void addDependencies(ColumnsRead& columnsRead, const VnInstance& vantile, const Expression& expression) {
  if (!columnsRead) return;
  if (const ColumnsRead added = ownRowColumnsReadBy(vantile, expression))
    columnsRead->insert(added->begin(), added->end());
  else
    columnsRead.reset();
}

}  // namespace

// Reads the rows, and takes aggregates from the Groups object under construction. The view would construct another one.
struct Groups::Reader : CellReader {
  const Groups& groups;

  explicit Reader(const Groups& groups) : groups(groups) {}
  const ViewedRows& rows() const { return groups.rows_; }

  long rowCount() const override { return rows().rowCount(); }
  // The qualified name avoids a second virtual call for each cell.
  const Cell* cells(long row) const override { return rows().ViewedRows::cells(row); }
  const Cell& originalCell(long row, int column) const override { return rows().originalCell(row, column); }
  Cell aggregateValue(const Aggregate& aggregate, long row) const override { return groups.value(aggregate, row); }
  Cell retrievalArgument(int index) const override { return rows().retrievalArgument(index); }
  bool isNew(long row) const override { return rows().isNew(row); }
  bool isModified(long row) const override { return rows().isModified(row); }
  long version() const override { return rows().version(); }
};

Groups::Value::Value(const Cell& cell) : cell_(cell) {
  if (const std::string_view text = cell.text(); !isNull(text)) {
    text_ = std::make_unique<const std::string>(text);
    cell_ = Cell::text(*text_);
  }
}

Groups::Groups(const ViewedRows& rows) : rows_(rows), rowCount_(rows.rowCount()), firstRowsByLevel_(rows.vantile().groups.size()) {
  if (levelCount() > 0 && rowCount_ > 0) findBreaks();
  computeAggregates();
}

void Groups::findBreaks() {
  const std::vector<BreakKey> keys = breakKeysOf(rows_.vantile());
  std::vector<ReadColumn> prefetchedColumns;
  for (const BreakKey& by : keys) addColumnsReadBy(prefetchedColumns, *by.key.value);

  breakLevelByRow_.resize(std::size_t(rowCount_));
  const Reader reader(*this);
  Evaluation evaluation(rows_.vantile(), reader);
  forEachRow(prefetchedColumns, evaluation, 0, rowCount_, [&] {
    const long row = evaluation.row();
    breakLevelByRow_[std::size_t(row)] = std::uint16_t(findBreakLevel(keys, levelCount(), evaluation));
  });

  for (long row = 0; row < rowCount_; row++)
    for (int level = levelStartingAt(row); level < levelCount(); level++) firstRowsByLevel_[std::size_t(level)].push_back(row);
}

// Computes the aggregates "for all" and "for group" in as few passes over the rows as their dependencies allow.
void Groups::computeAggregates() {
  const VnInstance& vantile = rows_.vantile();
  for (auto& aggregate : assignAggregateSlots(vantile)) resultsBySlot_.push_back({std::move(aggregate)});

  PassPlanner planner(vantile);
  std::map<int, AggregateList> resultsByPass;
  columnsRead_.emplace();
  for (int range = Aggregate::allRows; range < levelCount(); range++) {
    for (AggregateValues* const result : aggregatesOver(range)) {
      resultsByPass[planner.passOf(*result->aggregate)].push_back(result);
      forEachChild(*result->aggregate, [&](const Expression& child) { addDependencies(columnsRead_, vantile, child); });
    }
  }
  for (const AggregateValues* const result : aggregatesOver(Aggregate::pageRows)) planner.passOf(*result->aggregate);
  for (const BreakKey& by : breakKeysOf(vantile)) addDependencies(columnsRead_, vantile, *by.key.value);

  for (const auto& [pass, results] : resultsByPass) accumulate(results, {0, rowCount_});
  dependsOnSelection_ = planner.hasSeenSelection();
  dependsOnClock_ = planner.hasSeenClock();
}

void Groups::computeTotals() const {
  accumulate(aggregatesOver(Aggregate::allRows), {0, rowCount_});
  areTotalsStale_ = false;
}

Groups::AggregateList Groups::aggregatesOver(int range) const {
  AggregateList results;
  for (AggregateValues& result : resultsBySlot_)
    if (result.aggregate->range == range) results.push_back(&result);
  return results;
}

// Makes one pass over `rows`, which consist of whole groups. There is one accumulator for each aggregate, which starts again at each break
// of the aggregate's group.
void Groups::accumulate(const AggregateList& results, RowSpan rows) const {
  struct Accumulation {
    const Aggregate& aggregate;
    std::vector<Value>& values;
    std::size_t nextValue;
    std::unique_ptr<Accumulator> accumulator = makeAccumulator(aggregate);

    void recordValue(Evaluation& evaluation) { values[nextValue++] = Value(accumulator->value(evaluation)); }
  };

  std::vector<ReadColumn> prefetchedColumns;
  std::vector<Accumulation> accumulations;
  for (AggregateValues* const result : results) {
    const Aggregate& aggregate = *result->aggregate;
    result->values.resize(valueCount(aggregate));
    accumulations.push_back({aggregate, result->values, valueIndex(aggregate, rows.first)});
    forEachChild(aggregate, [&](const Expression& child) { addColumnsReadBy(prefetchedColumns, child); });
  }

  const Reader reader(*this);
  Evaluation evaluation(rows_.vantile(), reader);
  forEachRow(prefetchedColumns, evaluation, rows.first, rows.end, [&] {
    const long row = evaluation.row();
    const int breakLevel = levelStartingAt(row);
    for (Accumulation& each : accumulations) {
      if (row > rows.first && breakLevel <= each.aggregate.range) {
        if (!isCumulative(each.aggregate)) each.recordValue(evaluation);
        each.accumulator = makeAccumulator(each.aggregate);
        // Taking the value may have moved the evaluation.
        evaluation.moveTo(row);
      }
      if (!rows_.isBeingDeleted(row)) each.accumulator->add(evaluation);
      if (isCumulative(each.aggregate)) each.recordValue(evaluation);
    }
  });

  // Without rows there are no groups, but the aggregates "for all" still have a value.
  for (Accumulation& each : accumulations)
    if (!isCumulative(each.aggregate) && each.nextValue < each.values.size()) each.recordValue(evaluation);
}

bool Groups::hasCurrentAggregates() const {
  return std::ranges::equal(assignAggregateSlots(rows_.vantile()), resultsBySlot_, {}, {}, &AggregateValues::aggregate);
}

// ---- Updating ----

bool Groups::update(const ChangedRows& changed) {
  if (!columnsRead_) return false;

  // The aggregates that are computed on demand may read any column.
  forgetOnDemandValues();
  if (changed.column != 0 && !columnsRead_->contains(changed.column)) return true;

  const long oldEnd = rowCount_ - changed.sameRowsBehind;
  rowCount_ = rows_.rowCount();
  const long newEnd = rowCount_ - changed.sameRowsBehind;
  areTotalsStale_ = true;
  if (levelCount() > 0) updateBreaks(changed.first, oldEnd, newEnd);
  return true;
}

// The rows from `first` up to `newEnd` have replaced those up to `oldEnd`.
void Groups::updateBreaks(long first, long oldEnd, long newEnd) {
  platform::resizePart(breakLevelByRow_, first, oldEnd - first, newEnd - first);

  // The row behind the part has another row in front of it now.
  const std::vector<BreakKey> keys = breakKeysOf(rows_.vantile());
  const Reader reader(*this);
  Evaluation evaluation(rows_.vantile(), reader);
  for (long row = first; row <= newEnd && row < rowCount_; row++) {
    evaluation.moveTo(row);
    breakLevelByRow_[std::size_t(row)] = std::uint16_t(findBreakLevel(keys, levelCount(), evaluation));
  }
  for (int level = 0; level < levelCount(); level++) updateLevel(level, first, oldEnd, newEnd);
}

void Groups::updateLevel(int level, long first, long oldEnd, long newEnd) {
  std::vector<long>& firstRows = firstRowsByLevel_[std::size_t(level)];
  const auto oldStarts = std::ranges::lower_bound(firstRows, first);
  const auto startsBehind = std::ranges::upper_bound(oldStarts, firstRows.end(), oldEnd);
  for (auto start = startsBehind; start != firstRows.end(); ++start) *start += newEnd - oldEnd;

  std::vector<long> newStarts;
  for (long row = first; row <= newEnd && row < rowCount_; row++)
    if (levelStartingAt(row) <= level) newStarts.push_back(row);

  const long firstGroup = oldStarts - firstRows.begin();
  const long oldGroupCount = startsBehind - oldStarts;
  platform::resizePart(firstRows, firstGroup, oldGroupCount, long(newStarts.size()));
  std::ranges::copy(newStarts, firstRows.begin() + firstGroup);

  const AggregateList results = aggregatesOver(level);
  for (AggregateValues* const result : results) {
    if (isCumulative(*result->aggregate))
      platform::resizePart(result->values, first, oldEnd - first, newEnd - first);
    else
      platform::resizePart(result->values, firstGroup, oldGroupCount, long(newStarts.size()));
  }
  if (rowCount_ == 0 || results.empty()) return;

  // The group in front of the part may have lost rows to the part or gained some.
  const RowSpan firstTouched = groupAt(level, std::max(first - 1, 0L));
  const RowSpan lastTouched = groupAt(level, std::min(newEnd, rowCount_ - 1));
  accumulate(results, {firstTouched.first, lastTouched.end});
}

// ---- Reading ----

std::size_t Groups::groupIndex(int level, long row) const {
  const std::span<const long> starts = firstRows(level);
  return std::size_t(std::ranges::upper_bound(starts, row) - starts.begin()) - 1;
}

RowSpan Groups::groupAt(int level, long row) const {
  const std::span<const long> starts = firstRows(level);
  const std::size_t group = groupIndex(level, row);
  return {starts[group], group + 1 < starts.size() ? starts[group + 1] : rowCount_};
}

RowSpan Groups::rangeOf(const Aggregate& aggregate, long row) const {
  return aggregate.range == Aggregate::allRows ? RowSpan{0, rowCount_} : groupAt(aggregate.range, row);
}

// Returns where the value for the row is stored, which is beyond the end if there is no such row.
std::size_t Groups::valueIndex(const Aggregate& aggregate, long row) const {
  if (isCumulative(aggregate)) return std::size_t(row);
  return aggregate.range == Aggregate::allRows ? 0 : groupIndex(aggregate.range, row);
}

std::size_t Groups::valueCount(const Aggregate& aggregate) const {
  if (isCumulative(aggregate)) return std::size_t(rowCount_);
  return aggregate.range == Aggregate::allRows ? 1 : firstRows(aggregate.range).size();
}

Cell Groups::value(const Aggregate& aggregate, long row) const {
  if (aggregate.range == Aggregate::objectRows) return {};
  if (aggregate.range == Aggregate::pageRows) return pageValue(aggregate, row);

  const bool isForGroup = aggregate.range >= 0;
  if (isForGroup && (aggregate.range >= levelCount() || row < 0 || row >= rowCount_)) return {};

  // A group's own key may contain such an aggregate, and is evaluated before any group is known.
  if (isForGroup && firstRows(aggregate.range).empty()) return {};

  // An aggregate without a slot is not part of the definition; it comes from evaluate() or vnFind, for example.
  if (aggregate.slot < 0 || aggregate.slot >= int(resultsBySlot_.size())) return computeOnDemand(aggregate, rangeOf(aggregate, row), row);

  if (!isForGroup && areTotalsStale_) computeTotals();
  const std::vector<Value>& values = resultsBySlot_[std::size_t(aggregate.slot)].values;
  const std::size_t index = valueIndex(aggregate, row);
  return index < values.size() ? values[index].cell() : Cell();
}

Cell Groups::pageValue(const Aggregate& aggregate, long row) const {
  if (cachedPage_ != rows_.pageRows()) {
    cachedPage_ = rows_.pageRows();
    forgetOnDemandValues();
  }
  if (aggregate.slot < 0) return computeOnDemand(aggregate, cachedPage_, row);

  const PageValueKey key{.slot = aggregate.slot, .row = isCumulative(aggregate) ? row : 0};
  if (const auto cached = pageValues_.find(key); cached != pageValues_.end()) return cached->second;

  const Cell result = computeOnDemand(aggregate, cachedPage_, row);
  pageValues_[key] = result;
  return result;
}

// Accumulates over `rows`; a cumulative sum stops after `row`.
Cell Groups::computeOnDemand(const Aggregate& aggregate, RowSpan rows, long row) const {
  const long end = isCumulative(aggregate) ? std::min(row + 1, rows.end) : rows.end;
  const Reader reader(*this);
  Evaluation evaluation(rows_.vantile(), reader);
  const auto accumulator = makeAccumulator(aggregate);
  for (long index = rows.first; index < end; index++) {
    evaluation.moveTo(index);
    if (!rows_.isBeingDeleted(index)) accumulator->add(evaluation);
  }
  return onDemandValues_.emplace_front(accumulator->value(evaluation)).cell();
}

void Groups::forgetOnDemandValues() const {
  pageValues_.clear();
  onDemandValues_.clear();
}

}  // namespace vn
