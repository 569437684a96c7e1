#include "vantile/rows/operations.h"

#include <deque>
#include <numeric>

#include "hostapi/text.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/parser.h"
#include "vantile/expr/rowscan.h"
#include "vantile/rows/hostrows.h"
#include "vantile/rows/ordering/groups.h"
#include "vantile/rows/ordering/sort.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

void appendRow(Rows& rows, std::span<const DbValue> values, unsigned marks = 0) {  // `values` keep the texts meanwhile
  std::vector<Cell> cells;
  for (const DbValue& value : values) cells.push_back(cellOf(value));
  cells.resize(std::size_t(rows.columnCount()));
  rows.append(cells, marks);
}

void appendPlace(std::string& key, long place) {  // the highest byte first, as all keys
  for (int shift = 56; shift >= 0; shift -= 8) key += char(place >> shift);
}

struct Filter {                       // in the state of the owner of the rows: what they went through last
  std::optional<ExpressionPtr> last;  // none: another one has been set
};

void sortRows(const VnInstance& vantile, View& view) {
  const std::vector<SortKey> keys = sortKeysOf(vantile.table->sort);
  if (!keys.empty()) view.rows->reorder(sortedOrder(view, keys));
}

bool callBack(Rows& rows) {  // answers whether there were any
  const long count = rows.count(Rows::filtered);
  rows.move(Rows::filtered, 0, count, Rows::primary, rows.count());
  return count > 0;
}

void dismiss(View& view, const Expression& filter) {
  std::vector<unsigned> order, refused;
  Evaluation at(view.vantile(), view);
  forEachRow(filter, at, 0, view.rowCount(), [&] { (filter.boolean(at) ? order : refused).push_back(unsigned(at.row())); });
  if (refused.empty()) return;
  const long kept = long(order.size());
  order.insert(order.end(), refused.rbegin(), refused.rend());  // they leave from the last to the first
  view.rows->reorder(order);
  view.rows->move(Rows::primary, kept, view.rows->count(), Rows::filtered, view.rows->count(Rows::filtered));
}

void filterRows(VnInstance& vantile, View& view) {
  const ExpressionPtr filter = vantile.table->filter ? vantile.table->filter->expression : nullptr;
  std::optional<ExpressionPtr>& last = vantile.state.get<Filter>().last;
  const bool haveCome = last != filter && callBack(*view.rows);
  if (filter) dismiss(view, *filter);
  last = filter;
  if (haveCome) sortRows(vantile, view);
}

// Whole groups change places; the rows of each keep their order.
void reorderGroups(const VnInstance& vantile, View& view) {
  const int levels = int(vantile.groups.size());
  std::vector<std::vector<SortKey>> keys;
  std::deque<RowKeyEncoder> rowKeys;
  for (const auto& group : vantile.groups) keys.push_back(sortKeysOf(group->sort.list));
  for (const auto& list : keys) rowKeys.emplace_back(view, list);
  if (std::all_of(keys.begin(), keys.end(), [](const auto& list) { return list.empty(); }) || view.rowCount() == 0) return;

  const Groups& groups = view.groups();
  const std::span<const long> innermost = groups.firstRows(levels - 1);
  std::vector<std::string> here(keys.size());  // the keys of the group at each level, and where it began
  KeyList list;
  for (const long first : innermost) {
    for (int level = groups.levelStartingAt(first); level < levels; level++) {
      std::string& key = here[std::size_t(level)];
      key = rowKeys[std::size_t(level)].keyOf(first);
      appendPlace(key, first);
    }
    list.add(std::accumulate(here.begin(), here.end(), std::string()));
  }
  std::vector<unsigned> order;
  for (const unsigned group : sortedOrder(list))
    for (long row = innermost[group], end = group + 1 < innermost.size() ? innermost[group + 1] : view.rowCount(); row < end; row++)
      order.push_back(unsigned(row));
  view.rows->reorder(order);
}

void runSteps(VnInstance& primary, unsigned steps) {
  if (!primary.table) return;
  View view(primary, viewOf(primary).rows);
  view.arguments = viewOf(primary).arguments;
  if (steps & sortStep) sortRows(primary, view);
  if (steps & filterStep) filterRows(primary, view);
  if (steps & groupSortStep) reorderGroups(primary, view);
}

