// A scroll bar consists of an arrow button at each end, the track between them, and the thumb that slides in the track.
// An "offset" is a distance in pixels along the bar, from its top or left end. A "position" is a value in the bar's range.
#include "platform/window/scrollbar.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

// A held arrow or track repeats its request after a delay and then at a shorter interval, in milliseconds.
constexpr unsigned repeatDelay = 400;
constexpr unsigned repeatInterval = 50;

constexpr int minThumbLength = 16;
constexpr int thumbSideMargin = 3;

// This is SBS_VERT, which is declared with the controls, in a layer above this one.
constexpr unsigned verticalControlStyle = 1;

// The bar on which the user is holding the mouse button.
struct HeldBar {
  Window window{};
  int bar = 0;

  // The request of the part that was pressed. It is SB_THUMBTRACK for the thumb.
  int request = 0;

  // These describe a dragged thumb: the distance from its start to the pointer, and the position that it is displayed at.
  int grabOffset = 0;
  int dragPosition = 0;
};

HeldBar heldBar;

struct BarLayout {
  int length = 0;
  int arrowLength = 0;
  int thumbOffset = 0;

  // This is 0 if the bar is too short for a thumb or has nothing to scroll.
  int thumbLength = 0;

  int trackLength() const { return length - 2 * arrowLength; }
  int thumbTravel() const { return trackLength() - thumbLength; }
};

int maxPosition(const ScrollInfo& info) { return std::max(info.min, info.max - std::max(info.page - 1, 0)); }
int clampPosition(const ScrollInfo& info, int position) { return std::clamp(position, info.min, maxPosition(info)); }

bool isVertical(const WindowState& state, int bar) { return bar == SB_VERT || (bar == SB_CTL && state.style & verticalControlStyle); }

// Returns null if the window does not exist or `bar` names no single bar.
ScrollInfo* findScrollInfo(Window window, int bar) {
  WindowState* state = findState(window);
  return state && bar >= SB_HORZ && bar <= SB_CTL ? &state->scrollBars[bar] : nullptr;
}

// The thumb's share of the track is the page's share of the range.
BarLayout layOutBar(const ScrollInfo& info, int length) {
  BarLayout layout{.length = length, .arrowLength = std::min(scrollBarThickness, length / 2)};
  const int scrollableRange = maxPosition(info) - info.min;
  if (layout.trackLength() < minThumbLength || scrollableRange <= 0) return layout;

  const std::int64_t wholeRange = std::int64_t(info.max) - info.min + 1;
  const int proportionalLength = int(std::int64_t(layout.trackLength()) * info.page / wholeRange);
  layout.thumbLength = std::clamp(proportionalLength, minThumbLength, layout.trackLength());
  layout.thumbOffset = layout.arrowLength + mulDiv(info.pos - info.min, layout.thumbTravel(), scrollableRange);
  return layout;
}

BarLayout currentLayout(const WindowState& state, int bar) {
  const Rect area = scrollBarArea(state, bar);
  return layOutBar(state.scrollBars[bar], isVertical(state, bar) ? area.height() : area.width());
}

int pointerOffset(Window window, const WindowState& state, int bar, Point screen) {
  const Rect area = scrollBarArea(state, bar);
  const Point point = screenToWindow(window, screen);
  return isVertical(state, bar) ? point.y - area.top : point.x - area.left;
}

// Returns the request that a press at this offset makes.
int requestAt(const BarLayout& layout, int offset) {
  if (layout.thumbLength == 0) return offset < layout.length / 2 ? SB_LINEUP : SB_LINEDOWN;
  if (offset < layout.arrowLength) return SB_LINEUP;
  if (offset < layout.thumbOffset) return SB_PAGEUP;
  if (offset < layout.thumbOffset + layout.thumbLength) return SB_THUMBTRACK;
  if (offset < layout.length - layout.arrowLength) return SB_PAGEDOWN;
  return SB_LINEDOWN;
}

enum class ArrowDirection { backward, forward };

