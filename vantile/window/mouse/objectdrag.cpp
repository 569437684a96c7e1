#include "vantile/window/mouse/objectdrag.h"

#include <memory>
#include <optional>

#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/lengths.h"
#include "vantile/render/layout/objectplacer.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/input/inputstate.h"
#include "vantile/window/mouse/definedpointer.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/viewport/screentarget.h"

namespace vn {

using namespace platform;

namespace {

// The edges of an object that follow the pointer.
struct DraggedEdges {
  bool left = false;
  bool top = false;
  bool right = false;
  bool bottom = false;
};

constexpr DraggedEdges allEdges = {.left = true, .top = true, .right = true, .bottom = true};

// `point` lies outside `rect`. A corner reaches some way along both of its edges, so that it is easy to hit.
DraggedEdges edgesNear(const Rect& rect, Point point) {
  const bool isBeside = point.x < rect.left || point.x >= rect.right;
  const int reachX = isBeside ? 0 : getSystemMetrics(SM_CXSIZE);
  const int reachY = isBeside ? getSystemMetrics(SM_CYSIZE) : 0;

  // In a small object the reaches of two corners overlap, and the nearer corner wins.
  const bool isInLeftHalf = 2 * point.x < rect.left + rect.right;
  const bool isInUpperHalf = 2 * point.y < rect.top + rect.bottom;
  return {.left = isInLeftHalf && point.x < rect.left + reachX,
          .top = isInUpperHalf && point.y < rect.top + reachY,
          .right = !isInLeftHalf && point.x >= rect.right - reachX,
          .bottom = !isInUpperHalf && point.y >= rect.bottom - reachY};
}

CursorShape sizingCursorOf(const DraggedEdges& edges) {
  if (!edges.top && !edges.bottom) return IDC_SIZEWE;
  if (!edges.left && !edges.right) return IDC_SIZENS;
  return edges.left == edges.top ? IDC_SIZENWSE : IDC_SIZENESW;
}

// An attribute that does not change keeps its expression.
void shiftLength(VnAttr& attribute, int units, Evaluation& evaluation) {
  if (units != 0) setLength(attribute, evalInt(attribute, evaluation) + units, OldExpression::drop);
}

// `shifts` says how far each edge moves, in the units of the definition.
void shiftBox(VnObject& object, const Rect& shifts, Evaluation& evaluation) {
  shiftLength(object.x, shifts.left, evaluation);
  shiftLength(object.y, shifts.top, evaluation);
  shiftLength(object.width, shifts.right - shifts.left, evaluation);
  shiftLength(object.height, shifts.bottom - shifts.top, evaluation);
}

// Each end of a line follows the two edges that it lies on.
void shiftLine(VnLine& line, const DraggedEdges& edges, const Rect& shifts, Evaluation& evaluation) {
  const int width = evalInt(line.x2, evaluation) - evalInt(line.x1, evaluation);
  const int height = evalInt(line.y2, evaluation) - evalInt(line.y1, evaluation);
  bool startsLeft = width >= 0;
  bool startsAtTop = height >= 0;

  // Both ends of a horizontal or vertical line lie on the same edges. Only the end at the dragged corner moves.
  if (height == 0) {
    startsAtTop = (startsLeft == edges.left) == edges.top;
  } else if (width == 0) {
    startsLeft = (startsAtTop == edges.top) == edges.left;
  }

  shiftLength(line.x1, startsLeft ? shifts.left : shifts.right, evaluation);
  shiftLength(line.x2, startsLeft ? shifts.right : shifts.left, evaluation);
  shiftLength(line.y1, startsAtTop ? shifts.top : shifts.bottom, evaluation);
  shiftLength(line.y2, startsAtTop ? shifts.bottom : shifts.top, evaluation);
}

// Where the user has taken hold of an object.
struct ObjectGrip {
  VnObject* object;
  long row;
  Point point;
  Rect rect;
  DraggedEdges edges{};
};

class ObjectDrag : public Drag {
 public:
  ObjectDrag(VnInstance& vantile, const ObjectGrip& grip, const Cursor& cursor)
      : vantile_(vantile),
        grip_(grip),
        row_(*viewOf(vantile).displayedRows(), grip.row),
        pane_(paneAt(vantile, grip.point).area),
        cursor_(cursor) {}

  void moveTo(Point point) override {
    const int dx = point.x - grip_.point.x;
    const int dy = point.y - grip_.point.y;
    const auto& [left, top, right, bottom] = grip_.edges;
    const Rect shifts{left ? dx : 0, top ? dy : 0, right ? dx : 0, bottom ? dy : 0};
    if (shifts == shifts_ || !isAllowed(shifted(shifts))) return;

    shifts_ = shifts;
    hasMoved_ = true;
    windowOf(vantile_).invalidateRect();
  }

