#include "platform/window/scrollbar.h"

#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

constexpr unsigned firstRepeat = 400, nextRepeat = 50;
constexpr int arrowLength = 16, leastThumb = 16;

struct Held {  // the bar that the mouse holds
  Window window;
  int bar = 0;
  int code = 0;       // SB_THUMBTRACK: the thumb
  int grabbedAt = 0;  // from the beginning of the thumb
  int position = 0;   // of the thumb while it is dragged
} held;

// Lengths along the bar, from its upper or left end.
struct Layout {
  int length, arrow, thumbStart, thumbLength;
};

int lastPosition(const ScrollInfo& info) { return std::max(info.min, info.max - std::max(info.page - 1, 0)); }
int withinRange(const ScrollInfo& info, int position) { return std::clamp(position, info.min, lastPosition(info)); }

bool isUpright(const WindowState& state, int bar) { return bar == SB_VERT || (bar == SB_CTL && state.style & 1); }

Layout layoutOf(const ScrollInfo& info, int length, int position) {
  Layout layout{length, std::min(arrowLength, length / 2), 0, 0};
  const int shaft = length - 2 * layout.arrow;
  const int steps = lastPosition(info) - info.min;
  if (length < 3 * arrowLength || steps <= 0) return layout;
  layout.thumbLength = std::clamp(int(std::int64_t(shaft) * info.page / (std::int64_t(info.max) - info.min + 1)), leastThumb, shaft);
  layout.thumbStart = layout.arrow + mulDiv(position - info.min, shaft - layout.thumbLength, steps);
  return layout;
}

// An arrowhead, two pixels thick, that points to the beginning or the end of the bar.
void drawArrow(Dc& dc, const Rect& area, bool upright, bool forward, Color color) {
  const int middleX = (area.left + area.right) / 2, middleY = (area.top + area.bottom) / 2;
  for (int i = -3; i <= 3; i++) {
    const int depth = forward ? 1 - std::abs(i) : std::abs(i) - 2;
    const int x = upright ? middleX + i : middleX + depth, y = upright ? middleY + depth : middleY + i;
    dc.fillRect({x, y, x + (upright ? 1 : 2), y + (upright ? 2 : 1)}, color);
  }
}

int lengthOf(const Rect& area, bool upright) { return upright ? area.height() : area.width(); }

void redraw(Window window, int bar) {
  if (bar == SB_CTL) return window.invalidateRect({}, false);
  drawFrame(window);
}

void report(const Held& from, int code) {
  const WindowState* state = findState(from.window);
  if (!state) return;
  const bool thumb = code == SB_THUMBTRACK || code == SB_THUMBPOSITION;
  const Window to = from.bar == SB_CTL ? state->parent : from.window;
  to.sendMessage(isUpright(*state, from.bar) ? WM_VSCROLL : WM_HSCROLL, makeParam(code, thumb ? from.position : 0),
                 from.bar == SB_CTL ? from.window.id() : 0);
}

// Along the bar, and far away when the point is beside it.
int placeAlong(const WindowState& state, Window window, int bar, Point screen, bool& beside) {
  const Rect area = scrollBarArea(state, bar), client = clientArea(state);
  const Point inClient = window.screenToClient(screen);
  const Point point{inClient.x + client.left, inClient.y + client.top};
  beside = !area.ptInRect(point);
  return isUpright(state, bar) ? point.y - area.top : point.x - area.left;
}

Layout layoutNow(const WindowState& state, int bar) {
  const ScrollInfo& info = state.scrollBars[bar];
  return layoutOf(info, lengthOf(scrollBarArea(state, bar), isUpright(state, bar)), info.pos);
}

int codeAt(const Layout& layout, int place) {
  if (place < layout.arrow) return SB_LINEUP;
  if (place >= layout.length - layout.arrow) return SB_LINEDOWN;
  if (!layout.thumbLength) return place < layout.length / 2 ? SB_LINEUP : SB_LINEDOWN;
  if (place < layout.thumbStart) return SB_PAGEUP;
  return place < layout.thumbStart + layout.thumbLength ? SB_THUMBTRACK : SB_PAGEDOWN;
}

void dragThumb(const WindowState& state, Point screen) {
  bool beside;
  const int place = placeAlong(state, held.window, held.bar, screen, beside) - held.grabbedAt;
  const ScrollInfo& info = state.scrollBars[held.bar];
  const Layout layout = layoutNow(state, held.bar);
  const int way = layout.length - 2 * layout.arrow - layout.thumbLength;
  const int position =
      way > 0 ? withinRange(info, info.min + mulDiv(std::clamp(place - layout.arrow, 0, way), lastPosition(info) - info.min, way))
              : info.pos;
  if (position == held.position) return;
  held.position = position;
  redraw(held.window, held.bar);
  report(Held(held), SB_THUMBTRACK);
}

}  // namespace

