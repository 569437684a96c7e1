// The Popup of the edit style "ddvn". Its window is that of the column's list, which is shown and hidden but never destroyed here.
#include <algorithm>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <variant>

#include "hostapi/formats/copiedtext.h"
#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/children/child.h"
#include "vantile/children/lookup.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/render/texts/listedtext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/editing/popup.h"
#include "vantile/window/editing/popups.h"
#include "vantile/window/embedded/childwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// The window does not hide itself after a choice, because dropdown.cpp decides when a list closes.
constexpr unsigned basicListStyle = VNS_BORDER | VNS_LIVESCROLL | VNS_DROPDOWNCHILD | VNS_STAYOPEN;
constexpr unsigned scrollBarStyles = VNS_VSCROLL | VNS_HSCROLL | VNS_SPLITSCROLL;

unsigned scrollBarStyleOf(const VnDropDownVantile& style) {
  unsigned bits = 0;
  if (style.vScrollBar) bits |= VNS_VSCROLL;
  if (style.hScrollBar) bits |= VNS_HSCROLL;
  if (style.hSplitScroll) bits |= VNS_HSCROLL | VNS_SPLITSCROLL;
  return bits;
}

std::optional<long> listRowAt(Window window, Point point) {
  std::optional<long> row;
  enterVantile(window, [&](VnInstance& list) {
    const HitResult hit = hitTest(list, point);
    if (hit.band == &list.detail && hit.row < viewOf(list).rowCount() && window.getClientRect().ptInRect(point)) row = hit.row;
  });
  return row;
}

// Makes `row` the only selected row of the list and scrolls to it. Without a row nothing is selected, and the list is at its beginning.
void goToListRow(VnInstance& list, std::optional<long> row) {
  performNavigation(list, NavigationAction::toRow, row.value_or(0) + 1);
  viewOf(list).clearSelection();
  if (row && row == currentRow(list)) viewOf(list).select(*row, /*on=*/true);
  windowOf(list).invalidateRect();
}

// Returns the list row that stands for an item of the parent. The item must exist.
std::optional<long> listRowOfItem(VnInstance& parent, const Lookup& lookup, long row, int column) {
  const Cell& item = viewOf(parent).cells(row)[column];
  if (!isInQueryMode(parent)) return lookup.data.rowOfValue(item, columnAt(parent, column)->type.type);

  // Criteria are texts in every column. An empty one stands for the list's null row only if the user has just chosen that row.
  const std::optional<long> found = lookup.data.rowOfText(textOfCriterion(item.text()));
  return !item.text().empty() || found == editorOf(parent).list.chosenEntry ? found : std::nullopt;
}

// ---- The current row of a list ----

// What the current row of a list was last derived from. It lives in the state of the list.
struct DerivedListRow {
  std::optional<long> listRow{};
  long listGeneration = 0;
  long parentRow = noRow;
  long parentVersion = 0;

  bool operator==(const DerivedListRow&) const = default;
};

// The application finds the chosen row by these requests, and the other values of the choice in that row.
constexpr unsigned currentRowRequests[] = {
    VNM_GETROW,        VNM_GETSELECTEDROW, VNM_ISSELECTED,     VNM_SELECTROW,       VNM_DELETEROW,      VNM_SCROLLTOROW,
    VNM_SCROLLNEXTROW, VNM_SCROLLPRIORROW, VNM_SCROLLNEXTPAGE, VNM_SCROLLPRIORPAGE, VNM_SCROLLFIRSTROW, VNM_SCROLLLASTROW,
};

// A deletion names its row unless lParam is 0. It must not cost a search, because a program may empty a list row by row.
bool concernsCurrentRow(unsigned message, Param lParam) {
  return std::ranges::find(currentRowRequests, message) != std::end(currentRowRequests) && (message != VNM_DELETEROW || lParam == 0);
}

// Returns the list row that the parent's current row displays, or that the text being typed there stands for.
std::optional<long> shownListRow(VnInstance& parent, const Lookup& lookup, const VnColumnObject& column) {
  const CellPosition current = currentCell(parent);
  const std::shared_ptr<Popup> popup = current.object == &column ? makeVantilePopup(parent) : nullptr;
  if (popup) return findShownEntry(parent, *popup);

  const long row = current.firstRowOfLine() + column.rowInDetail - 1;
  const bool exists = current.row != noRow && row < viewOf(parent).rowCount();
  return exists ? listRowOfItem(parent, lookup, row, column.column.value) : std::nullopt;
}