void runStepsAsMove(VnInstance& primary, unsigned steps) {
  const std::shared_ptr<Rows> rows = viewOf(primary).rows;
  const RowMapping mapping(*rows);
  runSteps(primary, steps);
  notifyRowsListeners(primary, [&](RowsListener& listener) { listener.rowsMoved(mapping); });
}

}  // namespace

void notifyRowsListeners(VnInstance& vantile, const std::function<void(RowsListener&)>& notification) {
  const std::shared_ptr<Rows> rows = viewOf(vantile).rows;
  callForeign(vantile, [&] { rows->notifyListeners(notification); });
}

void arrangeRows(VnInstance& vantile, unsigned steps) {
  VnInstance& primary = primaryVantile(vantile);
  if (!primary.table) return;
  runSteps(primary, steps);
  notifyRowsListeners(primary, [](RowsListener& listener) { listener.rowsReplaced(); });
}

void arrangeAppendedRows(VnInstance& vantile) {
  VnInstance& primary = primaryVantile(vantile);
  if (primary.table->filter || !primary.groups.empty()) return runStepsAsMove(primary, filterStep | groupSortStep);
  notifyRowsListeners(primary, [](RowsListener& listener) { listener.rowsAppended(); });
}

void sortGroups(VnInstance& vantile) { runStepsAsMove(primaryVantile(vantile), groupSortStep); }

bool setSort(VnInstance& vantile, std::string_view text) {
  VnInstance& owner = primaryVantile(vantile);
  AttributePool values;
  auto list = owner.table ? parseSort(values, text, *makeNameResolver(owner)) : std::nullopt;
  if (!list) return false;
  owner.table->sort = std::move(*list);
  markDefinitionChanged(owner);
  return true;
}

bool setFilter(VnInstance& vantile, std::string_view text) {
  VnInstance& owner = primaryVantile(vantile);
  if (!owner.table) return false;
  ConditionAttr filter;
  if (!trimSurroundingBlanks(text).empty()) {
    AttributePool values;
    filter = ConditionAttr(values.intern(AttrKind::condition, std::string(text)));
    if (values.compilePending(*makeNameResolver(owner)) == ParseOutcome::failed) {
      showMessageBox(owner, message(Message(values.firstError())), MB_TASKMODAL | MB_ICONEXCLAMATION, Message::vantile);
      return false;
    }
  }
  owner.table->filter = std::move(filter);
  owner.state.get<Filter>().last.reset();
  markDefinitionChanged(owner);
  return true;
}

void loadDataStatement(VnInstance& vantile) {
  if (!vantile.table) return;
  Rows& rows = *viewOf(vantile).rows;
  for (const auto& values : std::exchange(vantile.table->data, {})) appendRow(rows, values);
  arrangeRows(vantile);
}

void discardRows(VnInstance& vantile) {
  viewOf(vantile).rows->clear();
  notifyRowsListeners(vantile, [](RowsListener& watcher) { watcher.rowsReplaced(); });
}

void storeItem(VnInstance& vantile, long row, int column, const DbValue& value) {
  viewOf(vantile).rows->set(row, column, cellOf(value));
  notifyRowsListeners(vantile, [&](RowsListener& watcher) { watcher.cellChanged(row, column); });
}

long insertRow(VnInstance& vantile, long before) {
  const VnInstance& owner = primaryVantile(vantile);
  if (!owner.table) return -1;
  Rows& rows = *viewOf(vantile).rows;
  const long last = rows.count(), place = before >= 0 && before < last ? before : last;
  std::vector<DbValue> values;
  for (const VnColumn& column : owner.table->columns) values.push_back(initialValue(column));
  appendRow(rows, values, Row::isNew);
  rows.move(Rows::primary, last, last + 1, Rows::primary, place);
  notifyRowsListeners(vantile, [&](RowsListener& watcher) { watcher.rowInserted(place); });
  return place;
}

void removeRow(VnInstance& vantile, long row) {
  viewOf(vantile).rows->remove(row);
  notifyRowsListeners(vantile, [&](RowsListener& watcher) { watcher.rowRemoved(row); });
}

}  // namespace vn
