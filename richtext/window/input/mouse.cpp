// The mouse. The parent is notified of each event first. A press of the left button places the caret and captures the mouse; moving it
// then drags a handle of the sizing frame or selects text, and a timer keeps scrolling while the pointer rests outside the view.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "platform/window/input.h"
#include "richtext/edit/fields.h"
#include "richtext/edit/moves.h"
#include "richtext/edit/words.h"
#include "richtext/layout/measure.h"
#include "richtext/layout/pieces.h"
#include "richtext/window/dispatch.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/fields/overlay.h"
#include "richtext/window/notifications.h"
#include "richtext/window/settle.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/sizingframe.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int dragTimerId = 0x7F01;
constexpr unsigned dragScrollMilliseconds = 50;

// A hand can move the pointer this far during a click, in pixels. Only a longer way begins a drag.
constexpr int clickTolerance = 4;

// A text in which the pointer is looked up, and the part of it that is in view.
struct ShownText {
  const Editor& editor;
  const Viewport& view;
};

// A text as the user saw it when he pressed a button. Its positions are also those of the text with other values in its fields.
class TextAtPress {
 public:
  explicit TextAtPress(const Engine& engine) : editor_(engine.editor.options, engine.editor.document.tables), view_(engine.view) {
    editor_.document = engine.editor.document;
    editor_.document.fields = std::make_shared<FieldTable>(*engine.editor.document.fields);
  }

  ShownText shown() const { return {editor_, view_}; }

 private:
  Editor editor_;
  Viewport view_;
};

struct MouseState {
  // The left button was pressed here.
  Point pressed{};

  // The pointer has moved away since, and is selecting text.
  bool selects = false;
  Point pointer{};

  // The place in the text that was nearest to the pointer at the previous event. While it stays the same, the caret keeps what the press
  // has given it, such as its hold of a field.
  Position nearest{};

  // The object of which the press has taken hold.
  std::optional<Position> pressedObject{};

  // While the caret holds an object, this is where a selection will begin if the pointer moves on.
  Position anchor{};

  // This is set if the press has ended the edit of a field, and so may have moved the text behind it. Until the pointer leaves the view, a
  // drag selects what the user saw there when he began it.
  std::optional<TextAtPress> textAtPress{};
};

MouseState& mouseStateOf(Engine& engine) { return engine.state.get<MouseState>(); }

bool hasCapture(const Engine& engine) { return engine.isAlive() && getCapture() == engine.window; }

bool isLeftButtonDown() { return getKeyState(VK_LBUTTON) < 0; }

ShownText shownTextOf(const Engine& engine) { return {engine.editor, engine.view}; }

// Returns the line at a y of the client area, or else the nearest one in view. A line that is cut off at the bottom does not count.
LineView lineInViewAt(const ShownText& shown, int y) {
  const Text& text = shown.editor.text();
  const Viewport& view = shown.view;
  const long long bottom = view.top + std::max(view.size.cy, 1);
  const LineView line = text.lineAtY(std::clamp(toDocument(view, {0, y}).y, view.top, bottom - 1));

  const long long lineTop = text.before(line.number).height;
  return lineTop > view.top && lineTop + line.line->height() > bottom ? text.lineAtY(lineTop - 1) : line;
}

// Returns a point of the client area as it counts from the left edge of the text area and the top of the line. One beyond the line is put
// on its edge.
Point pointInLine(const ShownText& shown, const LineView& line, Point client) {
  const DocumentPoint point = toDocument(shown.view, client);
  const long long bottom = std::max(line.line->height() - 1, 0);
  return {point.x, int(std::clamp(point.y - shown.editor.text().before(line.number).height, 0LL, bottom))};
}

Position nearestPosition(const Editor& editor, const LineView& line, Point point) {
  return line.at(columnAtPoint(editor.document, editor.options, line, point));
}

// Whether the user sees nothing of what stands at a column. The field that is being edited shows what has been typed.
bool looksEmpty(Engine& engine, const LineView& line, int column) {
  const Editor& editor = engine.editor;
  const Position place = line.at(column);
  const Run* const run = fieldRunAt(editor.text(), place);
  if (!run) return false;
  if (place == editedFieldPlace(engine)) return editedOverlay(engine).text.empty();
  return objectWidth(editor.document, editor.options, line.paragraph->format, *run).screen == 0;
}

