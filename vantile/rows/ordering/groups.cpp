#include "vantile/rows/ordering/groups.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "vantile/expr/aggregateslots.h"
#include "vantile/expr/rowscan.h"
#include "vantile/record/columns.h"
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

  // Returns whether any aggregate examined so far calls isselected().
  bool hasSeenSelection() const { return hasSeenSelection_; }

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

    if (expression.code() == OpCode::isSelected) hasSeenSelection_ = true;
    entry->second = expression.aggregate ? passes + 1 : passes;
    return entry->second;
  }

  const VnInstance& vantile_;
  std::map<const Expression*, int> passesByExpression_;
  int depth_ = 0;
  bool hasSeenSelection_ = false;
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

void addColumnsReadBy(std::vector<int>& columns, const Expression& expression) {
  for (const int column : columnsReadBy(expression)) columns.push_back(column);
}

// Returns a cell that no longer points into an accumulator or an evaluation.
Cell withOwnedText(const Cell& value, std::forward_list<std::string>& storage) {
  const std::string_view text = value.text();
  return isNull(text) ? value : Cell::text(storage.emplace_front(text));
}

bool isCumulative(const Aggregate& aggregate) { return aggregate.code == OpCode::cumulativeSum; }

}  // namespace

// Reads the view's rows, but takes aggregates from the Groups object under construction. Asking the view would construct another one.
struct Groups::Reader : CellReader {
  const Groups& groups;

  explicit Reader(const Groups& groups) : groups(groups) {}
  const View& view() const { return groups.view_; }

  long rowCount() const override { return view().rowCount(); }
  // The qualified name avoids a second virtual call for each cell.
  const Cell* cells(long row) const override { return view().View::cells(row); }
  const Cell& originalCell(long row, int column) const override { return view().originalCell(row, column); }
  Cell aggregateValue(const Aggregate& aggregate, long row) const override { return groups.value(aggregate, row); }
  Cell retrievalArgument(int index) const override { return view().retrievalArgument(index); }
  bool isNew(long row) const override { return view().isNew(row); }
  bool isModified(long row) const override { return view().isModified(row); }
  long version() const override { return view().version(); }
};

Groups::Groups(const View& view) : view_(view), rowCount_(view.rowCount()), firstRowsByLevel_(view.vantile().groups.size()) {
  if (levelCount() > 0 && rowCount_ > 0) findBreaks();
  computeAggregates();
}

void Groups::findBreaks() {
  const std::vector<BreakKey> keys = breakKeysOf(view_.vantile());
  std::vector<int> prefetchedColumns;
  for (const BreakKey& by : keys) addColumnsReadBy(prefetchedColumns, *by.key.value);

  breakLevelByRow_.assign(std::size_t(rowCount_), std::uint16_t(levelCount()));
  breakLevelByRow_[0] = 0;
  const Reader reader(*this);
  Evaluation evaluation(view_.vantile(), reader);
  forEachRow(prefetchedColumns, evaluation, 1, rowCount_, [&] {
    for (const BreakKey& by : keys) {
      if (equalsPreviousRow(by, evaluation)) continue;
      breakLevelByRow_[std::size_t(evaluation.row())] = std::uint16_t(by.level);
      break;
    }
  });

  for (long row = 0; row < rowCount_; row++)
    for (int level = levelStartingAt(row); level < levelCount(); level++) firstRowsByLevel_[std::size_t(level)].push_back(row);
}

// Computes the aggregates "for all" and "for group" in as few passes over the rows as their dependencies allow.
void Groups::computeAggregates() {
  for (auto& aggregate : assignAggregateSlots(view_.vantile())) resultsBySlot_.push_back({std::move(aggregate)});

  PassPlanner planner(view_.vantile());
  std::map<int, std::vector<AggregateValues*>> resultsByPass;
  for (AggregateValues& result : resultsBySlot_) {
    const int range = result.aggregate->range;
    if (range == Aggregate::allRows || (range >= 0 && range < levelCount()))
      resultsByPass[planner.passOf(*result.aggregate)].push_back(&result);
  }

  for (const auto& [pass, results] : resultsByPass) accumulate(results);
  dependsOnSelection_ = planner.hasSeenSelection();
}

