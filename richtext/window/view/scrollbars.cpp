#include "richtext/window/view/scrollbars.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>
#include <utility>

#include "platform/window/input.h"
#include "richtext/layout/pieces.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/input/navigation.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/paint.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int verticalRange = 100;
constexpr int linesPerNotch = 3;

// The view can be scrolled sideways by 22 inches.
int horizontalRange() { return 22 * screenDevice().logPixelsX; }

struct ScrollBar {
  bool isOwn = false;
  bool isParents = false;

  // The position that was set last. Asking the parent after every message would flood it.
  std::optional<int> position{};
};

struct ThumbTip {
  int thumbPosition = 0;
  int percent = 0;
};

struct ScrollState {
  ScrollBar horizontal{};
  ScrollBar vertical{};
  std::optional<ThumbTip> tip{};

  // Where the caret's line was in the view when the user began to drag the thumb, or nullopt if he does not.
  std::optional<long long> caretYBeforeDrag{};
};

ScrollState& scrollStateOf(Engine& engine) { return engine.state.get<ScrollState>(); }

int lastLineNumber(const Engine& engine) { return engine.editor.text().totals().lines - 1; }

int verticalPosition(const Engine& engine) {
  const Editor& editor = engine.editor;
  const LineView line = editor.options.scrollsWithoutCaret ? editor.text().lineAtY(engine.view.top) : editor.caretLine();
  return lastLineNumber(engine) == 0 ? 0 : int(1LL * line.number * verticalRange / lastLineNumber(engine));
}

// What differs between the two bars.
struct Axis {
  int bar;
  ScrollBar ScrollState::*state;
  NotificationDetails::Scrolling NotificationDetails::*details;
  Notification ask;
  Notification set;
  Notification range;
};

constexpr Axis horizontalAxis{SB_HORZ,
                              &ScrollState::horizontal,
                              &NotificationDetails::horizontal,
                              Notification::askScrollX,
                              Notification::setScrollX,
                              Notification::rangeX};
constexpr Axis verticalAxis{SB_VERT,
                            &ScrollState::vertical,
                            &NotificationDetails::vertical,
                            Notification::askScrollY,
                            Notification::setScrollY,
                            Notification::rangeY};

void syncBar(Engine& engine, const Axis& axis, int position) {
  ScrollBar& bar = scrollStateOf(engine).*axis.state;
  if (std::exchange(bar.position, position) == position) return;

  if (bar.isOwn) {
    engine.window.setScrollPos(axis.bar, position);
  } else if (bar.isParents && loWord(notify(engine, axis.ask)) != position) {
    (detailsOf(engine).*axis.details).band.x = position;
    notify(engine, axis.set);
  }
}

void useParentsBar(Engine& engine, const Axis& axis, bool isParents, int range) {
  ScrollBar& bar = scrollStateOf(engine).*axis.state;
  bar.isParents = isParents;
  bar.position.reset();
  (detailsOf(engine).*axis.details).range = range;
  notify(engine, axis.range);
  syncScrollBars(engine);
}

// ---- Vertical scrolling

int lineOfThumb(const Engine& engine, int position) {
  return int(1LL * lastLineNumber(engine) * std::min(position, verticalRange) / verticalRange);
}

void showThumbTip(Engine& engine, int position) {
  if (!engine.editor.options.showsThumbTip) return;

  const int percent = int((lineOfThumb(engine, position) + 1LL) * 100 / (lastLineNumber(engine) + 1));
  scrollStateOf(engine).tip = ThumbTip{std::min(position, verticalRange), percent};
  holdNotifications(engine);
  repaintView(engine);
}

void removeThumbTip(Engine& engine) {
  if (!std::exchange(scrollStateOf(engine).tip, std::nullopt)) return;

  resumeNotifications(engine);
  repaintView(engine);
}

