// The mouse. The parent is notified of each event first. A press of the left button places the caret and captures the mouse; moving it
// then drags a handle of the sizing frame or selects text, and a timer keeps scrolling while the pointer rests outside the view.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/window/input.h"
#include "richtext/edit/moves.h"
#include "richtext/layout/pieces.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/sizingframe.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int dragTimerId = 0x7F01;
constexpr unsigned dragScrollMilliseconds = 50;

// A hand that clicks moves the pointer by less. What the press has done may have moved the text under it.
constexpr int dragDistance = 4;

struct MouseState {
  // The pointer has moved since the left button was pressed, and is selecting text.
  bool selects = false;
  Point pointer{};

  // The place in the text that was nearest to the pointer at the previous event. While it stays the same, the caret keeps what the press
  // has given it, such as its hold of a field.
  Position nearest{};
};

MouseState& mouseStateOf(Engine& engine) { return engine.state.get<MouseState>(); }

bool hasCapture(const Engine& engine) { return engine.isAlive() && getCapture() == engine.window; }

bool isLeftButtonDown() { return getKeyState(VK_LBUTTON) < 0; }

// Returns the line at a y of the client area, or else the nearest one in view. A line that is cut off at the bottom does not count.
LineView lineInViewAt(const Engine& engine, int y) {
  const Text& text = engine.editor.text();
  const Viewport& view = engine.view;
  const long long bottom = view.top + std::max(view.size.cy, 1);
  const LineView line = text.lineAtY(std::clamp(toDocument(view, {0, y}).y, view.top, bottom - 1));

  const long long lineTop = text.before(line.number).height;
  return lineTop > view.top && lineTop + line.line->height() > bottom ? text.lineAtY(lineTop - 1) : line;
}

// Returns a point of the client area as it counts from the left edge of the text area and the top of the line. One beyond the line is put
// on its edge.
Point pointInLine(const Engine& engine, const LineView& line, Point client) {
  const DocumentPoint point = toDocument(engine.view, client);
  const long long bottom = std::max(line.line->height() - 1, 0);
  return {point.x, int(std::clamp(point.y - engine.editor.text().before(line.number).height, 0LL, bottom))};
}

Position nearestPosition(const Editor& editor, const LineView& line, Point point) {
  return line.at(columnAtPoint(editor.document, editor.options, line, point));
}

// The characters at a point where a button is pressed. They are looked up before the press ends the edit of a field, because the new value
// can have another width.
struct PressedPlace {
  Position nearest{};

  // This is the object or the character under the pointer, or else the end of the line, which is `beyond` columns away.
  Position underPointer{};
  int beyond = 0;
};

PressedPlace pressedPlace(const Engine& engine, Point point) {
  const Editor& editor = engine.editor;
  const Viewport& view = engine.view;
  const LineView line = lineInViewAt(engine, point.y);
  Point place = pointInLine(engine, line, point);
  place.x = std::clamp(place.x, view.left, view.left + view.size.cx);

  const int column = columnAtPoint(editor.document, editor.options, line, place, /*beyond=*/true);
  return {.nearest = nearestPosition(editor, line, place),
          .underPointer = line.at(column),
          .beyond = line.isLast ? 0 : std::clamp(column, line.columns(), maxLineLength) - line.columns()};
}

// A click takes hold of the object under the pointer, or puts the caret into the space beyond the text or between the nearest characters.
// The parent may have changed the text when it was notified of the end of an edit.
void placeCaretByClick(Engine& engine, const PressedPlace& pressed, MoveMode mode) {
  Editor& editor = engine.editor;
  const Position nearest = editor.text().atCharacterStart(pressed.nearest);
  mouseStateOf(engine).nearest = nearest;
  if (mode == MoveMode::extend) return moveTo(editor, nearest, mode);

  editor.moveCaret(editor.text().atCharacterStart(pressed.underPointer), {.beyond = pressed.beyond, .takesObject = true});
  if (!editor.heldObject() && pressed.beyond == 0) editor.moveCaret(nearest);
}

