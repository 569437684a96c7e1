#include "vantile/window/mouse.h"

#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/notices.h"
#include "vantile/rows/view.h"
#include "vantile/window/buttons.h"
#include "vantile/window/cell.h"
#include "vantile/window/checkbox.h"
#include "vantile/window/drag.h"
#include "vantile/window/dropdown.h"
#include "vantile/window/edit.h"
#include "vantile/window/editkeys.h"
#include "vantile/window/hit.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/navigate.h"
#include "vantile/window/owner.h"
#include "vantile/window/refresh.h"
#include "vantile/window/screen.h"
#include "vantile/window/scroll.h"

namespace vn {

namespace {

using MouseNotice = Notice<Param, Param, Param, ObjectRef>;

long clickedRow(VnInstance& vantile, const Hit& hit) {
  return hit.band == &vantile.detail && hit.row < viewOf(vantile).rowCount() ? hit.row + 1 : 0;
}

template <class F>
Param whileClicked(VnInstance& vantile, Point point, F handle) {
  const Hit hit = hitAt(vantile, point);
  vantile.state.get<Clicked>() = {clickedRow(vantile, hit), referenceTo(vantile, hit.object).column};
  const Param answer = handle();
  vantile.state.get<Clicked>() = {};
  return answer;
}

int tell(VnInstance& vantile, const MouseNotice& notice, Point point) {
  const Hit hit = hitAt(vantile, point);
  const Scale scale = screenOf(vantile).scale;
  return notify(vantile, notice, scale.unitsAcross(point.x), scale.unitsDown(point.y), clickedRow(vantile, hit),
                referenceTo(vantile, hit.object));
}

// A row that shows in part comes up, and the point with it.
Point bringUp(VnInstance& vantile, Point point) {
  const long row = clickedRow(vantile, hitAt(vantile, point)) - 1;
  if (row < visibleRows(vantile).second) return point;
  const auto before = rowRect(vantile, row);
  act(vantile, toRow, row + 1);
  const auto now = rowRect(vantile, row);
  return before && now ? Point{point.x, point.y + now->top - before->top} : point;
}

bool isOpen(VnInstance& vantile, const VnColumnObject& column, const Hit& hit, int place) {
  const long line = hit.row - (column.rowInDetail - 1);
  const CurrentCell& cell = currentCell(vantile);
  if (cell.row == line && cell.column == place) return true;
  Evaluation at(vantile, viewOf(vantile), hit.row);
  return !evalInt(column.protect, at);
}

void clickInCell(VnInstance& vantile, Point point) {
  if (!clickDropDown(vantile, point)) clickMark(vantile, point);
}

void clickCell(VnInstance& vantile, Point point) {
  noteFirstClick(vantile);
  focusCell(vantile);
  clickInCell(vantile, point);
}

void moveToClicked(VnInstance& vantile, Point point) {
  const Hit hit = hitAt(vantile, point);
  if (!clickedRow(vantile, hit)) return;
  const auto* const column = cast<VnColumnObject>(hit.object);
  const auto columns = vantile.columnObjects();
  const int stops = tabStops(vantile), place = int(std::find(columns.begin(), columns.end(), column) - columns.begin());
  const long line = column ? hit.row - (column->rowInDetail - 1) : hit.row;
  if (column && place < stops && isOpen(vantile, *column, hit, place)) {
    if (moveTo(vantile, line, place)) clickCell(vantile, point);
  } else if (hit.row != currentCell(vantile).row) {
    moveTo(vantile, line, currentCell(vantile).column);
  }
}

}  // namespace

const Clicked& clickedOf(VnInstance& vantile) { return vantile.state.get<Clicked>(); }

Param onButtonDown(VnInstance& vantile, Param, Param where) {
  const Point point = bringUp(vantile, pointOf(where));
  return whileClicked(vantile, point, [&] {
    if (!tell(vantile, clicked, point)) moveToClicked(vantile, point);
    beginDrag(vantile, point);
    outside(vantile, [&] { windowOf(vantile).updateWindow(); });
    return 0;
  });
}

Param onButtonUp(VnInstance& vantile, Param, Param where) {
  const Point point = pointOf(where);
  return whileClicked(vantile, point, [&] {
    const Hit hit = hitAt(vantile, point);
    const long row = clickedRow(vantile, hit);
    const ObjectRef object = referenceTo(vantile, hit.object);
    if (pressedButton(vantile).button.object) endDrag(vantile, point);  // a button has done its work when the owner hears of the release
    const int answer = notify(vantile, leftButtonUp, row, object);
    if (answer)
      breakDrag(vantile);
    else
      endDrag(vantile, point);
    return answer;
  });
}

Param onDoubleClick(VnInstance& vantile, Param, Param where) {
  const Point point = bringUp(vantile, pointOf(where));
  return whileClicked(vantile, point, [&] {
    if (tell(vantile, doubleClicked, point)) return 0;
    const Hit hit = hitAt(vantile, point);
    const DataCell cell = dataCellOf(vantile);
    if (cell.object && hit.object == cell.object && hit.row == cell.row) clickInCell(vantile, point);
    return 0;
  });
}

namespace {

Param onOther(VnInstance& vantile, const MouseNotice& notice, Param where) {
  const Point point = pointOf(where);
  return whileClicked(vantile, point, [&] { return tell(vantile, notice, point); });
}

}  // namespace

Param onRightButtonDown(VnInstance& vantile, Param, Param where) { return onOther(vantile, rightButtonDown, where); }
Param onRightButtonUp(VnInstance& vantile, Param, Param where) { return onOther(vantile, rightButtonUp, where); }
Param onRightDoubleClick(VnInstance& vantile, Param, Param where) { return onOther(vantile, rightDoubleClicked, where); }

Param onMouseMove(VnInstance& vantile, Param keys, Param where) {
  if (!(keys & MK_LBUTTON)) breakDrag(vantile);
  const Param answer = onOther(vantile, mouseMoved, where);
  followDrag(vantile, pointOf(where));
  return answer;
}

namespace {

struct Wheel {
  int turned = 0;  // less than a notch
};

int notchesOf(VnInstance& vantile, int turn) {
  constexpr int notch = 120;
  int& turned = vantile.state.get<Wheel>().turned;
  if ((turned < 0) != (turn < 0)) turned = 0;
  turned += turn;
  const int notches = turned / notch;
  turned %= notch;
  return notches;
}

void zoomBy(VnInstance& vantile, int percent) {
  const int now = vantile.zoom ? vantile.zoom : 100, wanted = std::clamp(now + percent, 10, 400);
  if (wanted == now) return;
  vantile.zoom = wanted;
  touch(vantile);
  refresh(vantile, options::layout | options::bands | options::editWindows);
}

}  // namespace

Param onMouseWheel(VnInstance& vantile, Param keysAndTurn, Param) {
  const int notches = notchesOf(vantile, std::int16_t(hiWord(keysAndTurn)));
  if (keysAndTurn & MK_CONTROL) {
    zoomBy(vantile, notches * 10);
    return 0;
  }
  const long lines = std::clamp(rowsOnPage(vantile), 1L, 3L) * std::abs(notches);
  for (long line = 0; line < lines; line++) scrollDown(vantile, notches > 0 ? SB_LINEUP : SB_LINEDOWN, 0);
  return 0;
}

}  // namespace vn