// Makes one pass over the rows, with one accumulator for each aggregate, which starts again at each break of the aggregate's group.
void Groups::accumulate(std::span<AggregateValues* const> results) {
  std::vector<int> prefetchedColumns;
  std::vector<std::unique_ptr<Accumulator>> accumulators;
  for (const AggregateValues* result : results) {
    accumulators.push_back(makeAccumulator(*result->aggregate));
    forEachChild(*result->aggregate, [&](const Expression& child) { addColumnsReadBy(prefetchedColumns, child); });
  }

  const Reader reader(*this);
  Evaluation evaluation(view_.vantile(), reader);
  const auto recordValue = [&](std::size_t i) { results[i]->values.push_back(withOwnedText(accumulators[i]->value(evaluation), texts_)); };

  forEachRow(prefetchedColumns, evaluation, 0, rowCount_, [&] {
    const long row = evaluation.row();
    const int breakLevel = levelStartingAt(row);
    for (std::size_t i = 0; i < results.size(); i++) {
      const Aggregate& aggregate = *results[i]->aggregate;
      if (row > 0 && breakLevel <= aggregate.range) {
        if (!isCumulative(aggregate)) recordValue(i);
        accumulators[i] = makeAccumulator(aggregate);
        // Taking the value may have moved the evaluation.
        evaluation.moveTo(row);
      }
      if (!view_.isBeingDeleted(row)) accumulators[i]->add(evaluation);
      if (isCumulative(aggregate)) recordValue(i);
    }
  });

  for (std::size_t i = 0; i < results.size(); i++)
    if (!isCumulative(*results[i]->aggregate)) recordValue(i);
}

bool Groups::hasCurrentAggregates() const {
  return std::ranges::equal(assignAggregateSlots(view_.vantile()), resultsBySlot_, {}, {}, &AggregateValues::aggregate);
}

std::size_t Groups::groupIndex(int level, long row) const {
  const std::span<const long> starts = firstRows(level);
  return std::size_t(std::ranges::upper_bound(starts, row) - starts.begin()) - 1;
}

RowSpan Groups::rangeOf(const Aggregate& aggregate, long row) const {
  if (aggregate.range == Aggregate::allRows) return {0, rowCount_};
  const std::span<const long> starts = firstRows(aggregate.range);
  const std::size_t group = groupIndex(aggregate.range, row);
  return {starts[group], group + 1 < starts.size() ? starts[group + 1] : rowCount_};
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

  const std::vector<Cell>& values = resultsBySlot_[std::size_t(aggregate.slot)].values;
  std::size_t index = 0;
  if (isCumulative(aggregate))
    index = std::size_t(row);
  else if (isForGroup)
    index = groupIndex(aggregate.range, row);
  return index < values.size() ? values[index] : Cell();
}

Cell Groups::pageValue(const Aggregate& aggregate, long row) const {
  if (cachedPage_ != view_.pageRows()) {
    cachedPage_ = view_.pageRows();
    pageValues_.clear();
    onDemandTexts_.clear();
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
  Evaluation evaluation(view_.vantile(), reader);
  const auto accumulator = makeAccumulator(aggregate);
  for (long index = rows.first; index < end; index++) {
    evaluation.moveTo(index);
    if (!view_.isBeingDeleted(index)) accumulator->add(evaluation);
  }
  return withOwnedText(accumulator->value(evaluation), onDemandTexts_);
}

RowSpan rowsOfGroup(const View& view, int level, long row) {
  const Groups& groups = view.groups();
  if (groups.levelCount() == 0) return {0, view.rowCount()};

  const std::span<const long> starts = groups.firstRows(std::min(level, groups.levelCount() - 1));
  const auto next = std::ranges::upper_bound(starts, row);
  if (next == starts.begin()) return {};
  return {next[-1], next == starts.end() ? view.rowCount() : *next};
}

}  // namespace vn