// Returns the place before an empty field that the user can fill, if one stands at a column or if only empty ones are between.
std::optional<Position> emptyFieldAt(Engine& engine, const LineView& line, int column) {
  while (column > 0 && looksEmpty(engine, line, column - 1)) column--;
  for (; column < line.columns() && looksEmpty(engine, line, column); column++) {
    if (userCanEdit(engine.editor, *fieldRunAt(engine.editor.text(), line.at(column))->field())) return line.at(column);
  }
  return std::nullopt;
}

// Returns the same for a click that would put the caret before `nearest`. A blank next to an empty field counts as its place, because there
// is little more to click between two words.
std::optional<Position> clickedEmptyField(Engine& engine, const LineView& line, int nearest, int underPointer) {
  const bool isOnBlank = underPointer < line.columns() && line.text()[underPointer] == ' ';
  std::optional<Position> field = emptyFieldAt(engine, line, nearest);
  if (!field && isOnBlank) field = emptyFieldAt(engine, line, underPointer);
  if (!field && isOnBlank) field = emptyFieldAt(engine, line, underPointer + 1);
  return field;
}

// Whether a field without a value stands at the offset. Such a field cannot be seen.
bool hasEmptyField(const Editor& editor, Position position) {
  const Run* const run = fieldRunAt(editor.text(), position);
  if (!run || !isFieldShown(editor.options, *run->field()) || editor.options.showsFieldNames) return false;
  return objectWidth(editor.document, editor.options, editor.text()[position.paragraph].format, *run).screen == 0;
}

// Nobody sees whether an empty field at the edge of a selection belongs to it, and typing would remove it from the text. But whoever
// selects a whole line means all that stands in it.
void leaveOutEmptyFieldsAtEdges(Editor& editor) {
  auto [from, to] = editor.selection().range();
  const LineView first = editor.text().lineOf(from);
  const LineView last = editor.text().lineOf(to);
  const bool hasWholeFirstLine = from == first.start && first.at(first.columns()) <= to;
  const bool hasWholeLastLine = from <= last.start && to == last.at(last.columns());
  const bool isCaretInFront = editor.selection().caret == from;
  const Range selected{from, to};
  while (!hasWholeFirstLine && from < to && hasEmptyField(editor, from)) from.offset++;
  while (!hasWholeLastLine && from < to && to.offset > 0 && hasEmptyField(editor, {to.paragraph, to.offset - 1})) to.offset--;
  if (from != selected.from || to != selected.to) editor.select(isCaretInFront ? to : from, isCaretInFront ? from : to);
}

// Returns the field whose value is all that the user sees selected. He does not see blanks, line ends and what is hidden. An empty field
// counts only if there is no value.
std::optional<Position> onlySelectedValue(const Editor& editor) {
  const Text& text = editor.text();
  const auto [from, to] = editor.selection().range();
  std::vector<Position> values;
  std::vector<Position> emptyFields;
  for (Position place = from; Range{place, to}.hasBytes();) {
    const Paragraph& paragraph = text[place.paragraph];
    const Run& run = paragraph.runAt(place.offset);
    const bool isBlank = run.endsLine() || paragraph.bytes[std::size_t(place.offset)] == ' ';
    const bool isHidden = text.lineOf(place).isHidden() || (run.field() && !isFieldShown(editor.options, *run.field()));
    if (!isBlank && !isHidden) {
      if (!run.field()) return std::nullopt;
      (hasEmptyField(editor, place) ? emptyFields : values).push_back(place);
    }
    place = place.offset + 1 < paragraph.size() ? Position{place.paragraph, place.offset + 1} : Position{place.paragraph + 1, 0};
  }
  const std::vector<Position>& seen = values.empty() ? emptyFields : values;
  return seen.size() == 1 ? std::optional(seen.front()) : std::nullopt;
}

// Returns the object that the mouse leaves to the caret instead of selecting it. That is the pressed one if the pointer has come back to
// it. While the fields show their values, it is also a field that is all the user sees selected: who drags the pointer over a value means
// the value.
std::optional<Position> objectMeantBySelection(const Editor& editor, const MouseState& state) {
  if (!editor.hasSelection()) return state.pressedObject;
  return editor.options.showsFieldNames ? std::nullopt : onlySelectedValue(editor);
}