void drawScrollBar(Dc& dc, const Rect& area, Window window, int bar) {
  const WindowState* state = findState(window);
  if (!state) return;
  const bool upright = isUpright(*state, bar), dragged = held.window == window && held.bar == bar && held.code == SB_THUMBTRACK;
  const ScrollInfo& info = state->scrollBars[bar];
  const Layout layout = layoutOf(info, lengthOf(area, upright), dragged ? held.position : info.pos);
  const bool usable = lastPosition(info) > info.min && !(state->style & WS_DISABLED);

  dc.fillRect(area, getSysColor(COLOR_BTNFACE));
  const Color arrows = getSysColor(usable ? COLOR_GRAYTEXT : COLOR_BTNSHADOW);
  const int arrow = layout.arrow;
  drawArrow(dc,
            upright ? Rect{area.left, area.top, area.right, area.top + arrow} : Rect{area.left, area.top, area.left + arrow, area.bottom},
            upright, false, arrows);
  drawArrow(
      dc,
      upright ? Rect{area.left, area.bottom - arrow, area.right, area.bottom} : Rect{area.right - arrow, area.top, area.right, area.bottom},
      upright, true, arrows);
  if (!usable || !layout.thumbLength) return;
  const int start = layout.thumbStart, end = start + layout.thumbLength;
  const Rect thumb = upright ? Rect{area.left + 3, area.top + start, area.right - 3, area.top + end}
                             : Rect{area.left + start, area.top + 3, area.left + end, area.bottom - 3};
  dc.fillRect(thumb, getSysColor(dragged ? COLOR_GRAYTEXT : COLOR_BTNSHADOW));
}

void pressScrollBar(Window window, int bar, Point screen) {
  const WindowState* state = findState(window);
  if (!state || state->style & WS_DISABLED) return;
  bool beside;
  const int place = placeAlong(*state, window, bar, screen, beside);
  const Layout layout = layoutNow(*state, bar);
  held = {window, bar, codeAt(layout, place), place - layout.thumbStart, state->scrollBars[bar].pos};
  if (held.code == SB_THUMBTRACK) return redraw(window, bar);
  repeatScrollBarAfter(firstRepeat);
  report(Held(held), held.code);
}

void repeatScrollBar() {
  const WindowState* state = findState(held.window);
  if (!state) return;
  repeatScrollBarAfter(nextRepeat);
  bool beside;
  const int place = placeAlong(*state, held.window, held.bar, getCursorPos(), beside);
  if (!beside && codeAt(layoutNow(*state, held.bar), place) == held.code) report(Held(held), held.code);
}

bool trackScrollBar(Point screen, bool released) {
  const WindowState* state = findState(held.window);
  if (!state) return false;
  if (held.code == SB_THUMBTRACK) dragThumb(*state, screen);
  if (released) {
    const Held before = std::exchange(held, {});
    if (before.code == SB_THUMBTRACK) report(before, SB_THUMBPOSITION);
    redraw(before.window, before.bar);
    report(before, SB_ENDSCROLL);
  }
  return true;
}

void cancelScrollBar(Window of) {
  if (!held.window || (of && of != held.window)) return;
  const Held before = std::exchange(held, {});
  redraw(before.window, before.bar);
  report(before, SB_ENDSCROLL);
}

ScrollInfo Window::getScrollInfo(int bar) const {
  const WindowState* state = findState(*this);
  return state && bar >= 0 && bar <= SB_CTL ? state->scrollBars[bar] : ScrollInfo();
}

void Window::setScrollInfo(int bar, const ScrollInfo& info) const {
  WindowState* state = findState(*this);
  if (!state || bar < 0 || bar > SB_CTL) return;
  state->scrollBars[bar] = info;
  state->scrollBars[bar].pos = withinRange(info, info.pos);
  if (bar != SB_CTL) showScrollBar(bar, info.max > info.min);
  redraw(*this, bar);
}

int Window::getScrollPos(int bar) const { return getScrollInfo(bar).pos; }

void Window::setScrollPos(int bar, int position) const {
  WindowState* state = findState(*this);
  if (!state || bar < 0 || bar > SB_CTL) return;
  ScrollInfo& info = state->scrollBars[bar];
  const int before = std::exchange(info.pos, withinRange(info, position));
  if (info.pos != before) redraw(*this, bar);
}

void Window::showScrollBar(int bar, bool show) const {
  if (bar == SB_CTL) {
    showWindow(show ? SW_SHOW : SW_HIDE);
    return;
  }
  WindowState* state = findState(*this);
  if (!state) return;
  const unsigned bits = (bar == SB_HORZ ? 0 : WS_VSCROLL) | (bar == SB_VERT ? 0 : WS_HSCROLL);
  state->style = show ? state->style | bits : state->style & ~bits;
  setBounds(*this, state->bounds, show ? state->frameStyle | bits : state->frameStyle & ~bits, true);
}

}  // namespace platform
