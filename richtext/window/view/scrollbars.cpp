#include "richtext/window/view/scrollbars.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int verticalRange = 100;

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

  // Where the caret's line was in the view when the user began to drag the thumb, or nullopt without a drag.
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

const MessageTable scrollBarMessages{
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

void syncScrollBars(Engine& engine) {
  syncBar(engine, horizontalAxis, engine.view.left);
  if (!scrollStateOf(engine).tip) syncBar(engine, verticalAxis, verticalPosition(engine));
}

int horizontalRange() { return 22 * screenDevice().logPixelsX; }

int lineOfThumb(const Engine& engine, int position) {
  return int(1LL * lastLineNumber(engine) * std::min(position, verticalRange) / verticalRange);
}

void forgetThumbPosition(Engine& engine) { scrollStateOf(engine).vertical.position.reset(); }

void beginThumbDrag(Engine& engine, long long caretY) {
  std::optional<long long>& caretYBeforeDrag = scrollStateOf(engine).caretYBeforeDrag;
  if (!caretYBeforeDrag) caretYBeforeDrag = caretY;
}

std::optional<long long> endThumbDrag(Engine& engine) { return std::exchange(scrollStateOf(engine).caretYBeforeDrag, std::nullopt); }

bool isThumbDragged(Engine& engine) { return scrollStateOf(engine).caretYBeforeDrag.has_value(); }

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