// A click on the right half of a character puts the caret behind it, and so outside its word if it is the last letter. This moves the
// caret back before that character.
void placeCaretBeforeClickedCharacter(Engine& engine, Point point) {
  Editor& editor = engine.editor;
  if (!editor.allowsSelection() || editor.hasSelection()) return;

  const LineView line = lineInViewAt(engine, point.y);
  const Point place = pointInLine(engine, line, point);
  const int column = columnAtPoint(editor.document, editor.options, line, place, /*beyond=*/true);
  if (column < line.columns() && editor.selection().caret == nearestPosition(editor, line, place)) editor.moveCaret(line.at(column));
}

// ---- Selecting by dragging

// Outside the view, each call goes one line further and scrolls sideways by the pointer's distance from the edge.
void selectTowardsPointer(Engine& engine) {
  MouseState& state = mouseStateOf(engine);
  Editor& editor = engine.editor;
  Viewport& view = engine.view;
  const Rect area = viewRect(view);

  LineView line = lineInViewAt(engine, state.pointer.y);
  if (state.pointer.y < area.top || state.pointer.y >= area.bottom)
    line = visibleNeighbor(editor.text(), line, state.pointer.y < area.top ? Direction::up : Direction::down).value_or(line);

  const Position nearest = nearestPosition(editor, line, pointInLine(engine, line, state.pointer));
  if (std::exchange(state.nearest, nearest) == nearest) return;

  moveTo(editor, nearest, MoveMode::extend);
  const int x = caretPoint(editor).x;
  view.left = std::clamp(view.left, x - view.size.cx, x);
  scrollsByLines(engine);
}

void dragSelection(Engine& engine, Point point) {
  MouseState& state = mouseStateOf(engine);
  const int distance = std::max(std::abs(point.x - state.pointer.x), std::abs(point.y - state.pointer.y));
  if (distance < (state.selects ? 1 : dragDistance)) return;

  const Rect area = viewRect(engine.view);
  const bool timerRuns = state.selects && !area.ptInRect(state.pointer);
  if (area.ptInRect(point)) {
    engine.window.killTimer(dragTimerId);
  } else if (!timerRuns) {
    engine.window.setTimer(dragTimerId, dragScrollMilliseconds);
  }

  state.selects = true;
  state.pointer = point;
  holdNotifications(engine);
  selectTowardsPointer(engine);
}

// Another window can take the mouse in the middle of a drag, and the parent can change the document.
bool allowsDrag(const Engine& engine) { return hasCapture(engine) && engine.editor.allowsSelection() && !engine.editsField; }

void endSelecting(Engine& engine) {
  engine.window.killTimer(dragTimerId);
  if (std::exchange(mouseStateOf(engine).selects, false)) flushNotifications(engine);
}

// Returns whether a drag is selecting text. One that is no longer allowed ends.
bool continuesSelecting(Engine& engine) {
  if (!allowsDrag(engine)) endSelecting(engine);
  return mouseStateOf(engine).selects;
}

// If another window has taken the mouse, the release of the handle never arrives here, and the picture stays as it was.
void cancelInterruptedFrameDrag(Engine& engine) {
  if (!hasCapture(engine)) cancelSizingFrameDrag(engine);
}

// ---- The messages; `keys` holds the MK_ flags and `position` the point in the client area

void onLeftDown(Engine& engine, Param keys, Param position) {
  const bool wasButtonDown = isLeftButtonDown();
  cancelInterruptedFrameDrag(engine);
  notifyInput(engine, Notification::leftDown, keys, position);
  if (!engine.isAlive() || engine.preview || !engine.editor.allowsSelection() || hasCapture(engine)) return;

  const Point point = pointOf(position);
  const PressedPlace pressed = pressedPlace(engine, point);
  if (!endFieldEdit(engine)) return;

  endSelecting(engine);
  engine.window.setFocus();
  if (!engine.isAlive()) return;

  // If the parent has shown a message box, for example about a field's text, the button has been released there and no drag follows.
  if (!wasButtonDown || isLeftButtonDown()) {
    engine.window.setCapture();
    mouseStateOf(engine).pointer = point;
    if (pressSizingFrame(engine, point)) return;
  }

  placeCaretByClick(engine, pressed, keys & MK_SHIFT ? MoveMode::extend : MoveMode::move);
  requestNotification(engine, Notification::caretMoved);
}

