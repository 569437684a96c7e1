#include "vantile/rows/arranging/arrange.h"

#include <algorithm>
#include <cstddef>
#include <deque>
#include <memory>
#include <numeric>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/text.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/ownrow.h"
#include "vantile/expr/parser.h"
#include "vantile/expr/rowscan.h"
#include "vantile/rows/arranging/sort.h"
#include "vantile/rows/ordering/radixsort.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/groups.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// The steps below evaluate expressions, in which a function of the host may insert, remove or move rows. The order that a step has
// worked out is then wrong, so it leaves the rows alone and returns false.

// ---- The filter ----

// The filter that the rows in the filter buffer have failed, which is state of the Rows, because the window of a nested report shows those
// of one parent after the other. They are tested again only when the table has another filter than this one.
struct AppliedFilter {
  // This is nullopt after `setFilter`, and holds null if the rows were arranged without a filter.
  std::optional<ExpressionPtr> expression;
};

// Moves the rows that fail the filter to the filter buffer.
bool hideFailingRows(const View& view, const Expression& filter) {
  const long generation = view.rows->generation();

  // The rows that pass come first. Applications can see the order of the filter buffer: the other rows enter it from the last to the first.
  std::vector<unsigned> order(std::size_t(view.rowCount()));
  auto passingEnd = order.begin();
  auto failingStart = order.end();
  Evaluation evaluation(view.vantile(), view);
  forEachRow(filter, evaluation, 0, view.rowCount(),
             [&] { (filter.boolean(evaluation) ? *passingEnd++ : *--failingStart) = unsigned(evaluation.row()); });
  if (view.rows->generation() != generation) return false;
  if (failingStart == order.end()) return true;

  const long passingCount = passingEnd - order.begin();
  Rows& rows = *view.rows;
  rows.reorder(order);
  rows.countMove(Rows::primary, passingCount, rows.count());
  rows.move(Rows::primary, passingCount, rows.count(), Rows::filtered, rows.count(Rows::filtered));
  return true;
}

bool filterRows(const View& view) {
  const ExpressionPtr filter = filterOf(*view.vantile().table);
  Rows& rows = *view.rows;
  AppliedFilter& applied = rows.state.get<AppliedFilter>();

  if (applied.expression != filter && rows.count(Rows::filtered) > 0) {
    rows.countMove(Rows::filtered, 0, rows.count(Rows::filtered));
    rows.move(Rows::filtered, 0, rows.count(Rows::filtered), Rows::primary, rows.count());

    // The filter may refer to groups and other rows, so it needs all rows in their places.
    if (!sortRows(view)) return false;
  }
  if (filter && !hideFailingRows(view, *filter)) return false;
  applied.expression = filter;
  return true;
}

// ---- The group sort ----

void appendRowIndex(std::string& key, long row) {
  for (int shift = 56; shift >= 0; shift -= 8) key += char(row >> shift);
}

// The first row of an innermost group, and the outermost level at which a group starts there.
struct GroupStart {
  long row;
  int level;
};

std::vector<GroupStart> innermostGroupStarts(const Groups& groups) {
  std::vector<GroupStart> starts;
  for (const long row : groups.firstRows(groups.levelCount() - 1)) starts.push_back({row, groups.levelStartingAt(row)});
  return starts;
}

// Returns a key for each innermost group. For every level it holds the sort key of the enclosing group and then that group's first row,
// which keeps the groups apart, and in their old order, if their sort keys are equal.
KeyList innermostGroupKeys(const View& view, std::span<const GroupStart> starts, std::span<const std::vector<SortKey>> sortKeysByLevel) {
  std::deque<RowKeyEncoder> encoders;
  for (const std::vector<SortKey>& keys : sortKeysByLevel) encoders.emplace_back(view, keys);

  std::vector<std::string> keyByLevel(sortKeysByLevel.size());
  KeyList keys;
  for (const auto [firstRow, outermostLevel] : starts) {
    for (std::size_t level = std::size_t(outermostLevel); level < keyByLevel.size(); level++) {
      keyByLevel[level] = encoders[level].keyOf(firstRow);
      appendRowIndex(keyByLevel[level], firstRow);
    }
    keys.add(std::accumulate(keyByLevel.begin(), keyByLevel.end(), std::string()));
  }
  return keys;
}

// Whole groups change places, and the rows within each innermost group keep their order.
bool reorderGroups(const View& view) {
  std::vector<std::vector<SortKey>> sortKeysByLevel;
  for (const auto& group : view.vantile().groups) sortKeysByLevel.push_back(sortKeysOf(group->sort.list));
  if (view.rowCount() == 0 || std::ranges::all_of(sortKeysByLevel, [](const auto& keys) { return keys.empty(); })) return true;

  const long generation = view.rows->generation();
  const std::vector<GroupStart> starts = innermostGroupStarts(view.groups());
  const std::vector<unsigned> groupOrder = sortedOrder(innermostGroupKeys(view, starts, sortKeysByLevel));
  if (view.rows->generation() != generation) return false;

  std::vector<unsigned> rowOrder;
  for (const unsigned group : groupOrder) {
    const long end = group + 1 < starts.size() ? starts[group + 1].row : view.rowCount();
    for (long row = starts[group].row; row < end; row++) rowOrder.push_back(unsigned(row));
  }
  view.rows->reorder(rowOrder);
  return true;
}

// The steps get a view of their own, because in query mode the one that is shown displays the criteria instead of the rows.
struct ArrangedView : View {
  explicit ArrangedView(const View& shown) : View(shown.vantile(), shown.rows) { arguments = shown.arguments; }
};

