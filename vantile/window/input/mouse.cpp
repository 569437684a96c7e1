#include "vantile/window/input/mouse.h"

#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/checkbox.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/input/drag.h"
#include "vantile/window/input/editwindowproc.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"
#include "vantile/window/windowowner.h"

namespace vn {

using namespace platform;

namespace {

using MouseNotice = Notification<Param, Param, Param, ObjectRef>;

long clickedRow(VnInstance& vantile, const HitResult& hit) {
  return hit.band == &vantile.detail && hit.row < viewOf(vantile).rowCount() ? hit.row + 1 : 0;
}

template <class F>
Param whileClicked(VnInstance& vantile, Point point, F handle) {
  const HitResult hit = hitTest(vantile, point);
  vantile.state.get<ClickedCell>() = {clickedRow(vantile, hit), objectReference(vantile, hit.object).column};
  const Param answer = handle();
  vantile.state.get<ClickedCell>() = {};
  return answer;
}

int tell(VnInstance& vantile, const MouseNotice& notice, Point point) {
  const HitResult hit = hitTest(vantile, point);
  const Scale scale = screenTargetOf(vantile).scale;
  return notify(vantile, notice, scale.toUnitsX(point.x), scale.toUnitsY(point.y), clickedRow(vantile, hit),
                objectReference(vantile, hit.object));
}

// A row that shows in part comes up, and the point with it.
Point bringUp(VnInstance& vantile, Point point) {
  const long row = clickedRow(vantile, hitTest(vantile, point)) - 1;
  if (row < visibleRows(vantile).second) return point;
  const auto before = rowRect(vantile, row);
  performNavigation(vantile, toRow, row + 1);
  const auto now = rowRect(vantile, row);
  return before && now ? Point{point.x, point.y + now->top - before->top} : point;
}

bool isOpen(VnInstance& vantile, const VnColumnObject& column, const HitResult& hit, int place) {
  const long line = hit.row - (column.rowInDetail - 1);
  const CurrentCell& cell = currentCell(vantile);
  if (cell.row == line && cell.column == place) return true;
  Evaluation at(vantile, viewOf(vantile), hit.row);
  return !evalInt(column.protect, at);
}

void clickInCell(VnInstance& vantile, Point point) {
  if (!clickDropDown(vantile, point)) clickCheckBoxOrRadio(vantile, point);
}

void clickCell(VnInstance& vantile, Point point) {
  rememberFirstClick(vantile);
  focusCurrentCell(vantile);
  clickInCell(vantile, point);
}

void moveToClicked(VnInstance& vantile, Point point) {
  const HitResult hit = hitTest(vantile, point);
  if (!clickedRow(vantile, hit)) return;
  const auto* const column = cast<VnColumnObject>(hit.object);
  const auto columns = vantile.columnObjects();
  const int stops = tabStopCount(vantile), place = int(std::find(columns.begin(), columns.end(), column) - columns.begin());
  const long line = column ? hit.row - (column->rowInDetail - 1) : hit.row;
  if (column && place < stops && isOpen(vantile, *column, hit, place)) {
    if (moveToCell(vantile, line, place)) clickCell(vantile, point);
  } else if (hit.row != currentCell(vantile).row) {
    moveToCell(vantile, line, currentCell(vantile).column);
  }
}

}  // namespace

const ClickedCell& clickedCell(VnInstance& vantile) { return vantile.state.get<ClickedCell>(); }

Param onLeftButtonDown(VnInstance& vantile, Param, Param where) {
  const Point point = bringUp(vantile, pointOf(where));
  return whileClicked(vantile, point, [&] {
    if (!tell(vantile, clicked, point)) moveToClicked(vantile, point);
    beginDrag(vantile, point);
    callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
    return 0;
  });
}

Param onLeftButtonUp(VnInstance& vantile, Param, Param where) {
  const Point point = pointOf(where);
  return whileClicked(vantile, point, [&] {
    const HitResult hit = hitTest(vantile, point);
    const long row = clickedRow(vantile, hit);
    const ObjectRef object = objectReference(vantile, hit.object);
    if (pressedButton(vantile).button.object) endDrag(vantile, point);  // a button has done its work when the owner hears of the release
    const int answer = notify(vantile, leftButtonUp, row, object);
    if (answer)
      cancelDrag(vantile);
    else
      endDrag(vantile, point);
    return answer;
  });
}

Param onLeftDoubleClick(VnInstance& vantile, Param, Param where) {
  const Point point = bringUp(vantile, pointOf(where));
  return whileClicked(vantile, point, [&] {
    if (tell(vantile, doubleClicked, point)) return 0;
    const HitResult hit = hitTest(vantile, point);
    const DataCell cell = currentDataCell(vantile);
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
  if (!(keys & MK_LBUTTON)) cancelDrag(vantile);
  const Param answer = onOther(vantile, mouseMoved, where);
  continueDrag(vantile, pointOf(where));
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
  markDefinitionChanged(vantile);
  refresh(vantile, Effects::layout | Effects::bands | Effects::editWindows);
}

}  // namespace

Param onMouseWheel(VnInstance& vantile, Param keysAndTurn, Param) {
  const int notches = notchesOf(vantile, std::int16_t(hiWord(keysAndTurn)));
  if (keysAndTurn & MK_CONTROL) {
    zoomBy(vantile, notches * 10);
    return 0;
  }
  const long lines = std::clamp(rowsToFillWindow(vantile), 1L, 3L) * std::abs(notches);
  for (long line = 0; line < lines; line++) onVerticalScroll(vantile, notches > 0 ? SB_LINEUP : SB_LINEDOWN, 0);
  return 0;
}

}  // namespace vn
