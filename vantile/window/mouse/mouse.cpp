#include "vantile/window/mouse/mouse.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <utility>

#include "platform/window/messages.h"
#include "vantile/record/gridtable.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/drag.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/checkbox.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/editing/opendocument.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/embedded/activeobject.h"
#include "vantile/window/input/editwindowproc.h"
#include "vantile/window/input/inputstate.h"
#include "vantile/window/input/previewmode.h"
#include "vantile/window/mouse/buttonpress.h"
#include "vantile/window/mouse/handles.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/scrollbars.h"
#include "vantile/window/scrolling/split.h"
#include "vantile/window/taborder.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/viewport/panes.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowowner.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// The arguments are x, y, the row and the object.
using MouseNotification = Notification<Param, Param, Param, ObjectRef>;

// Returns the row and the column object of a hit. Outside the detail rows the position is empty.
CellPosition cellOfHit(VnInstance& vantile, const HitResult& hit) {
  if (hit.band != &vantile.detail || hit.row >= viewOf(vantile).rowCount()) return {};
  return {hit.row, cast<VnColumnObject>(hit.object)};
}

CellPosition cellAtPoint(VnInstance& vantile, Point point) { return cellOfHit(vantile, hitTest(vantile, point)); }

// Makes the cell at `point` available to VNM_GETCLICKEDROW and VNM_GETCLICKEDCOLUMN while `handler` runs.
template <class Handler>
auto withClickedCell(VnInstance& vantile, Point point, Handler handler) {
  const HitResult hit = hitTest(vantile, point);
  ClickedCell& clicked = mouseStateOf(vantile).clickedCell;
  const ClickedCell outer = std::exchange(clicked, {cellOfHit(vantile, hit).row + 1, objectReference(vantile, hit.object).column});

  const auto result = handler();
  clicked = outer;
  return result;
}

int notifyMouseEvent(VnInstance& vantile, const MouseNotification& notification, Point point) {
  const HitResult hit = hitTest(vantile, point);
  const Scale scale = clientScaleOf(vantile);
  const long rowNumber = cellOfHit(vantile, hit).row + 1;
  return notify(vantile, notification, scale.toUnitsX(point.x), scale.toUnitsY(point.y), rowNumber, objectReference(vantile, hit.object));
}

// Handles a message that only the owner is interested in.
Param passToOwner(VnInstance& vantile, const MouseNotification& notification, Point point) {
  return withClickedCell(vantile, point, [&] { return notifyMouseEvent(vantile, notification, point); });
}

Press pressAt(VnInstance& vantile, Point point) {
  return {.spot = ClickedSpot(vantile, point), .currentRow = TrackedRow(*viewOf(vantile).displayedRows(), currentRow(vantile))};
}

// Returns the press whose message has arrived. It has not been announced if a program has sent the message.
Press takePress(VnInstance& vantile, Point point) {
  std::optional<Press> announced = std::exchange(mouseStateOf(vantile).announcedPress, std::nullopt);
  if (!announced || !announced->spot.isNear(point)) return pressAt(vantile, point);

  announced->spot.followRetrievedRows(vantile);
  return *announced;
}

// The owner hears nothing of a press on a row that has gone.
Param passPressToOwner(VnInstance& vantile, const MouseNotification& notification, Point point) {
  const std::optional<Point> shownPoint = takePress(vantile, point).spot.find(vantile);
  return shownPoint ? passToOwner(vantile, notification, *shownPoint) : 0;
}

// A click on the partly visible row at the bottom first makes that row current and scrolls it into view. Returns false if the user must
// stay in another row, and has been told why.
bool scrollClickedRowIntoView(VnInstance& vantile, const ClickedSpot& spot) {
  const std::optional<Point> point = spot.find(vantile);
  const long row = point ? cellAtPoint(vantile, *point).row : noRow;
  if (row == noRow || row < visibleRows(vantile).end || isInPreview(vantile)) return true;
  if (!moveToRow(vantile, row, currentCell(vantile).object)) return false;

  // Only the row has to be visible. Scrolling horizontally would move the clicked cell away from the pointer.
  scrollCurrentRowIntoView(vantile);
  return true;
}