// Every selection by drags and clicks goes through this function, so that it means what the user sees.
void selectWhatIsMeant(Engine& engine) {
  Editor& editor = engine.editor;
  MouseState& state = mouseStateOf(engine);
  if (const std::optional<Position> object = objectMeantBySelection(editor, state)) {
    state.anchor = editor.selection().anchor.value_or(editor.selection().caret);
    editor.moveCaret(editor.text().locate(*object), {.takesObject = true});
  } else if (editor.hasSelection()) {
    leaveOutEmptyFieldsAtEdges(editor);
  }
}

// What a press of a button means. It names characters and objects, so it remains true if fields get other values because of the press.
struct PressedPlace {
  // The place between two characters that is nearest to the pointer.
  Position nearest{};

  // The place before the character or object under the pointer. If the pointer is not on the text, this is the end of the line, and
  // `beyond` is the number of columns from there.
  Position underPointer{};
  bool isOnText = false;
  int beyond = 0;

  // An empty field that is meant if there is no object under the pointer.
  std::optional<Position> emptyField{};
};

PressedPlace pressedPlace(Engine& engine, Point point) {
  const Editor& editor = engine.editor;
  const Viewport& view = engine.view;
  const LineView line = lineInViewAt(shownTextOf(engine), point.y);
  Point place = pointInLine(shownTextOf(engine), line, point);
  place.x = std::clamp(place.x, view.left, view.left + view.size.cx);
  const int nearest = columnAtPoint(editor.document, editor.options, line, place);
  const int underPointer = columnAtPoint(editor.document, editor.options, line, place, /*beyond=*/true);

  return {.nearest = line.at(nearest),
          .underPointer = line.at(underPointer),
          .isOnText = underPointer < line.columns(),
          .beyond = line.isLast ? 0 : std::clamp(underPointer, line.columns(), maxLineLength) - line.columns(),
          .emptyField = clickedEmptyField(engine, line, nearest, underPointer)};
}

// A click takes hold of the object under the pointer or of an empty field next to it. Otherwise it puts the caret into the space beyond the
// text or between the nearest characters.
void placeCaretByPress(Engine& engine, const PressedPlace& pressed, MoveMode mode) {
  Editor& editor = engine.editor;
  MouseState& state = mouseStateOf(engine);
  state.nearest = pressed.nearest;
  state.anchor = pressed.nearest;
  if (mode == MoveMode::move) {
    editor.moveCaret(pressed.underPointer, {.beyond = pressed.beyond, .takesObject = true});
    if (!editor.heldObject() && pressed.emptyField) editor.moveCaret(*pressed.emptyField, {.takesObject = true});
    if (!editor.heldObject() && pressed.isOnText) editor.moveCaret(pressed.nearest);
  }

  // With Shift, the object that the caret already holds is the one from which the selection goes on.
  state.pressedObject = editor.heldObject() ? std::optional(editor.selection().caret) : std::nullopt;
  if (mode == MoveMode::move) return;

  moveTo(editor, pressed.nearest, mode);
  selectWhatIsMeant(engine);
}

// Returns the text as the user saw it when he pressed the button.
ShownText pressedTextOf(Engine& engine) {
  const std::optional<TextAtPress>& textAtPress = mouseStateOf(engine).textAtPress;
  return textAtPress ? textAtPress->shown() : shownTextOf(engine);
}

// The first of two clicks may have taken an empty field next to the word that is meant.
void leaveEmptyFieldForClickedWord(Engine& engine, Point point) {
  Editor& editor = engine.editor;
  const Run* const held = editor.heldObject();
  if (!held || objectWidth(editor.document, editor.options, editor.caretLine().paragraph->format, *held).screen > 0) return;

  const ShownText shown = pressedTextOf(engine);
  const LineView line = lineInViewAt(shown, point.y);
  const Point place = pointInLine(shown, line, point);
  const int column = columnAtPoint(shown.editor.document, shown.editor.options, line, place, /*beyond=*/true);
  if (isInWord(shown.editor.document.tables, line, column)) editor.moveCaret(line.at(column));
}

