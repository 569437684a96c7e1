#include "vantile/rows/ordering/groups.h"

#include "vantile/expr/aggregateslots.h"
#include "vantile/expr/rowscan.h"
#include "vantile/rows/ordering/accumulators.h"
#include "vantile/rows/ordering/sortkey.h"

namespace vn {

namespace {

class Passes {  // in which pass over the rows an expression can be evaluated: behind all sums that it needs, through computed fields too
 public:
  explicit Passes(const VnInstance& vantile) : vantile_(vantile) {}
  bool readSelection = false;

  int of(const Aggregate& aggregate) {
    int pass = 0;
    forEachChild(aggregate, [&](const Expression& child) { pass = std::max(pass, of(child)); });
    return pass;
  }

 private:
  const VnInstance& vantile_;
  std::map<const Expression*, int> known_;
  int depth_ = 0;

  int of(const Expression& expression) {
    const auto [place, isNew] = known_.try_emplace(&expression);  // while it is open too: fields can name each other in a circle
    if (!isNew || depth_ == maxExpressionDepth) return place->second;
    depth_++;
    int pass = 0;
    forEachChild(expression, [&](const Expression& child) { pass = std::max(pass, of(child)); });
    if (expression.kind() == NodeKind::computedField)
      if (const auto field = computedFieldExpression(vantile_, expression.name)) pass = std::max(pass, of(*field));
    if (expression.code() == OpCode::isSelected) readSelection = true;
    depth_--;
    return place->second = pass + (expression.aggregate != nullptr);
  }
};

void addColumns(std::vector<int>& columns, const Expression& expression) {
  for (const int column : columnsReadBy(expression)) columns.push_back(column);
}

bool isSame(const SortKey& by, Evaluation& at) {  // in this row and the one before
  const long row = at.row();
  const Cell *cells = at.rows().cells(row), *former = at.rows().cells(row - 1);
  if (by.column && cells && former) {
    const VnValueType type = at.vantile().table->columns[std::size_t(by.column) - 1].type.type;
    if (cellsEqual(cells[by.column], former[by.column], type)) return true;
    if (by.value->type() == ResultType::text) return false;
  }
  std::string keys[2];
  for (const int back : {1, 0}) {
    at.moveTo(row - back);
    appendSortKey(keys[back], by, at);
  }
  return keys[0] == keys[1];
}

Cell kept(const Cell& value, std::forward_list<std::string>& texts) {
  const std::string_view text = value.text();
  return isNull(text) ? value : Cell::text(texts.emplace_front(text));
}

}  // namespace

struct Groups::Reader : CellReader {  // the rows with as many sums as there are already
  const Groups& groups;
  explicit Reader(const Groups& groups) : groups(groups) {}
  const View& view() const { return groups.view_; }
  long rowCount() const override { return view().rowCount(); }
  const Cell* cells(long row) const override { return view().View::cells(row); }
  const Cell& originalCell(long row, int column) const override { return view().originalCell(row, column); }
  Cell aggregateValue(const Aggregate& aggregate, long row) const override { return groups.value(aggregate, row); }
  Cell retrievalArgument(int index) const override { return view().retrievalArgument(index); }
  bool isNew(long row) const override { return view().isNew(row); }
  bool isModified(long row) const override { return view().isModified(row); }
};

Groups::Groups(const View& view) : view_(view), count_(view.rowCount()), starts_(view.vantile().groups.size()) {
  if (!starts_.empty() && count_) findBreaks();
  Passes passes(view.vantile());
  std::map<int, std::vector<Sum*>> byPass;
  for (auto& aggregate : assignAggregateSlots(view.vantile())) sums_.push_back({std::move(aggregate)});
  for (Sum& sum : sums_)
    if (sum.aggregate->range >= Aggregate::allRows && sum.aggregate->range < levelCount())
      byPass[passes.of(*sum.aggregate)].push_back(&sum);
  for (const auto& [pass, sums] : byPass) addUp(sums);
  readSelection_ = passes.readSelection;
}

void Groups::findBreaks() {
  const auto& groups = view_.vantile().groups;
  std::vector<std::pair<SortKey, int>> by;  // with its level
  std::vector<int> columns;
  for (int level = 0; level < levelCount(); level++)
    for (const AnyAttr& key : groups[std::size_t(level)]->by.keys)
      if (key && key->expression) {
        by.emplace_back(SortKey{key->expression}, level);
        addColumns(columns, *key->expression);
      }
  breaks_.assign(std::size_t(count_), std::uint16_t(levelCount()));
  breaks_[0] = 0;
  const Reader reader(*this);
  Evaluation at(view_.vantile(), reader);
  forEachRow(columns, at, 1, count_, [&] {
    const long row = at.row();
    for (const auto& [key, level] : by)
      if (!isSame(key, at)) {
        breaks_[std::size_t(row)] = std::uint16_t(level);
        break;
      }
  });
  for (long row = 0; row < count_; row++)
    for (int level = levelStartingAt(row); level < levelCount(); level++) starts_[std::size_t(level)].push_back(row);
}

void Groups::addUp(std::span<Sum* const> sums) {
  std::vector<int> columns;
  std::vector<std::unique_ptr<Accumulator>> open;
  for (const Sum* sum : sums) {
    open.push_back(makeAccumulator(*sum->aggregate));
    forEachChild(*sum->aggregate, [&](const Expression& child) { addColumns(columns, child); });
  }
  const Reader reader(*this);
  Evaluation at(view_.vantile(), reader);
  const auto close = [&](std::size_t i) { sums[i]->values.push_back(kept(open[i]->value(at), texts_)); };
  forEachRow(columns, at, 0, count_, [&] {
    const long row = at.row();
    const int begins = levelStartingAt(row);
    for (std::size_t i = 0; i < sums.size(); i++) {
      const Aggregate& aggregate = *sums[i]->aggregate;
      if (begins <= aggregate.range && row > 0) {
        if (aggregate.code != OpCode::cumulativeSum) close(i);
        open[i] = makeAccumulator(aggregate);
        at.moveTo(row);
      }
      if (!view_.isBeingDeleted(row)) open[i]->add(at);
      if (aggregate.code == OpCode::cumulativeSum) close(i);
    }
  });
  for (std::size_t i = 0; i < sums.size(); i++)
    if (sums[i]->aggregate->code != OpCode::cumulativeSum) close(i);
}

std::size_t Groups::groupOf(int level, long row) const {
  const auto& starts = starts_[std::size_t(level)];
  return std::size_t(std::upper_bound(starts.begin(), starts.end(), row) - starts.begin()) - 1;
}

Groups::Range Groups::rangeOf(const Aggregate& aggregate, long row) const {
  if (aggregate.range == Aggregate::pageRows) return view_.pageRows();
  if (aggregate.range == Aggregate::allRows) return {0, count_};
  const std::span<const long> starts = this->firstRows(aggregate.range);
  const std::size_t group = groupOf(aggregate.range, row);
  return {starts[group], group + 1 < starts.size() ? starts[group + 1] : count_};
}

Cell Groups::value(const Aggregate& aggregate, long row) const {
  const int range = aggregate.range;
  const bool isInGroup = range >= 0 && range < levelCount() && row >= 0 && row < count_;
  if (range == Aggregate::objectRows || (range >= 0 && !isInGroup)) return {};
  if (range == Aggregate::pageRows) return valueOnPage(aggregate, row);
  if (aggregate.slot < 0 || aggregate.slot >= int(sums_.size())) return valueOver(aggregate, rangeOf(aggregate, row), row);
  const auto& values = sums_[std::size_t(aggregate.slot)].values;
  const std::size_t place = aggregate.code == OpCode::cumulativeSum ? std::size_t(row) : isInGroup ? groupOf(range, row) : 0;
  return place < values.size() ? values[place] : Cell();
}

Cell Groups::valueOnPage(const Aggregate& aggregate, long row) const {
  if (page_ != view_.pageRows()) {
    page_ = view_.pageRows();
    onPage_.clear();
    pageTexts_.clear();
  }
  if (aggregate.slot < 0 || aggregate.code == OpCode::cumulativeSum) return valueOver(aggregate, page_, row);
  const auto known = onPage_.find(aggregate.slot);
  return known != onPage_.end() ? known->second : onPage_[aggregate.slot] = valueOver(aggregate, page_, row);
}

Cell Groups::valueOver(const Aggregate& aggregate, Range rows, long row) const {
  const auto [first, end] = rows;
  const Reader reader(*this);
  Evaluation at(view_.vantile(), reader);
  const auto accumulator = makeAccumulator(aggregate);
  for (at.moveTo(first); at.row() < (aggregate.code == OpCode::cumulativeSum ? std::min(row + 1, end) : end); at.moveTo(at.row() + 1))
    if (!view_.isBeingDeleted(at.row())) accumulator->add(at);
  return kept(accumulator->value(at), pageTexts_);
}

}  // namespace vn