void clickInCurrentCell(VnInstance& vantile, Point point) {
  if (!isInPreview(vantile) && !clickDropDown(vantile, point)) clickCheckBoxOrRadio(vantile, point);
}

// The owner may shrink the window or replace the rows during the move, and a window that is lower than a row displays the current one.
bool moveToClickedRow(VnInstance& vantile, long row, VnColumnObject* preferred) {
  if (!moveToRow(vantile, row, preferred)) return false;

  if (isRowTallerThanWindow(vantile)) scrollCurrentRowIntoView(vantile);
  return true;
}

// A click on a cell that can have the focus enters it. Any other click on a row makes that row current.
Click moveToClickedCell(VnInstance& vantile, const ClickedSpot& spot) {
  const std::optional<Point> point = spot.find(vantile);
  if (!point || isInPreview(vantile)) return Click::unused;

  const CellPosition clicked = cellAtPoint(vantile, *point);
  const CellPosition current = currentCell(vantile);
  const bool entersCell = clicked.object && (clicked == current || canHaveFocus(vantile, clicked));

  if (!entersCell) {
    closeOrdinaryDropDown(vantile);
    if (clicked.row != noRow && clicked.row != current.row) moveToClickedRow(vantile, clicked.row, current.object);
    return Click::unused;
  }

  if (clicked != current && !moveToClickedRow(vantile, clicked.row, clicked.object)) return Click::consumed;

  // The same cell in the other pane is entered anew, so that the pane which is left displays the accepted text.
  const PaneSide side = paneAt(vantile, *point).side;
  if (clicked == current && side != activePane(vantile).side && !leaveCurrentCell(vantile)) return Click::consumed;
  activatePane(vantile, side);
  rememberFirstClick(vantile);
  focusCurrentCell(vantile);
  if (const std::optional<Point> inCell = spot.find(vantile)) clickInCurrentCell(vantile, *inCell);
  return Click::consumed;
}

// Whether the point lies in a row of a grid, but neither in a cell nor on a border that can be dragged. A click there does nothing.
bool isBesideGridCells(VnInstance& vantile, Point point) {
  if (!isGrid(vantile)) return false;
  const HitResult hit = hitTest(vantile, point);
  if (hit.band != &vantile.detail || hit.object) return false;

  const std::optional<Handle> handle = handleAt(vantile, point);
  return !handle || (handle->needsUnusedClick && !handle->cursor);
}

// Adds up the rotation and returns the whole notches in it. A change of direction drops the remainder.
int takeWheelNotches(VnInstance& vantile, int rotation) {
  constexpr int rotationPerNotch = 120;
  int& remainder = mouseStateOf(vantile).wheelRemainder;
  if ((remainder < 0) != (rotation < 0)) remainder = 0;

  remainder += rotation;
  const int notches = remainder / rotationPerNotch;
  remainder %= rotationPerNotch;
  return notches;
}

void zoomByWheel(VnInstance& vantile, int notches) {
  constexpr int percentPerNotch = 10;
  constexpr int minZoom = 10;
  constexpr int normalZoom = 100;
  constexpr int maxZoom = 400;
  const int storedZoom = isInPreview(vantile) ? vantile.print.previewZoom : vantile.zoom;
  const int zoom = storedZoom ? storedZoom : normalZoom;
  const int newZoom = std::clamp(zoom + notches * percentPerNotch, minZoom, maxZoom);
  if (newZoom == zoom) return;
  if (isInPreview(vantile)) return setPreviewZoom(vantile, newZoom);

  vantile.zoom = newZoom;
  markDefinitionChanged(vantile);
  refresh(vantile, Effects::layout | Effects::bands | Effects::editWindows);
}