// Returns whether the selection covers a point. The space behind the last selected character of a line belongs to it.
bool isInSelection(const Engine& engine, Point point) {
  const Editor& editor = engine.editor;
  const LineView line = lineInViewAt(shownTextOf(engine), point.y);
  const int column = columnAtPoint(editor.document, editor.options, line, pointInLine(shownTextOf(engine), line, point), /*beyond=*/true);
  const Position place = line.at(column);
  const auto [from, to] = editor.selection().range();
  return editor.hasSelection() && from <= place && (place < to || (place == to && column >= line.columns()));
}

// A click on the right half of a character puts the caret behind it, and so outside its word if it is the last letter. This moves the
// caret back before that character.
void placeCaretBeforeClickedCharacter(Engine& engine, Point point) {
  Editor& editor = engine.editor;
  if (!editor.allowsSelection() || editor.hasSelection()) return;

  const ShownText shown = pressedTextOf(engine);
  const LineView line = lineInViewAt(shown, point.y);
  const Point place = pointInLine(shown, line, point);
  const int column = columnAtPoint(shown.editor.document, shown.editor.options, line, place, /*beyond=*/true);
  if (column < line.columns() && editor.selection().caret == nearestPosition(shown.editor, line, place)) editor.moveCaret(line.at(column));
}

// Outside the view, each call goes one line further and scrolls sideways by the pointer's distance from the edge.
void selectTowardsPointer(Engine& engine) {
  MouseState& state = mouseStateOf(engine);
  Editor& editor = engine.editor;
  Viewport& view = engine.view;
  const Rect area = viewRect(view);

  const bool isOutsideLines = state.pointer.y < area.top || state.pointer.y >= area.bottom;
  if (isOutsideLines) state.textAtPress.reset();
  const ShownText shown = pressedTextOf(engine);
  LineView line = lineInViewAt(shown, state.pointer.y);
  if (isOutsideLines)
    line = visibleNeighbor(editor.text(), line, state.pointer.y < area.top ? Direction::up : Direction::down).value_or(line);

  const Position nearest = nearestPosition(shown.editor, line, pointInLine(shown, line, state.pointer));
  if (std::exchange(state.nearest, nearest) == nearest) return;

  // The text may have changed since the press, so its places are brought into it.
  if (editor.heldObject()) editor.moveCaret(editor.text().locate(state.anchor));
  moveTo(editor, nearest, MoveMode::extend);
  const int x = caretPoint(editor).x;
  if (const int left = std::clamp(view.left, x - view.size.cx, x); left != view.left) {
    state.textAtPress.reset();
    view.left = left;
  }
  scrollsByLines(engine);
  selectWhatIsMeant(engine);
}