bool runArrangeSteps(VnInstance& primary, unsigned steps) {
  const ArrangedView view(viewOf(primary));

  // An aggregate can depend on more than the rows, and is computed again even if none of them moves.
  view.rows->invalidateDerivedValues();

  if ((steps & sortStep) && !sortRows(view)) return false;
  if ((steps & filterStep) && !filterRows(view)) return false;
  return !(steps & groupSortStep) || reorderGroups(view);
}

// If there is no filter, rows that arrived hidden stay hidden.
unsigned stepsForNewRows(VnInstance& vantile) {
  const auto& table = primaryVantile(vantile).table;
  return table && filterOf(*table) ? unsigned(allArrangeSteps) : sortStep | groupSortStep;
}

// Returns whether the filter gives the same result for rows that it has already passed. One such as "price > average" would hide more of
// them each time.
bool canFilterAgain(const VnInstance& vantile) {
  const ExpressionPtr filter = vantile.table ? filterOf(*vantile.table) : nullptr;
  return filter && ownRowColumnsReadBy(vantile, *filter);
}

// Unlike `arrangeRows`, this reports the change as a move. `mapping` dates from the order that the listeners know.
void arrangeInPlace(VnInstance& vantile, unsigned steps, const RowMapping& mapping) {
  VnInstance& primary = primaryVantile(vantile);
  if (!primary.table) return;
  callForeign(vantile, [&] { runArrangeSteps(primary, steps); });
  notifyRowsListeners(vantile, [&](RowsListener& listener) { listener.rowsMoved(mapping); });
}

void arrangeInPlace(VnInstance& vantile, unsigned steps) { arrangeInPlace(vantile, steps, RowMapping(*viewOf(vantile).rows)); }

}  // namespace

ExpressionPtr filterOf(const VnTable& table) { return table.filter ? table.filter->expression : nullptr; }

unsigned stepsForLoadedRows(VnInstance& vantile) {
  return canFilterAgain(primaryVantile(vantile)) ? unsigned(allArrangeSteps) : sortStep | groupSortStep;
}

bool arrangeCompleteRows(VnInstance& vantile, unsigned steps) {
  VnInstance& primary = primaryVantile(vantile);
  if (!primary.table) return true;

  // A function of the host may destroy a secondary while the expressions of the primary are evaluated.
  const bool isArranged = callForeign(vantile, [&] { return runArrangeSteps(primary, steps); });
  notifyRowsListeners(vantile, [](RowsListener& listener) { listener.rowsReplaced(); });
  return isArranged;
}

void arrangeReceivedRows(VnInstance& vantile, const RowMapping& mapping) { arrangeInPlace(vantile, stepsForNewRows(vantile), mapping); }

void arrangeChangedRows(VnInstance& vantile, const RowMapping& mapping) {
  const unsigned steps = stepsForLoadedRows(vantile);
  arrangeInPlace(vantile, steps & ~filterStep, mapping);

  // The filter may hide the row into which somebody is typing.
  if ((steps & filterStep) && acceptTextInAllWindows(vantile)) arrangeInPlace(vantile, filterStep | groupSortStep);
}

void arrangeChildRows(VnInstance& child, View& childView, RowSource source) {
  if (!child.table) return;

  const std::shared_ptr<Rows> rows = childView.rows;
  const ArrangedView view(childView);
  sortRows(view);
  const ExpressionPtr filter = filterOf(*child.table);
  AppliedFilter& applied = rows->state.get<AppliedFilter>();
  applied.expression.reset();
  if (filter && (source == RowSource::database || canFilterAgain(child))) {
    hideFailingRows(view, *filter);
    applied.expression = filter;
  }
  reorderGroups(view);
  callForeign(child, [&] { rows->notifyListeners([](RowsListener& listener) { listener.rowsReplaced(); }); });
}

void arrangeAppendedRows(VnInstance& vantile) {
  const VnInstance& primary = primaryVantile(vantile);
  const bool rowsMayMove = filterOf(*primary.table) || !primary.groups.empty();
  if (rowsMayMove)
    arrangeInPlace(vantile, filterStep | groupSortStep);
  else
    notifyRowsListeners(vantile, [](RowsListener& listener) { listener.rowsAppended(); });
}

void sortGroups(VnInstance& vantile) { arrangeInPlace(vantile, groupSortStep); }

bool setSort(VnInstance& vantile, std::string_view text) {
  VnInstance& primary = primaryVantile(vantile);
  if (!primary.table) return false;

  AttributePool attributes;
  auto sortList = parseSort(attributes, text, *makeNameResolver(primary));
  if (!sortList) return false;

  primary.table->sort = std::move(*sortList);
  markDefinitionChanged(primary);
  return true;
}

bool setFilter(VnInstance& vantile, std::string_view text) {
  VnInstance& primary = primaryVantile(vantile);
  if (!primary.table) return false;

  ConditionAttr filter;
  if (!vm::trimSurroundingBlanks(text).empty()) {
    AttributePool attributes;
    filter = ConditionAttr(attributes.intern(AttrKind::condition, std::string(text)));
    if (attributes.compilePending(*makeNameResolver(primary)) == ParseOutcome::failed) {
      const unsigned style = platform::MB_TASKMODAL | platform::MB_ICONEXCLAMATION;
      showMessageBox(primary, message(Message(attributes.firstError())), style, Message::vantile);
      return false;
    }
  }

  primary.table->filter = std::move(filter);
  viewOf(primary).rows->state.get<AppliedFilter>().expression.reset();
  markDefinitionChanged(primary);
  return true;
}

}  // namespace vn
