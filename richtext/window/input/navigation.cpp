#include "richtext/window/input/navigation.h"

#include <algorithm>
#include <optional>

#include "platform/window/input.h"
#include "richtext/layout/pieces.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

struct VerticalSeries {
  int goalX = 0;

  // Where the latest move of the series has left the caret, or nullopt if no series is going on.
  std::optional<LinePosition> reached{};
};

MoveMode moveModeOf(const Engine& engine) { return isShiftDown() && engine.editor.allowsSelection() ? MoveMode::extend : MoveMode::move; }

bool prepareToMove(Engine& engine) {
  if (!endFieldEdit(engine)) return false;

  revealCaret(engine);
  return true;
}

// Calls `move` with the x at which the caret is to aim. A selection does not begin in the space beyond the text, but where the text ends.
template <class Move>
void moveVertically(Engine& engine, Move move) {
  const Editor& editor = engine.editor;
  VerticalSeries& series = engine.state.get<VerticalSeries>();
  if (series.reached != editor.caretPlace()) series.goalX = caretPoint(editor).x;

  const LineView line = editor.caretLine();
  const bool leavesSpace = moveModeOf(engine) == MoveMode::extend && editor.selection().beyond > 0;
  move(leavesSpace ? xOfColumn(editor.document, editor.options, line, line.columns()) : series.goalX);
  series.reached = editor.caretPlace();
  deferNotifications(engine);
}

// The parent learns of a step to the neighbouring line as of a scroll by lines, unless the whole view changes with it: because it moves
// sideways too, or because a selection disappears.
template <class Step>
void stepAndScroll(Engine& engine, MoveMode mode, Step step) {
  const int left = engine.view.left;
  const bool dropsSelection = mode == MoveMode::move && engine.editor.hasSelection();
  step();
  scrollToCaretColumn(engine);
  if (engine.view.left == left && !dropsSelection) scrollsByLines(engine);
}

void moveSideways(Engine& engine, void (*byCharacter)(Editor&, MoveMode), void (*byWord)(Editor&, MoveMode)) {
  if (!prepareToMove(engine)) return;

  Editor& editor = engine.editor;
  const MoveMode mode = moveModeOf(engine);
  const int line = editor.caretLine().number;
  const auto step = [&] {
    (isControlDown() ? byWord : byCharacter)(editor, mode);
    if (editor.caretLine().number > line) engine.view.left = std::min(engine.view.left, 0);
  };
  isControlDown() ? step() : stepAndScroll(engine, mode, step);
  deferNotifications(engine);
}

// Returns false if the caret stays on its line.
bool stepByLine(Engine& engine, Direction direction) {
  const MoveMode mode = moveModeOf(engine);
  bool moved = false;
  moveVertically(engine, [&](int x) { stepAndScroll(engine, mode, [&] { moved = moveByLine(engine.editor, direction, x, mode); }); });
  return moved;
}

// Returns the line one page below the line at `y`. The last line that was in view from there stays in view, unless it fills the view.
LineView lineOnePageBelow(const Text& text, long long y, int pageHeight) {
  const LineView line = text.lineAtY(y + std::max(pageHeight, 1) - 1);
  return line.line->height() >= pageHeight ? visibleNeighbor(text, line, Direction::down).value_or(line) : line;
}

LineView lineOnePageAbove(const Text& text, long long y, int pageHeight) {
  return text.lineAtY(y - std::max(pageHeight - text.lineAtY(y).line->height(), 1));
}

}  // namespace

bool isShiftDown() { return platform::getKeyState(platform::VK_SHIFT) < 0; }
bool isControlDown() { return platform::getKeyState(platform::VK_CONTROL) < 0; }

void pressLeft(Engine& engine) { moveSideways(engine, moveLeft, moveWordLeft); }
void pressRight(Engine& engine) { moveSideways(engine, moveRight, moveWordRight); }

void pressHome(Engine& engine) {
  if (!prepareToMove(engine)) return;
  if (!isControlDown()) return moveToLineStart(engine.editor, moveModeOf(engine));

  const Outcome outcome = moveToTextStart(engine.editor, moveModeOf(engine));
  outcome == Outcome::done ? scrollToStart(engine) : beepIfRefused(outcome);
}

void pressEnd(Engine& engine) {
  if (!prepareToMove(engine)) return;
  if (!isControlDown()) return moveToLineEnd(engine.editor, moveModeOf(engine));

  const Outcome outcome = moveToTextEnd(engine.editor, moveModeOf(engine));
  outcome == Outcome::done ? scrollToEnd(engine) : beepIfRefused(outcome);
}

void moveCaretByLine(Engine& engine, Direction direction) {
  if (prepareToMove(engine)) stepByLine(engine, direction);
}

void moveCaretUntilViewScrolls(Engine& engine, Direction direction) {
  if (!prepareToMove(engine)) return;

  const long long top = engine.view.top;
  while (engine.view.top == top && stepByLine(engine, direction)) scrollToCaretLine(engine);
}

void moveCaretByPage(Engine& engine, Direction direction) {
  Editor& editor = engine.editor;
  const bool goesDown = direction == Direction::down;
  if (!prepareToMove(engine) || (goesDown ? editor.caretLine().isLast : editor.caretLine().number == 0)) return;

  // A caret that the scroll bar has left behind starts from the top of the view.
  const Text& text = editor.text();
  Viewport& view = engine.view;
  const long long caretY = caretPoint(editor).y;
  const long long startY = caretY >= view.top && caretY < view.top + view.size.cy ? caretY : view.top;
  const long long distanceFromTop = startY - view.top;

  // If the first line comes into view, the caret goes there.
  LineView target = goesDown ? lineOnePageBelow(text, startY, view.size.cy) : lineOnePageAbove(text, startY, view.size.cy);
  const LineView first = text.lineAtY(0);
  if (!goesDown && text.before(target.number).height - distanceFromTop < first.line->height()) target = first;

  moveVertically(engine, [&](int x) { moveTowardsLine(editor, target.number, x, moveModeOf(engine)); });
  view.top = std::max(caretPoint(editor).y - distanceFromTop, 0LL);
  if (goesDown && editor.caretLine().isLast) notify(engine, Notification::atEnd);
}

void forgetGoalX(Engine& engine) { engine.state.get<VerticalSeries>().reached.reset(); }

}  // namespace richtext