void dragSelection(Engine& engine, Point point) {
  MouseState& state = mouseStateOf(engine);
  const bool isClick = std::max(std::abs(point.x - state.pressed.x), std::abs(point.y - state.pressed.y)) <= clickTolerance;
  if (point == state.pointer || (isClick && !state.selects)) return;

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

void endSelecting(Engine& engine) {
  engine.window.killTimer(dragTimerId);
  mouseStateOf(engine).textAtPress.reset();
  if (std::exchange(mouseStateOf(engine).selects, false)) flushNotifications(engine);
}

// Returns whether a drag is selecting text. It ends if another window has taken the mouse, or the document no longer allows it.
bool continuesSelecting(Engine& engine) {
  if (!hasCapture(engine) || !engine.editor.allowsSelection() || engine.editsField) endSelecting(engine);
  return mouseStateOf(engine).selects;
}

// If another window has taken the mouse, the release of the handle never arrives here, and the picture stays as it was.
void cancelInterruptedFrameDrag(Engine& engine) {
  if (!hasCapture(engine)) cancelSizingFrameDrag(engine);
}

// Puts the caret where a button was pressed that does not select.
bool goToPoint(Engine& engine, SignedPair position) {
  const Point point{position.x, position.y};
  if (engine.preview || !engine.editor.allowsSelection() || hasCapture(engine) || isInSelection(engine, point)) return true;

  const PressedPlace pressed = pressedPlace(engine, point);
  if (!leaveField(engine)) return false;

  engine.window.setFocus();
  if (!engine.isAlive()) return true;

  placeCaretByPress(engine, pressed, MoveMode::move);
  mention(engine, Notification::caretMoved);
  return true;
}

// ---- The messages; `keys` holds the MK_ flags and `position` the point in the client area

void onLeftDown(Engine& engine, Param keys, Param position) {
  const bool wasButtonDown = isLeftButtonDown();
  cancelInterruptedFrameDrag(engine);
  notifyInput(engine, Notification::leftDown, keys, position);
  if (!engine.isAlive() || engine.preview || !engine.editor.allowsSelection() || hasCapture(engine)) return;

  const Point point = pointOf(position);
  const MoveMode mode = keys & MK_SHIFT ? MoveMode::extend : MoveMode::move;
  const PressedPlace pressed = pressedPlace(engine, point);
  const TextAtPress textAtPress(engine);
  if (!leaveField(engine, mode)) return;

  endSelecting(engine);
  engine.window.setFocus();
  if (!engine.isAlive()) return;

  MouseState& state = mouseStateOf(engine);
  if (textAtPress.shown().editor.text().version() != engine.editor.text().version()) state.textAtPress = textAtPress;

  // If the parent has shown a message box, for example about a field's text, the button has been released there and no drag follows.
  if (!wasButtonDown || isLeftButtonDown()) {
    engine.window.setCapture();
    state.pressed = state.pointer = point;
    if (pressSizingFrame(engine, point)) return;
  }

  placeCaretByPress(engine, pressed, mode);
  mention(engine, Notification::caretMoved);
}

void onMouseMove(Engine& engine, Param keys, Param position) {
  notifyInput(engine, Notification::mouseMove, keys, position);
  cancelInterruptedFrameDrag(engine);
  continuesSelecting(engine);
  if (!hasCapture(engine) || !(keys & MK_LBUTTON) || !engine.editor.allowsSelection() || engine.editsField) return;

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

// The first click has placed the caret. In a document it is up to the parent to select the word there.
void onLeftDoubleClick(Engine& engine, Param keys, Param position) {
  notifyInput(engine, Notification::leftDouble, keys, position);
  if (hasCapture(engine)) releaseCapture();
  if (engine.editsField) return;

  const Point point = pointOf(position);
  leaveEmptyFieldForClickedWord(engine, point);
  const int runType = engine.editor.runTypeAtCaret();
  if (runType == pictureRun) {
    notify(engine, Notification::pictureActivated);
  } else if (runType >= firstFieldId) {
    notify(engine, Notification::fieldActivated);
  } else if (runType != embeddedRun && point.x >= engine.view.origin.x && point.y >= engine.view.origin.y) {
    placeCaretBeforeClickedCharacter(engine, point);

    // The small editor over a field has no parent that selects the word.
    if (engine.hasStyle(overlayEditor)) return void(selectWord(engine.editor));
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
    if (continuesSelecting(engine)) return;

    // The parent's menu is for the pane that has the focus.
    const bool isPane = fieldOwnerOf(engine) != engine.window;
    if (isPane && notification == Notification::rightDown) engine.window.setFocus();
    if (engine.isAlive()) notifyInput(engine, notification, keys, position);
  });
}

const MessageTable mouseMessages{
    on(Request<void, Param, Param>{WM_LBUTTONDOWN}, Guard::none, Reach::own, onLeftDown),
    on(Request<void, Param, Param>{WM_MOUSEMOVE}, Guard::none, Reach::own, onMouseMove),
    on(Request<void, Param, Param>{WM_LBUTTONUP}, Guard::none, Reach::own, onLeftUp),
    on(Request<void, Param, Param>{WM_LBUTTONDBLCLK}, Guard::none, Reach::own, onLeftDoubleClick),
    on(Request<void, int>{WM_TIMER}, Guard::none, Reach::own, onTimer),
    on(msg::goToPoint, Guard::none, Reach::routedPane, goToPoint),
    otherButton(WM_RBUTTONDOWN, Notification::rightDown),
    otherButton(WM_RBUTTONUP, Notification::rightUp),
    otherButton(WM_RBUTTONDBLCLK, Notification::rightDouble),
    otherButton(WM_MBUTTONDOWN, Notification::middleDown),
    otherButton(WM_MBUTTONUP, Notification::middleUp),
    otherButton(WM_MBUTTONDBLCLK, Notification::middleDouble),
};

}  // namespace
}  // namespace richtext