// Unless the user is choosing in the open list, its current row follows the parent's, until the application moves it. That is made up for
// only when somebody asks, so that neither typing nor moving through the rows depends on the size of the lists.
void followParent(VnInstance& parent, VnInstance& list) {
  const auto* const column = cast<VnColumnObject>(&childLinkOf(list)->shownBy);
  const Lookup* const lookup = column ? lookupOf(*column) : nullptr;
  if (!lookup || (dropDownWindowOf(parent) == windowOf(list) && isHighlightInUse(parent))) return;

  const DerivedListRow derived{.listRow = shownListRow(parent, *lookup, *column),
                               .listGeneration = viewOf(list).displayedRows()->generation(),
                               .parentRow = currentRow(parent),
                               .parentVersion = viewOf(parent).version()};
  if (std::exchange(list.state.get<DerivedListRow>(), derived) != derived) goToListRow(list, derived.listRow);
}

// A press highlights its row here, because the list's own handling ignores a row that is current already.
Param listVantileProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (concernsCurrentRow(message, lParam)) {
    enterVantile(window.getParent(), [&](VnInstance& parent) {
      callForeign(parent, [&] { enterVantile(window, [&](VnInstance& list) { followParent(parent, list); }); });
    });
  }

  const bool isPress = message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK;
  if (const std::optional<long> row = isPress ? listRowAt(window, pointOf(lParam)) : std::nullopt) {
    enterVantile(window.getParent(), [&](VnInstance& parent) {
      if (dropDownWindowOf(parent) == window) highlightPointedEntry(parent, *row);
    });
  }

  // In a list, the second of two quick clicks chooses like any other.
  return vnWinProc(window.id(), isPress ? unsigned(WM_LBUTTONDOWN) : message, wParam, lParam);
}

// Foreign code may destroy the list at any time. The popup then has no entries.
class VantilePopup : public Popup {
 public:
  VantilePopup(VnInstance& parent, const Lookup& lookup) : parent_(parent), lookup_(lookup), listLifetime_(lifetimeOf(lookup.list)) {}

  bool isOutdated() override {
    const CellPosition cell = currentCell(parent_);
    const auto* const style = cell.style<VnDropDownVantile>();
    if (!hasList() || !style || lookupOf(*cell.object) != &lookup_) return true;
    return (windowStyleOf(lookup_.list) & scrollBarStyles) != scrollBarStyleOf(*style);
  }

  long count() const override { return hasList() ? viewOf(lookup_.list).rowCount() : 0; }
  std::string text(long entry) const override { return hasList() ? lookup_.display.text(entry) : ""; }

  std::string value(long entry) const override {
    const CellPosition cell = currentCell(parent_);
    if (!hasList() || !cell.object) return {};

    // Of a datetime, a column of dates or of times takes the part that it can hold.
    const VnValueType itemType = valueTypeOf(parent_, cell);
    const VnValueType dataType = lookup_.data.type();
    const Cell data = lookup_.data.value(entry);
    if (data.isNull()) return std::string(nullValueText);
    return rawText(data, dataType == VnValueType::dateTime && isDateTimeType(itemType) ? itemType : dataType);
  }

  std::optional<long> findText(const std::string& text) const override {
    if (!hasList()) return std::nullopt;

    if (const std::optional<long> row = findListedText(text)) return row;
    const std::optional<std::string> known = textToFindInList(text);
    return known ? lookup_.display.rowOfText(lookup_.listedText(*known)) : std::nullopt;
  }

  std::optional<long> findCurrentItem() const override {
    const CellPosition cell = currentCell(parent_);
    if (!hasList() || !cell.object) return std::nullopt;

    return listRowOfItem(parent_, lookup_, cell.row, cell.column());
  }

  Size sizeFor(int cellWidth) const override {
    const CellPosition cell = currentCell(parent_);
    const auto* const style = cell.style<VnDropDownVantile>();
    if (!hasList() || !style) return {};

    const int width = style->percentWidth > 0 ? int(long(cellWidth) * style->percentWidth / 100) : cellWidth;
    const int height = style->lines > 0 ? heightOfRows(style->lines) : defaultHeight(cell);
    return {width, height + 2 * getSystemMetrics(SM_CYBORDER)};
  }

