// What was typed into a cell becomes its value, or is refused.
#include "vantile/render/celltext.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/validation.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editwindow.h"

namespace vn {

namespace {

struct Accepting {
  bool isRunning = false;  // who is asked about a text may not accept it once more
};

class SameRows {  // which ones there are, and in which order
 public:
  explicit SameRows(VnInstance& vantile) : vantile_(vantile), rows_(viewOf(vantile).rows), generation_(rows_->generation()) {}
  bool areThere() const { return viewOf(vantile_).rows == rows_ && rows_->generation() == generation_; }

 private:
  VnInstance& vantile_;
  const std::shared_ptr<Rows> rows_;
  const long generation_;
};

bool hasRequiredValue(VnInstance& vantile, const DataCell& cell) {
  if (!requiresValue(*cell.object) || !viewOf(vantile).cells(cell.row)[cell.column].isNull()) return true;
  return reportItemError(vantile, {}, cell.row, cell.column, true) >= acceptAnyway;
}

std::optional<std::string> shownAs(VnInstance& vantile, const DbValue& value) {
  const DataCell cell = currentDataCell(vantile);
  const Cell entered = cellOf(value);
  if (!cell.object || entered.isNull()) return {};
  Evaluation at(vantile, viewOf(vantile), cell.row);
  return itemText(*cell.object, entered, at);
}

bool take(VnInstance& vantile, const DataCell& cell, const std::optional<std::string>& text) {
  enum { accept, refuse, drop };
  const SameRows rows(vantile);
  const ValidatedText entered = validateText(vantile, text, cell.row, cell.column, cell.object);
  if (entered.outcome == ValidatedText::rejected) return false;
  int answer = drop;
  if (entered.outcome == ValidatedText::changed && rows.areThere())
    answer = notify(vantile, itemChanged, cell.row + 1, columnReference(vantile, cell.column),
                    text ? std::string_view(*text) : std::string_view());
  if (answer == refuse) return reportItemError(vantile, shownAs(vantile, entered.value), cell.row, cell.column) == keepOldValue;
  currentCell(vantile).edited = false;
  if (answer != drop && rows.areThere()) storeItem(vantile, cell.row, cell.column, entered.value);
  return true;
}

}  // namespace

bool acceptText(VnInstance& vantile, const std::optional<std::string>& given) {
  const DataCell cell = currentDataCell(vantile);
  Accepting& accepting = vantile.state.get<Accepting>();
  if (!cell.object || accepting.isRunning || viewOf(vantile).rows->row(cell.row).hasFlag(Row::beingDeleted)) return true;
  const bool isChanged = given || currentCell(vantile).edited;
  const auto text = given ? textOrNull(vantile, cell, *given) : isChanged ? enteredText(vantile) : std::nullopt;
  accepting.isRunning = true;
  const bool mayLeave = isChanged ? take(vantile, cell, text) : hasRequiredValue(vantile, cell);
  accepting.isRunning = false;
  return mayLeave;
}

}  // namespace vn