// The lines that are completely in view, at least one.
long wholeLinesInView(VnInstance& vantile) {
  const VisibleRows rows = visibleRows(vantile);
  const long rowsPerLine = std::max(vantile.rowsPerDetail, 1);
  return std::max((rows.end - rows.first) / rowsPerLine, 1L);
}

bool isAtEdgeOfSheet(VnInstance& vantile) {
  const Preview preview(vantile);
  const int offset = preview.offset().y;
  return offset == 0 || offset == preview.maxOffset().y;
}

// A notch scrolls by some lines, but never past one that has not been in view, so it stays within a page. In the preview it ends where a
// sheet begins or ends.
void scrollByNotch(VnInstance& vantile, int code) {
  constexpr long usualLines = 3;
  if (isInPreview(vantile)) {
    for (long line = 0; line < usualLines; line++) {
      onVerticalScroll(vantile, code, 0);
      if (isAtEdgeOfSheet(vantile)) return;
    }
    return;
  }

  const bool isUp = code == SB_LINEUP;
  const long page = isUp ? previousPagePosition(vantile) : nextPagePosition(vantile);
  const long lines = std::min(wholeLinesInView(vantile), usualLines);
  for (long line = 0; line < lines; line++) {
    const long next = linePositionAfter(vantile, code);
    if (line > 0 && (isUp ? next < page : next > page)) return;
    onVerticalScroll(vantile, code, 0);
  }
}

void scrollByWheel(VnInstance& vantile, int notches) {
  for (int notch = 0; notch < std::abs(notches); notch++) scrollByNotch(vantile, notches > 0 ? SB_LINEUP : SB_LINEDOWN);
}

// Each step may call the owner, so the next one looks for the spot again. Returns nullopt if its row has gone or has left the view. Nothing
// more happens then.
std::optional<Param> handleLeftPress(VnInstance& vantile, const ClickedSpot& spot, bool mayLeaveRow, bool placesCaret) {
  constexpr Param consumed = 1;
  const std::optional<Point> shownPoint = spot.find(vantile);
  if (!shownPoint) return std::nullopt;

  return withClickedCell(vantile, *shownPoint, [&]() -> std::optional<Param> {
    const bool isRefused = notifyMouseEvent(vantile, clicked, *shownPoint) || !mayLeaveRow;
    const std::optional<Point> point = spot.find(vantile);
    if (!point) return std::nullopt;
    if (!isRefused && isBesideGridCells(vantile, *point)) return consumed;

    const Click click = isRefused ? Click::consumed : moveToClickedCell(vantile, spot);
    const std::optional<Point> dragStart = spot.find(vantile);
    if (!dragStart) return std::nullopt;

    beginDrag(vantile, *dragStart, click);
    if (const Drag* const drag = currentDrag(vantile); !drag || !drag->keepsSelectedCells()) deselectCells(vantile);
    callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
    const std::optional<Point> inCell = placesCaret && !isRefused ? spot.find(vantile) : std::nullopt;
    if (inCell) placeCaret(vantile, *inCell);
    return Param(0);
  });
}

}  // namespace

long clickedRow(VnInstance& vantile) { return mouseStateOf(vantile).clickedCell.row; }

int clickedColumn(VnInstance& vantile) { return mouseStateOf(vantile).clickedCell.column; }

void announcePress(VnInstance& vantile, Point point) { mouseStateOf(vantile).announcedPress = pressAt(vantile, point); }

Param onLeftButtonDown(VnInstance& vantile, Param, Param packedPoint) {
  constexpr Param consumed = 1;
  const bool placesCaret = !std::exchange(mouseStateOf(vantile).isEditWindowClicked, false);
  const ClickedSpot spot = mouseStateOf(vantile).lastPress.emplace(takePress(vantile, pointOf(packedPoint))).spot;

  // If the click does not reach its row, what the user types next is not meant for the current one, unless the owner has chosen that.
  refuseChanges(vantile);
  const bool mayLeaveRow = scrollClickedRowIntoView(vantile, spot);
  const std::optional<Param> result = handleLeftPress(vantile, spot, mayLeaveRow, placesCaret);
  if (!result) return consumed;

  confirmCurrentCell(vantile);
  return *result;
}