// The caret's line keeps its place in the window. While the thumb is being dragged, only the caret moves; the text follows at the release.
void moveCaretToThumb(Engine& engine, int request, int position) {
  Editor& editor = engine.editor;
  const Text& text = editor.text();
  const DocumentPoint caret = caretPoint(editor);
  const long long lineTop = text.before(lineOfThumb(engine, position)).height;
  const LineView line = text.lineAtY(lineTop);
  const bool extends = getKeyState(VK_SHIFT) < 0 && !editor.options.readOnly;
  editor.moveCaret(line.at(columnAtX(editor.document, editor.options, line, caret.x)), {.extends = extends});

  std::optional<long long>& caretY = scrollStateOf(engine).caretYBeforeDrag;
  if (!caretY) caretY = caret.y - engine.view.top;
  if (request == SB_THUMBTRACK) return keepViewInPlace(engine);
  engine.view.top = std::max(lineTop - *std::exchange(caretY, std::nullopt), 0LL);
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
  mention(engine, Notification::caretMoved);
  return engine.editor.options.scrollsWithoutCaret || endFieldEdit(engine);
}

// `requestAndPosition` is the wParam of WM_VSCROLL.
void scrollVertically(Engine& engine, Pair requestAndPosition) {
  const auto [request, position] = requestAndPosition;
  if (!prepareToScroll(engine)) return;

  request == SB_THUMBTRACK ? showThumbTip(engine, position) : removeThumbTip(engine);
  if (request == SB_ENDSCROLL) {
    forgetGoalX(engine);
    scrollStateOf(engine).vertical.position.reset();
    scrollStateOf(engine).caretYBeforeDrag.reset();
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
  mention(engine, Notification::scrolledX);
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
    on(msg::reportsScrollX, Guard::none, Reach::routedPane,
       [](Engine& engine, bool reports) { useParentsBar(engine, horizontalAxis, reports, horizontalRange()); }),
    on(msg::reportsScrollY, Guard::none, Reach::routedPane,
       [](Engine& engine, bool reports) { useParentsBar(engine, verticalAxis, reports, verticalRange); }),
};

}  // namespace

void setUpScrollBars(Engine& engine) {
  ScrollState& state = scrollStateOf(engine);
  state.horizontal.isOwn = engine.style & WS_HSCROLL;
  state.vertical.isOwn = engine.style & WS_VSCROLL;
  if (state.horizontal.isOwn) engine.window.setScrollInfo(SB_HORZ, {.max = horizontalRange()});
  if (state.vertical.isOwn) engine.window.setScrollInfo(SB_VERT, {.max = verticalRange});
}

bool isThumbDragged(Engine& engine) { return scrollStateOf(engine).caretYBeforeDrag.has_value(); }

void syncScrollBars(Engine& engine) {
  syncBar(engine, horizontalAxis, engine.view.left);
  if (!scrollStateOf(engine).tip) syncBar(engine, verticalAxis, verticalPosition(engine));
}

void paintThumbTip(Engine& engine, Dc& dc) {
  const std::optional<ThumbTip>& tip = scrollStateOf(engine).tip;
  if (!tip) return;

  const int width = getSystemMetrics(SM_CXHTHUMB) + 2 * getSystemMetrics(SM_CXHSCROLL);
  const int height = getSystemMetrics(SM_CYVTHUMB) + 2 * getSystemMetrics(SM_CYVSCROLL);
  const Rect view = viewRect(engine.view);
  const Rect box =
      Rect{-width, 0, 0, height}.offsetRect(view.right, view.top + (view.height() - height) * tip->thumbPosition / verticalRange);

  dc.selectObject(blackPen);
  dc.selectObject(Brush(getSysColor(COLOR_BTNFACE)));
  dc.rectangle(box);
  dc.selectObject(Font());
  dc.setTextColor(blackColor);
  dc.setBkMode(TRANSPARENT);
  dc.drawText(std::to_string(tip->percent) + " %", box, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

}  // namespace richtext