  void open(const Rect& rect) override {
    const CellPosition cell = currentCell(parent_);
    const auto* const style = cell.style<VnDropDownVantile>();
    if (!style) return;

    const unsigned scrollBars = scrollBarStyleOf(*style);
    window_ = listWindowOf(*cell.object);
    inList([&](VnInstance& list) {
      const unsigned bits = windowStyleOf(list);
      if ((bits & scrollBarStyles) != scrollBars) vnStyleChange(window_.id(), (bits & ~scrollBarStyles) | scrollBars);
    });
    moveTo(rect);
  }

  void moveTo(const Rect& rect) override {
    callForeign(parent_, [&] { window_.moveWindow(rect.left, rect.top, rect.width(), rect.height()); });
  }

  // The pointer may have left the highlight on a row that was not chosen.
  void close() override {
    if (hasList()) lookup_.list.state.get<DerivedListRow>() = {};
    callForeign(parent_, [&] {
      window_.sendMessage(WM_CANCELMODE);
      window_.showWindow(SW_HIDE);
    });
  }

  Window window() const override { return window_; }

  std::optional<long> highlighted() const override {
    const long row = hasList() ? currentRow(lookup_.list) : noRow;
    return row != noRow && viewOf(lookup_.list).isSelected(row) ? std::optional(row) : std::nullopt;
  }

  void highlight(std::optional<long> entry) override {
    if (entry && entry == highlighted() && window_.isWindowVisible()) return;

    inList([&](VnInstance& list) { goToListRow(list, entry); });
  }

  void removeHighlight() override {
    inList([](VnInstance& list) {
      viewOf(list).clearSelection();
      windowOf(list).invalidateRect();
    });
  }

 private:
  bool hasList() const { return !listLifetime_.expired(); }

  // Returns the first row for which the list shows this number or date. Read as a value, 05.03.2025 can be another date.
  std::optional<long> findListedText(const std::string& text) const {
    const long rowsToCompare = !text.empty() && objectWithFormat(lookup_) ? count() : 0;
    const std::string typed = vm::withOrdinaryBlanks(text);
    Evaluation evaluation(lookup_.list, viewOf(lookup_.list));
    for (long row = 0; row < rowsToCompare; row++) {
      evaluation.moveTo(row);
      if (vm::withOrdinaryBlanks(listedText(lookup_, evaluation)) == typed) return row;
    }
    return std::nullopt;
  }

  std::optional<std::string> textToFindInList(const std::string& text) const {
    const CellPosition cell = currentCell(parent_);
    if (!cell.object) return text;

    Evaluation evaluation(parent_, viewOf(parent_), cell.row);
    return textToFind(*cell.object, lookup_, text, evaluation);
  }

  template <class Work>
  void inList(Work work) {
    callForeign(parent_, [&] { enterVantile(window_, work); });
  }

  int heightOfRows(int maxRows) const {
    const VnInstance& list = lookup_.list;
    const Scale scale = screenTargetOf(list).scale;
    const long rowsHeight = std::clamp<long>(count(), 1, maxRows) * bandHeight(list.detail, scale);
    return int(std::min<long>(rowsHeight, getSystemMetrics(SM_CYSCREEN))) + headersHeight(list, scale) + bandHeight(list.footer, scale);
  }

  int defaultHeight(const CellPosition& cell) const {
    constexpr int textLines = 8;
    return textLines * (appearanceOf(parent_, *cell.object, cell.row).font.getTextMetrics().height + 1);
  }

  VnInstance& parent_;
  const Lookup& lookup_;
  const LifetimeToken listLifetime_;
  Window window_{};
};

}  // namespace

std::shared_ptr<Popup> makeVantilePopup(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  const Lookup* const lookup = cell.style<VnDropDownVantile>() ? lookupOf(*cell.object) : nullptr;
  return lookup ? std::make_shared<VantilePopup>(vantile, *lookup) : nullptr;
}

Window listWindowOf(const VnColumnObject& column) {
  const auto* const listStyle = std::get_if<VnDropDownVantile>(&column.style);
  VnInstance* const list = listStyle ? childOf(column) : nullptr;
  if (!list) return {};

  unsigned style = basicListStyle | scrollBarStyleOf(*listStyle);
  if (column.rightToLeft) style |= VNS_RIGHTTOLEFT;
  const Window window = childWindowOf(*list, style);
  window.setWindowProc(listVantileProc);
  return window;
}

}  // namespace vn