// Draws a chevron in the middle of `area`, as a series of short strokes that run along the bar.
void drawArrow(Dc& dc, const Rect& area, bool vertical, ArrowDirection direction, Color color) {
  constexpr int halfWidth = 3;
  constexpr int strokeLength = 2;
  const Point centre{(area.left + area.right) / 2, (area.top + area.bottom) / 2};
  for (int side = -halfWidth; side <= halfWidth; side++) {
    const int along = direction == ArrowDirection::forward ? 1 - std::abs(side) : std::abs(side) - 2;
    const Rect stroke = vertical ? Rect{side, along, side + 1, along + strokeLength} : Rect{along, side, along + strokeLength, side + 1};
    dc.fillRect(stroke.offsetRect(centre.x, centre.y), color);
  }
}

void redrawBar(Window window, int bar) {
  if (bar == SB_CTL) {
    window.invalidateRect({}, /*erase=*/false);
  } else {
    drawFrame(window);
  }
}

// A window's own bar sends the request to that window, and a control sends it to its parent.
// `held` is a copy because the handler may release the bar.
void sendScrollRequest(HeldBar held, int request) {
  const WindowState* state = findState(held.window);
  if (!state) return;

  const unsigned message = isVertical(*state, held.bar) ? WM_VSCROLL : WM_HSCROLL;
  const bool hasPosition = request == SB_THUMBTRACK || request == SB_THUMBPOSITION;
  const Param wParam = makeParam(request, hasPosition ? held.dragPosition : 0);
  if (held.bar == SB_CTL) {
    state->parent.sendMessage(message, wParam, held.window.id());
  } else {
    held.window.sendMessage(message, wParam);
  }
}

void dragThumb(const WindowState& state, Point screen) {
  const ScrollInfo& info = state.scrollBars[heldBar.bar];
  const BarLayout layout = currentLayout(state, heldBar.bar);
  int position = info.pos;
  if (layout.thumbTravel() > 0) {
    const int thumbOffset = pointerOffset(heldBar.window, state, heldBar.bar, screen) - heldBar.grabOffset;
    const int travelled = std::clamp(thumbOffset - layout.arrowLength, 0, layout.thumbTravel());
    position = info.min + mulDiv(travelled, maxPosition(info) - info.min, layout.thumbTravel());
  }
  if (position == heldBar.dragPosition) return;

  heldBar.dragPosition = position;
  redrawBar(heldBar.window, heldBar.bar);
  sendScrollRequest(heldBar, SB_THUMBTRACK);
}

void finishScrolling(const HeldBar& released) {
  redrawBar(released.window, released.bar);
  sendScrollRequest(released, SB_ENDSCROLL);
}

}  // namespace

void drawScrollBar(Dc& dc, const Rect& area, Window window, int bar) {
  const WindowState* state = findState(window);
  if (!state) return;

  // A dragged thumb follows the pointer, whatever position the window has set.
  ScrollInfo info = state->scrollBars[bar];
  const bool isDragged = heldBar.window == window && heldBar.bar == bar && heldBar.request == SB_THUMBTRACK;
  if (isDragged) info.pos = heldBar.dragPosition;

  const bool vertical = isVertical(*state, bar);
  const BarLayout layout = layOutBar(info, vertical ? area.height() : area.width());
  const auto section = [&](int offset, int length, int sideMargin) {
    return vertical ? Rect{area.left + sideMargin, area.top + offset, area.right - sideMargin, area.top + offset + length}
                    : Rect{area.left + offset, area.top + sideMargin, area.left + offset + length, area.bottom - sideMargin};
  };

  const bool canScroll = maxPosition(info) > info.min && window.isWindowEnabled();
  const Color arrowColor = getSysColor(canScroll ? COLOR_GRAYTEXT : COLOR_BTNSHADOW);
  dc.fillRect(area, getSysColor(COLOR_BTNFACE));
  drawArrow(dc, section(0, layout.arrowLength, 0), vertical, ArrowDirection::backward, arrowColor);
  drawArrow(dc, section(layout.length - layout.arrowLength, layout.arrowLength, 0), vertical, ArrowDirection::forward, arrowColor);

  if (canScroll && layout.thumbLength > 0) {
    dc.fillRect(section(layout.thumbOffset, layout.thumbLength, thumbSideMargin),
                getSysColor(isDragged ? COLOR_GRAYTEXT : COLOR_BTNSHADOW));
  }
}