void onMouseMove(Engine& engine, Param keys, Param position) {
  notifyInput(engine, Notification::mouseMove, keys, position);
  cancelInterruptedFrameDrag(engine);
  continuesSelecting(engine);
  if (!allowsDrag(engine) || !(keys & MK_LBUTTON)) return;

  if (sizingFrameRect(engine)) {
    dragSizingFrame(engine, pointOf(position));
  } else {
    dragSelection(engine, pointOf(position));
  }
}

void onLeftUp(Engine& engine, Param keys, Param position) {
  cancelInterruptedFrameDrag(engine);
  const bool wasSelecting = continuesSelecting(engine);
  engine.window.killTimer(dragTimerId);
  notifyInput(engine, Notification::leftUp, keys, position);
  if (!wasSelecting && viewRect(engine.view).ptInRect(pointOf(position))) notifyInput(engine, Notification::clicked, keys, position);
  if (!engine.isAlive()) return;

  if (hasCapture(engine)) releaseCapture();
  if (wasSelecting) return endSelecting(engine);

  releaseSizingFrame(engine);
  expectCaretSettled(engine, true);
  flushNotifications(engine);
}

// The first click has placed the caret. It is up to the parent to select the word there.
void onLeftDoubleClick(Engine& engine, Param keys, Param position) {
  notifyInput(engine, Notification::leftDouble, keys, position);
  if (hasCapture(engine)) releaseCapture();
  if (engine.editsField) return;

  const int runType = engine.editor.runTypeAtCaret();
  const Point point = pointOf(position);
  if (runType == pictureRun) {
    notify(engine, Notification::pictureActivated);
  } else if (runType >= firstFieldId) {
    notify(engine, Notification::fieldActivated);
  } else if (runType != embeddedRun && point.x >= engine.view.origin.x && point.y >= engine.view.origin.y) {
    placeCaretBeforeClickedCharacter(engine, point);
    notify(engine, Notification::textDoubleClicked);
  }
}

void onTimer(Engine& engine, int id) {
  if (id != dragTimerId) {
    notify(engine, Notification::timer);
  } else if (continuesSelecting(engine)) {
    selectTowardsPointer(engine);
  }
}

// The other buttons concern only the parent, and are ignored while text is being selected.
Handler otherButton(unsigned message, Notification notification) {
  return on(Request<void, Param, Param>{message}, Guard::none, Reach::own, [notification](Engine& engine, Param keys, Param position) {
    if (!continuesSelecting(engine)) notifyInput(engine, notification, keys, position);
  });
}

const MessageTable mouseMessages{
    on(Request<void, Param, Param>{WM_LBUTTONDOWN}, Guard::none, Reach::own, onLeftDown),
    on(Request<void, Param, Param>{WM_MOUSEMOVE}, Guard::none, Reach::own, onMouseMove),
    on(Request<void, Param, Param>{WM_LBUTTONUP}, Guard::none, Reach::own, onLeftUp),
    on(Request<void, Param, Param>{WM_LBUTTONDBLCLK}, Guard::none, Reach::own, onLeftDoubleClick),
    on(Request<void, int>{WM_TIMER}, Guard::none, Reach::own, onTimer),
    otherButton(WM_RBUTTONDOWN, Notification::rightDown),
    otherButton(WM_RBUTTONUP, Notification::rightUp),
    otherButton(WM_RBUTTONDBLCLK, Notification::rightDouble),
    otherButton(WM_MBUTTONDOWN, Notification::middleDown),
    otherButton(WM_MBUTTONUP, Notification::middleUp),
    otherButton(WM_MBUTTONDBLCLK, Notification::middleDouble),
};

}  // namespace
}  // namespace richtext