Param onLeftButtonUp(VnInstance& vantile, Param, Param packedPoint) {
  const Point point = pointOf(packedPoint);
  return withClickedCell(vantile, point, [&] {
    const HitResult hit = hitTest(vantile, point);
    const long rowNumber = cellOfHit(vantile, hit).row + 1;
    const ObjectRef object = objectReference(vantile, hit.object);

    // A pressed button performs its action before the notification. Any other drag ends after it, so that the owner can cancel it.
    if (pressedButton(vantile).button.object) endDrag(vantile, point);
    const bool isClick = !isDragging(vantile);
    const int reply = notify(vantile, leftButtonUp, rowNumber, object);
    if (reply) {
      cancelDrag(vantile);
    } else {
      endDrag(vantile, point);
      if (isClick) finishOleEditingOutside(vantile, point);
    }
    return reply;
  });
}

Param onLeftDoubleClick(VnInstance& vantile, Param, Param packedPoint) {
  const Press press = takePress(vantile, pointOf(packedPoint));
  std::optional<Press>& lastPress = mouseStateOf(vantile).lastPress;
  if (!lastPress || !lastPress->spot.isNear(pointOf(packedPoint))) lastPress = press;
  const ClickedSpot spot = lastPress->spot;
  const std::optional<Point> shownPoint = spot.find(vantile);
  if (!shownPoint) return 0;

  return withClickedCell(vantile, *shownPoint, [&] {
    if (notifyMouseEvent(vantile, doubleClicked, *shownPoint)) return 0;
    const std::optional<Point> foundPoint = spot.find(vantile);
    if (!foundPoint) return 0;

    const Point point = *foundPoint;
    const HitResult hit = hitTest(vantile, point);
    const bool isOnRow = hit.band == &vantile.detail && hit.row >= 0 && hit.row < viewOf(vantile).rowCount();
    if (auto* const blob = cast<VnTableBlob>(hit.object); blob && isOnRow && !isInPreview(vantile)) {
      openDocument(vantile, *blob, hit.row);
      return 0;
    }

    // The second click counts like the first, so that a check box can be toggled quickly.
    const CellPosition cell = cellAtPoint(vantile, point);
    if (cell.object && cell == currentCell(vantile)) clickInCurrentCell(vantile, point);
    const VnObject* const object = hitTest(vantile, point).object;
    if (!(object && isCellObject(*object)) && !isInPreview(vantile)) openOleObjectAt(vantile, point);
    return 0;
  });
}

Param onRightButtonDown(VnInstance& vantile, Param, Param point) { return passPressToOwner(vantile, rightButtonDown, pointOf(point)); }

Param onRightButtonUp(VnInstance& vantile, Param, Param point) { return passToOwner(vantile, rightButtonUp, pointOf(point)); }

Param onRightDoubleClick(VnInstance& vantile, Param, Param point) { return passPressToOwner(vantile, rightDoubleClicked, pointOf(point)); }

Param onMouseMove(VnInstance& vantile, Param keys, Param point) {
  // The release of the button may have gone to another window.
  if (!(keys & MK_LBUTTON)) endDragWithoutRelease(vantile, pointOf(point));

  const Param reply = passToOwner(vantile, mouseMoved, pointOf(point));
  continueDrag(vantile, pointOf(point));
  return reply;
}

Param onMouseWheel(VnInstance& vantile, Param keysAndRotation, Param) {
  // A graph or document that fills the window has nothing to scroll.
  if (vantile.processing == graphStyle || vantile.processing == oleStyle) return 0;

  const int notches = takeWheelNotches(vantile, std::int16_t(hiWord(keysAndRotation)));
  if (keysAndRotation & MK_CONTROL) {
    zoomByWheel(vantile, notches);
  } else {
    scrollByWheel(vantile, notches);
  }
  return 0;
}

}  // namespace vn