void pressScrollBar(Window window, int bar, Point screen) {
  if (!window.isWindowEnabled()) return;

  const WindowState& state = *findState(window);
  const BarLayout layout = currentLayout(state, bar);
  const int offset = pointerOffset(window, state, bar, screen);
  heldBar = {.window = window,
             .bar = bar,
             .request = requestAt(layout, offset),
             .grabOffset = offset - layout.thumbOffset,
             .dragPosition = state.scrollBars[bar].pos};
  if (heldBar.request == SB_THUMBTRACK) return redrawBar(window, bar);

  scheduleScrollBarRepeat(repeatDelay);
  sendScrollRequest(heldBar, heldBar.request);
}

void repeatScrollBar() {
  // The timer may stem from an earlier press, so the bar may have been released or be held by its thumb now.
  const WindowState* state = findState(heldBar.window);
  if (!state || heldBar.request == SB_THUMBTRACK) return;
  scheduleScrollBarRepeat(repeatInterval);

  // Repeating pauses while the pointer is off the part that was pressed. Paging thus stops when the thumb reaches the pointer.
  const bool isOverBar = scrollBarArea(*state, heldBar.bar).ptInRect(screenToWindow(heldBar.window, getCursorPos()));
  const int offset = pointerOffset(heldBar.window, *state, heldBar.bar, getCursorPos());
  if (isOverBar && requestAt(currentLayout(*state, heldBar.bar), offset) == heldBar.request) sendScrollRequest(heldBar, heldBar.request);
}

bool trackScrollBar(Point screen, bool buttonReleased) {
  const WindowState* state = findState(heldBar.window);
  if (!state) return false;
  if (heldBar.request == SB_THUMBTRACK) dragThumb(*state, screen);

  if (buttonReleased) {
    const HeldBar released = std::exchange(heldBar, {});
    if (released.request == SB_THUMBTRACK) sendScrollRequest(released, SB_THUMBPOSITION);
    finishScrolling(released);
  }
  return true;
}

void cancelScrollBar(Window window) {
  if (heldBar.window && (!window || window == heldBar.window)) finishScrolling(std::exchange(heldBar, {}));
}

ScrollInfo Window::getScrollInfo(int bar) const {
  const ScrollInfo* info = findScrollInfo(*this, bar);
  return info ? *info : ScrollInfo();
}

void Window::setScrollInfo(int bar, const ScrollInfo& info) const {
  ScrollInfo* stored = findScrollInfo(*this, bar);
  if (!stored) return;

  *stored = info;
  stored->pos = clampPosition(info, info.pos);
  if (bar != SB_CTL) showScrollBar(bar, info.max > info.min);
  redrawBar(*this, bar);
}

int Window::getScrollPos(int bar) const { return getScrollInfo(bar).pos; }

void Window::setScrollPos(int bar, int position) const {
  ScrollInfo* info = findScrollInfo(*this, bar);
  if (!info) return;

  const int previous = std::exchange(info->pos, clampPosition(*info, position));
  if (info->pos != previous) redrawBar(*this, bar);
}

void Window::showScrollBar(int bar, bool show) const {
  if (bar == SB_CTL) {
    showWindow(show ? SW_SHOW : SW_HIDE);
    return;
  }
  WindowState* state = findState(*this);
  if (!state) return;

  const unsigned barStyles = (bar == SB_HORZ ? 0 : WS_VSCROLL) | (bar == SB_VERT ? 0 : WS_HSCROLL);
  const auto updated = [&](unsigned style) { return show ? style | barStyles : style & ~barStyles; };
  state->style = updated(state->style);
  setBounds(*this, state->bounds, updated(state->frameStyle), Repaint::yes);
}

}  // namespace platform
