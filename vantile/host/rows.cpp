// Rows: found, moved, made current.
#include "include/kqvne80.h"
#include "vantile/expr/parser.h"
#include "vantile/expr/rowscan.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/validation.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/taborder.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/scrolling/refresh.h"

using namespace vn;

namespace {

struct Search {  // kept for the next one: people look for the same thing again and again
  std::string text;
  long version = -1;
  ExpressionPtr condition;
};

const ExpressionPtr& conditionOf(VnInstance& vantile, std::string_view text) {  // null: it is none
  Search& last = vantile.state.get<Search>();
  if (last.version != definitionVersion(vantile) || last.text != text) {
    const ParseResult parsed = parseExpression(text, *makeNameResolver(vantile));
    const bool isCondition = parsed.expression() && parsed.expression()->type() == ResultType::boolean;
    last = {std::string(text), definitionVersion(vantile), isCondition ? parsed.expression() : nullptr};
  }
  return last.condition;
}

}  // namespace

int vnFind(VnWindow window, const char* condition, int from, int to) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    const ExpressionPtr expression = conditionOf(vantile, condition ? condition : "");
    if (!expression) return -5;
    const View& view = viewOf(vantile);
    const auto inside = [&](long row) { return std::clamp(row, 1L, view.rowCount()) - 1; };
    if (view.rowCount() == 0) return 0;
    const long first = inside(from), last = inside(to), step = last < first ? -1 : 1;
    Evaluation at(vantile, view);
    for (long row = first; row != last + step; row += step) {
      at.moveTo(row);
      if (expression->boolean(at)) return row + 1;
    }
    return 0;
  }));
}

int vnFindRequired(VnWindow window, int buffer, int* row, int* column, char** name, VnParam) {
  if (!row || !column) return -5;
  return int(enterVantile(Window(window), [&](VnInstance& vantile) {
    std::vector<int> required;
    for (const VnColumnObject* object : vantile.columnObjects())
      if (requiresValue(*object)) required.push_back(object->column.value);
    std::ranges::sort(required);
    const Rows& rows = *viewOf(vantile).rows;
    const auto from = buffer == Rows::filtered ? Rows::filtered : Rows::primary;
    const int first = std::max(*row, 1), firstColumn = *column;
    *row = *column = 0;
    if (name) *name = nullptr;
    for (long each = first; each <= rows.count(from); each++)
      for (const int number : required) {
        if ((each == first && number < firstColumn) || !rows.row(each - 1, from).cells()[number].isNull()) continue;
        *row = int(each);
        *column = number;
        if (name) *name = strdup(vantile.table->columns[std::size_t(number) - 1].name.c_str());
        return;
      }
  }));
}

int vnGroupCalc(VnWindow window) {
  return int(enterVantile(Window(window), [](VnInstance& vantile) { refresh(vantile, Effects::layout); }));
}

int vnGetCurrentRowCol(VnWindow window, int* row, int* column) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) {
    if (row) *row = int(currentRow(vantile) + 1);
    if (column) *column = currentCell(vantile).column();
  }));
}

int vnSetCurrentRowCol(VnWindow window, int row, int column) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    VnColumnObject* const object = findTabStop(vantile, row - 1L, column);
    const bool isThere = row >= 1 && row <= viewOf(vantile).rowCount() && object;
    return isThere && moveToCell(vantile, {row - 1L, object}) ? 0 : -1;
  }));
}

int vnSetDetailHeight(VnWindow window, int first, int last, int height) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    View& view = viewOf(vantile);
    if (first < 1 || last > view.rowCount() || height < 0) return -1;
    for (long row = first; row <= last; row++) view.setCustomHeight(row - 1, height);
    refresh(vantile, Effects::layout);
    return 0;
  }));
}

int vnShareData(VnWindow owner, VnWindow other) {
  return int(enterVantile(Window(owner), [&](VnInstance& vantile) -> Param {
    VnInstance* const secondary = instanceOf(Window(other));
    return secondary ? callForeign(vantile, [&] { return shareRows(vantile, *secondary); }) : -5;
  }));
}

int vnShareDataOff(VnWindow window) {
  return int(enterVantile(Window(window), [](VnInstance& vantile) { callForeign(vantile, [&] { stopSharingRows(vantile); }); }));
}

int vnClearOriginalValues(VnWindow window) {
  return int(enterVantile(Window(window), [](VnInstance& vantile) { viewOf(vantile).rows->acceptChanges(); }));
}
