// Scrolling by the scroll bars, the wheel and the messages of the parent.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/window/input.h"
#include "richtext/layout/pieces.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/input/navigation.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/paint.h"
#include "richtext/window/view/scrollbars.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int linesPerNotch = 3;

// ---- Vertical scrolling

// The caret's line keeps its place in the window. While the thumb is being dragged, only the caret moves; the text follows at the release.
void moveCaretToThumb(Engine& engine, int request, int position) {
  Editor& editor = engine.editor;
  const Text& text = editor.text();
  const DocumentPoint caret = caretPoint(editor);
  const long long lineTop = text.before(lineOfThumb(engine, position)).height;
  const LineView line = text.lineAtY(lineTop);
  const bool extends = getKeyState(VK_SHIFT) < 0 && !editor.options.readOnly;
  editor.moveCaret(line.at(columnAtX(editor.document, editor.options, line, caret.x)), {.extends = extends});

  beginThumbDrag(engine, caret.y - engine.view.top);
  if (request == SB_THUMBTRACK) return keepViewInPlace(engine);
  engine.view.top = std::max(lineTop - *endThumbDrag(engine), 0LL);
}

void scrollWithCaret(Engine& engine, int request, int position) {
  switch (request) {
    case SB_LINEUP:
      return moveCaretUntilViewScrolls(engine, Direction::up);
    case SB_LINEDOWN:
      return moveCaretUntilViewScrolls(engine, Direction::down);
    case SB_PAGEUP:
      return moveCaretByPage(engine, Direction::up);
    case SB_PAGEDOWN:
      return moveCaretByPage(engine, Direction::down);
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION:
      return moveCaretToThumb(engine, request, position);
  }
}

void scrollWithoutCaret(Engine& engine, int request, int position) {
  const Text& text = engine.editor.text();
  Viewport& view = engine.view;
  const auto topOfLineAt = [&](long long y) { return text.before(text.lineAtY(y).number).height; };
  const long long nextLineTop = topOfLineAt(view.top) + text.lineAtY(view.top).line->height();

  if (request == SB_LINEUP || request == SB_LINEDOWN) scrollsByLines(engine);
  switch (request) {
    case SB_LINEUP:
      view.top = topOfLineAt(view.top - 1);
      break;
    case SB_LINEDOWN:
      view.top = nextLineTop;
      break;
    case SB_PAGEUP:
      view.top = topOfLineAt(view.top - view.size.cy);
      break;
    case SB_PAGEDOWN:
      view.top = std::max(topOfLineAt(view.top + view.size.cy), nextLineTop);
      break;
    case SB_THUMBPOSITION:
      view.top = text.before(lineOfThumb(engine, position)).height;
      break;
  }
  keepTopInText(engine);
}

// Returns false if the window cannot scroll, because the text of a field was refused.
bool prepareToScroll(Engine& engine) {
  if (getFocus() != engine.window && !engine.editsField && !drawsIntoOtherDc(engine)) engine.window.setFocus();
  requestNotification(engine, Notification::caretMoved);
  return engine.editor.options.scrollsWithoutCaret || endFieldEdit(engine);
}

// `requestAndPosition` is the wParam of WM_VSCROLL.
void scrollVertically(Engine& engine, Pair requestAndPosition) {
  const auto [request, position] = requestAndPosition;
  if (!prepareToScroll(engine)) return;

  request == SB_THUMBTRACK ? showThumbTip(engine, position) : removeThumbTip(engine);
  if (request == SB_ENDSCROLL) {
    forgetGoalX(engine);
    forgetThumbPosition(engine);
    endThumbDrag(engine);
    flushNotifications(engine);
  } else if (engine.editor.options.scrollsWithoutCaret) {
    scrollWithoutCaret(engine, request, position);
  } else {
    scrollWithCaret(engine, request, position);
  }
}

// The caret goes on moving where the view has no more to scroll. The wheel must not take it there, because the user may be typing.
bool isAtEndOfScrolling(const Engine& engine, Direction direction) {
  const Viewport& view = engine.view;
  if (engine.editor.options.scrollsWithoutCaret) return false;
  return direction == Direction::up ? view.top == 0 : view.top + view.size.cy >= engine.editor.text().totals().height;
}

void scrollByWheel(Engine& engine, SignedPair keysAndRotation) {
  if (engine.preview || engine.isSplit) return;

  // An overlay that shows its whole text has nothing to scroll, but the document around it may have.
  if (engine.hasStyle(overlayEditor) && engine.editor.text().totals().height <= engine.view.size.cy) {
    engine.window.getParent().sendMessage(WM_MOUSEWHEEL, pack(keysAndRotation));
    return;
  }

  const int notches = keysAndRotation.y / WHEEL_DELTA;
  const Direction direction = notches > 0 ? Direction::up : Direction::down;
  for (int step = 0; step < std::abs(notches) * linesPerNotch && !isAtEndOfScrolling(engine, direction); step++)
    engine.window.sendMessage(WM_VSCROLL, direction == Direction::up ? SB_LINEUP : SB_LINEDOWN);
  engine.window.sendMessage(WM_VSCROLL, SB_ENDSCROLL);
}

// ---- Horizontal scrolling

// The caret keeps its place in the window.
void keepCaretInPlace(Engine& engine, int oldLeft) {
  Editor& editor = engine.editor;
  if (engine.view.left == oldLeft || engine.editsField) return;

  const LineView line = editor.caretLine();
  const int x = caretPoint(editor).x + engine.view.left - oldLeft;
  editor.moveCaret(LinePosition{columnAtX(editor.document, editor.options, line, x, /*beyond=*/true), line.number});
  keepViewInPlace(engine);
}

void scrollHorizontally(Engine& engine, Pair requestAndPosition) {
  const auto [request, position] = requestAndPosition;
  if (!prepareToScroll(engine)) return;

  Viewport& view = engine.view;
  int left = view.left;
  switch (request) {
    case SB_LINELEFT:
      left -= view.size.cx / 3;
      break;
    case SB_LINERIGHT:
      left += view.size.cx / 3;
      break;
    case SB_PAGEUP:
      left -= view.size.cx;
      break;
    case SB_PAGEDOWN:
      left += view.size.cx;
      break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION:
      left = position;
      break;
    default:
      return;
  }

  // A step at the end of the bar does nothing, but a jump is reported even if it goes nowhere.
  const bool isStep = request == SB_LINELEFT || request == SB_LINERIGHT;
  left = std::clamp(left, 0, horizontalRange());
  if (isStep && left == view.left) return;

  view.left = left;
  engine.editor.dropSelection();
  requestNotification(engine, Notification::scrolledX);
}

void setScrollX(Engine& engine, int left) {
  constexpr int farthest = 1 << 24;
  keepCaretInPlace(engine, std::exchange(engine.view.left, std::clamp(left, -farthest, farthest)));
  acceptScrollX(engine);
}

const MessageTable scrollMessages{
    on(Request<void, Pair>{WM_VSCROLL}, Guard::none, Reach::routedPane, scrollVertically),
    on(Request<void, Pair>{WM_HSCROLL}, Guard::none, Reach::routedPane, scrollHorizontally),
    on(Request<void, SignedPair>{WM_MOUSEWHEEL}, Guard::none, Reach::own, scrollByWheel),
    on(msg::setScrollX, Guard::none, Reach::routedPane, setScrollX),
    on(msg::scrollX, Guard::none, Reach::own, [](Engine& engine) { return engine.view.left; }),
};

}  // namespace
}  // namespace richtext
