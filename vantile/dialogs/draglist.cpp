#include "vantile/dialogs/draglist.h"

#include <algorithm>
#include <utility>

#include "include/kqvne80.h"
#include "platform/controls/messagebox.h"
#include "platform/window/cursor.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/scroll.h"

namespace vn {

using namespace platform;

namespace {

// The place between two rows of a list.
struct RowGap {
  int nextRow = 1;
  int y = 0;
};

// Returns the gap that is nearest to `y`, among those of the visible rows.
RowGap nearestGap(DragList list, int y) {
  RowGap gap;
  enterVantile(list, [&](VnInstance& vantile) {
    for (long row = std::max(visibleRows(vantile).first, 0L); row < list.rowCount(); row++) {
      const std::optional<Rect> band = rowRect(vantile, row);
      if (!band) return;

      const bool isInUpperHalf = y < (band->top + band->bottom) / 2;
      gap = isInUpperHalf ? RowGap{int(row) + 1, band->top} : RowGap{int(row) + 2, band->bottom};
      if (isInUpperHalf) return;
    }
  });
  return gap;
}

// The mark is a bar across the list, r1, with a short upright stroke at each end.
void showDropMark(DragList list, int y) {
  constexpr int thickness = 2;
  constexpr int strokeOverhang = 3;
  const int width = list.getClientRect().width();
  const int top = std::max(y - thickness / 2, 0);
  const std::string strokeTop = std::to_string(std::max(top - strokeOverhang, 0));
  const std::string statements = "r1.y=" + std::to_string(top) + " r1.width=" + std::to_string(width) + " r2.y=" + strokeTop +
                                 " r3.y=" + strokeTop + " r3.x=" + std::to_string(width - thickness) +
                                 " r1.visible=1 r2.visible=1 r3.visible=1";
  vnModify(list.id(), statements.c_str());
}

void hideDropMark(DragList list) { vnModify(list.id(), "r1.visible=0 r2.visible=0 r3.visible=0"); }

}  // namespace

int DragList::rowCount() const { return int(sendMessage(VNM_ROWCOUNT)); }

std::string DragList::text(int row, int column) const {
  std::string result;
  enterVantile(*this, [&](VnInstance& vantile) {
    if (row >= 1 && row <= rowCount()) result = viewOf(vantile).cells(row - 1)[column].text();
  });
  return result;
}

void DragList::setText(int row, const std::string& text, int column) const { vnSetItemString(id(), row, column, text.c_str()); }

int DragList::insert(const std::string& text, int before) const {
  const int row = int(sendMessage(VNM_INSERTROW, 0, before));
  setText(row, text);
  return row;
}

void DragList::remove(int row) const { sendMessage(VNM_DELETEROW, 0, row); }

void DragList::move(int row, int before) const {
  if (before != row && before != row + 1) vnRowsMove(id(), row, row, VNB_PRIMARY, id(), before, VNB_PRIMARY, VN_ROWS_MOVE);
}

void DragList::select(int row) const {
  sendMessage(VNM_SELECTROW, /*isSelected=*/0, 0);
  if (row > 0) sendMessage(VNM_SELECTROW, /*isSelected=*/1, row);
}

int DragList::clickedRow() const { return int(sendMessage(VNM_GETCLICKEDROW)); }

int DragList::clickedColumn() const { return int(sendMessage(VNM_GETCLICKEDCOLUMN)); }

ListDragging::ListDragging(Dialog dialog, std::vector<DragList> targets) : dialog_(dialog), targets_(std::move(targets)) {}

void ListDragging::begin(DragList list) {
  const int row = list.clickedRow();
  if (row < 1) return;

  constexpr int keepCurrentCell = 1;
  vnSetRC(list.id(), keepCurrentCell);
  list.select(row);
  drag_ = ListDrop{.from = list, .row = row};
  dialog_.setCapture();
}

std::optional<ListDrop> ListDragging::track(unsigned message, Param lParam) {
  if (!drag_ || (message != WM_MOUSEMOVE && message != WM_LBUTTONUP)) return std::nullopt;

  // A message box may have taken the mouse away, which ends the drag without a drop.
  const bool hasMouse = getCapture() == dialog_;
  if (hasMouse) moveTo(dialog_.clientToScreen(pointOf(lParam)));
  if (hasMouse && message == WM_MOUSEMOVE) return std::nullopt;

  const ListDrop drop = *std::exchange(drag_, std::nullopt);
  hideDropMark(drop.to);
  drop.from.select(0);
  setCursor(IDC_ARROW);
  if (!hasMouse) return std::nullopt;

  releaseCapture();
  return drop;
}

void ListDragging::moveTo(Point pointOnScreen) {
  setCursor(IDC_HAND);
  const auto target = std::ranges::find_if(targets_, [&](DragList list) { return list.getWindowRect().ptInRect(pointOnScreen); });
  const DragList list = target == targets_.end() ? DragList() : *target;
  if (list != drag_->to) hideDropMark(drag_->to);
  drag_->to = list;
  if (!list) return;

  const RowGap gap = nearestGap(list, list.screenToClient(pointOnScreen).y);
  drag_->before = gap.nextRow;
  showDropMark(list, gap.y);
}

void passKeyToDialog(DragList list) {
  const Dialog dialog = list.getParent();
  const Param key = vnGetEventArg(list.id(), 0);
  const bool withShift = vnGetEventArg(list.id(), 1) & VN_KEY_SHIFT;
  if (key != VK_TAB && key != VK_RETURN && key != VK_ESCAPE) return;

  constexpr int keyConsumed = 1;
  vnSetRC(list.id(), keyConsumed);
  if (key == VK_TAB) {
    dialog.getNextDlgTabItem(list, withShift).setFocus();
  } else {
    dialog.postMessage(WM_COMMAND, key == VK_RETURN ? IDOK : IDCANCEL);
  }
}

}  // namespace vn