  void drop(Point point) override {
    moveTo(point);
    if (shifts_ != Rect{}) {
      writeGeometry();
    } else if (const auto* const button = cast<VnButton>(grip_.object); button && !hasMoved_ && grip_.rect.ptInRect(point)) {
      clickButton(vantile_, *button, currentIndexOfRow(), mouseStateOf(vantile_).lastPress->currentRow);
    }
    callForeign(vantile_, [&] { windowOf(vantile_).updateWindow(); });
    notify(vantile_, objectPlaced);
  }

  void paint(Dc& dc) const override {
    if (!hasMoved_) return;

    const int outset = getSystemMetrics(SM_CXFRAME);
    const Brush brush(getSysColor(COLOR_BTNSHADOW));
    for (int ring = getSystemMetrics(SM_CXBORDER) + 1; ring <= outset; ring++)
      dc.frameRect(shifted(shifts_).inflateRect(ring, ring), brush);
  }

  // The pointer does not change over the other objects that it passes.
  Cursor cursor() const override { return cursor_ ? cursor_ : Cursor(IDC_ARROW); }

  // A mere click on a cell leaves its edit window alone.
  bool hidesEditWindow() const override { return hasMoved_; }

 private:
  Rect shifted(const Rect& shifts) const {
    const Rect& rect = grip_.rect;
    return {rect.left + shifts.left, rect.top + shifts.top, rect.right + shifts.right, rect.bottom + shifts.bottom};
  }

  // The frame must not be turned inside out, nor be pushed further out at the left or the top of the pane.
  bool isAllowed(const Rect& frame) const {
    const bool leavesAtLeft = frame.left < pane_.left && frame.left < grip_.rect.left;
    const bool leavesAtTop = frame.top < pane_.top && frame.top < grip_.rect.top;
    return !frame.isRectEmpty() && !leavesAtLeft && !leavesAtTop;
  }

  long currentIndexOfRow() const { return row_.find(*viewOf(vantile_).displayedRows()).value_or(noRow); }

  void writeGeometry() {
    const Scale scale = clientScaleOf(vantile_);
    const Rect units{scale.toUnitsX(shifts_.left), scale.toUnitsY(shifts_.top), scale.toUnitsX(shifts_.right),
                     scale.toUnitsY(shifts_.bottom)};
    {
      Evaluation evaluation(vantile_, viewOf(vantile_), currentIndexOfRow());
      if (auto* const line = cast<VnLine>(grip_.object)) {
        shiftLine(*line, grip_.edges, units, evaluation);
      } else {
        shiftBox(*grip_.object, units, evaluation);
      }
    }

    // A grid closes the gaps between its columns again, which may change their order.
    updateGridTable(vantile_);
    vantile_.isSyntaxModified = true;
    markDefinitionChanged(vantile_);
    updateEditorForDefinition(vantile_);
    refresh(vantile_, Effects::layout);
  }

  VnInstance& vantile_;
  const ObjectGrip grip_;
  const TrackedRow row_;
  const Rect pane_;
  const Cursor cursor_;

  // How many pixels each edge has moved in the last frame that was allowed.
  Rect shifts_{};
  bool hasMoved_ = false;
};

// Returns the topmost object at `point` if the user may drag it in any way.
std::optional<ObjectGrip> draggableObjectAt(VnInstance& vantile, Point point) {
  VnObject* const object = hitTest(vantile, point).topmostObject;
  if (!object || object->sizeToDisplay || !(object->moveable || object->resizeable)) return std::nullopt;

  const WindowGeometry geometry(vantile, paneAt(vantile, point));
  const bool isInLayer = object->band == vantile.foreground.get() || object->band == vantile.background.get();
  const std::optional<PlacedBand> placed = isInLayer ? geometry.page().layer(*object->band) : geometry.bandAt(point);
  const std::optional<Rect> rect = placed ? geometry.objectRect(*object, *placed) : std::nullopt;
  if (!rect) return std::nullopt;
  return ObjectGrip{.object = object, .row = dataRowOf(*object, placed->row), .point = point, .rect = *rect};
}

}  // namespace

std::optional<Handle> findObjectHandle(VnInstance& vantile, Point point) {
  std::optional<ObjectGrip> grip = draggableObjectAt(vantile, point);
  if (!grip) return std::nullopt;

  const bool resizes = grip->object->resizeable && !grip->rect.ptInRect(point);
  if (!resizes && !grip->object->moveable) return std::nullopt;

  grip->edges = resizes ? edgesNear(grip->rect, point) : allEdges;
  const Cursor cursor = resizes ? sizingCursorOf(grip->edges) : IDC_NONE;
  return Handle{.cursor = cursor, .begin = [&vantile, grip, cursor] {
                  return std::make_shared<ObjectDrag>(vantile, *grip, cursor ? cursor : definedPointerAt(vantile, grip->point));
                }};
}

}  // namespace vn
