// The exported functions that search rows, choose the current cell, and work on all rows at once.
#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqrtc80.h"
#include "include/kqvne80.h"
#include "vantile/children/nestedrows.h"
#include "vantile/expr/parser.h"
#include "vantile/host/withvantile.h"
#include "vantile/record/columns.h"
#include "vantile/record/livedocument.h"
#include "vantile/rows/arranging/arrange.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/operations/querymode.h"
#include "vantile/rows/operations/sharerows.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/taborder.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowmessage.h"

using namespace vn;

namespace {

// Applications call vnFind in a loop with the same condition, so the last one is cached.
struct CachedCondition {
  std::string text;
  long definitionVersion = -1;
  ExpressionPtr expression;
};

// Returns null unless the text is a valid boolean expression.
ExpressionPtr compileCondition(VnInstance& vantile, std::string_view text) {
  CachedCondition& cached = vantile.state.get<CachedCondition>();
  if (cached.definitionVersion != definitionVersion(vantile) || cached.text != text) {
    const ParseResult parsed = parseExpression(text, *makeNameResolver(vantile));
    const bool isBoolean = parsed.expression() && parsed.expression()->type() == ResultType::boolean;
    cached = {std::string(text), definitionVersion(vantile), isBoolean ? parsed.expression() : nullptr};
  }
  return cached.expression;
}

// Both numbers count from 1.
struct ItemPosition {
  int row = 0;
  int column = 0;
};

std::vector<int> requiredColumns(const VnInstance& vantile) {
  std::vector<int> columns;
  for (const VnColumnObject* object : vantile.columnObjects())
    if (requiresValue(*object)) columns.push_back(object->column.value);
  std::ranges::sort(columns);
  return columns;
}

std::optional<ItemPosition> findMissingValue(VnInstance& vantile, Rows::Buffer buffer, ItemPosition start) {
  if (isInQueryMode(vantile)) {
    const std::optional<CriteriaCell> cell = findMissingCriterion(vantile, start.column);
    return cell ? std::optional(ItemPosition{int(cell->row) + 1, cell->column}) : std::nullopt;
  }

  const std::vector<int> columns = requiredColumns(vantile);
  const Rows& rows = *viewOf(vantile).rows;
  for (int row = start.row; row <= rows.count(buffer); row++) {
    for (const int column : columns) {
      const bool isBeforeStart = row == start.row && column < start.column;
      if (!isBeforeStart && rows.row(row - 1, buffer).cells()[column].isNull()) return ItemPosition{row, column};
    }
  }
  return std::nullopt;
}

// Returns the first of the fetched rows from `from` to `to` that meets the condition, or 0.
int findFetchedRow(VnInstance& vantile, const Expression& condition, int from, int to) {
  const View& view = viewOf(vantile);
  if (view.rowCount() == 0) return 0;

  const long first = std::clamp(long(from), 1L, view.rowCount());
  const long last = std::clamp(long(to), 1L, view.rowCount());
  const long step = last < first ? -1 : 1;
  Evaluation evaluation(vantile, view);
  for (long row = first; row != last + step; row += step) {
    evaluation.moveTo(row - 1);
    if (condition.boolean(evaluation)) return int(row);
  }
  return 0;
}

}  // namespace

int vnFind(VnWindow window, const char* condition, int from, int to) {
  return withVantile(window, [&](VnInstance& vantile) -> int {
    const ExpressionPtr expression = compileCondition(vantile, condition ? condition : "");
    if (!expression) return VNE_BADARGUMENT;

    // Only a search that goes on behind the fetched rows fetches the rest.
    const bool needsAllRows = from > viewOf(vantile).rowCount() || hasAggregate(*expression);
    if (needsAllRows) fetchRemainingRows(vantile);
    const int found = findFetchedRow(vantile, *expression, from, to);
    const long fetchedCount = viewOf(vantile).rowCount();
    if (found || to <= fetchedCount) return found;

    fetchRemainingRows(vantile);
    return viewOf(vantile).rowCount() > fetchedCount ? findFetchedRow(vantile, *expression, from, to) : 0;
  });
}

int vnFindRequired(VnWindow window, int buffer, int* row, int* column, char** name, VnParam) {
  if (!row || !column) return VNE_BADARGUMENT;
  return withVantile(window, [&](VnInstance& vantile) {
    // Deleted rows need no values, so any buffer but the filter buffer means the primary one.
    const Rows::Buffer searched = buffer == VNB_FILTERED ? Rows::filtered : Rows::primary;
    const auto missing = findMissingValue(vantile, searched, {std::max(*row, 1), *column});
    *row = missing ? missing->row : 0;
    *column = missing ? missing->column : 0;
    if (name) *name = missing ? strdup(columnAt(vantile, missing->column)->name.c_str()) : nullptr;
  });
}

int vnCanChangeQryMode(VnWindow window) {
  return withVantile(window, [](VnInstance& vantile) { return int(!isNestedReport(vantile) && canChangeQueryMode(vantile)); }) > 0;
}

// The breaks and totals are recomputed when they are read next, so only the order of the groups is left to do.
int vnGroupCalc(VnWindow window) { return withVantile(window, sortGroups); }

int vnGetCurrentRowCol(VnWindow window, int* row, int* column) {
  return withVantile(window, [&](VnInstance&) {
    if (row) *row = int(Window(window).sendMessage(VNM_GETROW));
    if (column) *column = int(Window(window).sendMessage(VNM_GETCOLUMN));
  });
}

int vnSetCurrentRowCol(VnWindow window, int row, int column) {
  return withVantile(window, [&](VnInstance& vantile) {
    if (row < 1 || row > viewOf(vantile).rowCount()) return VNE_BADROW;
    if (liveDocumentOf(vantile)) return sendToWindow(vantile, RTCM_SETROWCOLUMN, column, row) > 0 ? VN_OK : VNE_FAILED;

    VnColumnObject* const object = findTabStop(vantile, row - 1L, column);
    if (!object || !moveToCell(vantile, {row - 1L, object})) return VNE_FAILED;

    confirmCellOfOwner(vantile);

    // While cells are selected, nothing can be typed into the current one.
    deselectCells(vantile);

    // The call does not scroll, except that a window which is lower than a row always displays the current one.
    if (isRowTallerThanWindow(vantile)) performNavigation(vantile, NavigationAction::ensureVisible);
    return VN_OK;
  });
}

int vnSetDetailHeight(VnWindow window, int first, int last, int height) {
  return withVantile(window, [&](VnInstance& vantile) {
    View& view = viewOf(vantile);
    if (first < 1 || last > view.rowCount()) return VNE_BADROW;
    if (height < 0) return VNE_FAILED;

    for (long row = first; row <= last; row++) view.setCustomHeight(row - 1, height);
    refresh(vantile, Effects::layout);
    return VN_OK;
  });
}

int vnShareData(VnWindow primary, VnWindow secondary) {
  return withVantile(primary, [&](VnInstance& vantile) {
    VnInstance* const other = instanceOf(Window(secondary));
    if (!other) return VNE_BADWINDOW;
    if (isNestedReport(primaryVantile(vantile))) return VNE_BADARGUMENT;

    return callForeign(vantile, [&] { return shareRows(vantile, *other); });
  });
}

int vnShareDataOff(VnWindow window) {
  return withVantile(window, [](VnInstance& vantile) { callForeign(vantile, [&] { stopSharingRows(vantile); }); });
}

int vnClearOriginalValues(VnWindow window) { return withVantile(window, acceptAllChanges); }
