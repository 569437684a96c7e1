// What is due for painting, and where on which surface a window draws.
#include "platform/window/scrollbar.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

std::set<Param> dueWindows;  // ids grow from parents to children, so parents come first

// An area of a window on the surface of its top-level window: its corner there, and what the surroundings leave of it.
struct Sight {
  Window topLevel;
  Point origin;
  Rect clip;
};

Sight sightOf(Window window, const WindowState& state, const Rect& area) {
  Sight sight{window, {area.left, area.top}, area};
  for (const WindowState* inner = &state; !inner->isTopLevel;) {
    sight.topLevel = inner->parent;
    const WindowState& outer = *findState(inner->parent);
    const Rect client = clientArea(outer);
    const int dx = inner->bounds.left + client.left, dy = inner->bounds.top + client.top;
    sight.origin = {sight.origin.x + dx, sight.origin.y + dy};
    sight.clip = sight.clip.offsetRect(dx, dy).intersectRect(client);
    inner = &outer;
  }
  return sight;
}

// No screen is larger, and a window may claim to be.
Bitmap emptySurface(const WindowState& state) {
  return {std::clamp(state.bounds.width(), 1, 8192), std::clamp(state.bounds.height(), 1, 8192)};
}

Bitmap& surfaceOf(Window topLevel) {
  WindowState& state = *findState(topLevel);
  if (!state.surface) {
    state.surface = emptySurface(state);
    drawFrame(topLevel);
  }
  return *state.surface;
}

// `visible` in pixels of the surface.
void place(Dc& dc, const Sight& sight, const Region& visible) {
  dc.attach(surfaceOf(sight.topLevel), sight.origin, visible);
  if (display()) display()->windowPainted(sight.topLevel, visible.getRgnBox());
}

// Draws nowhere yet. A class may ask that what was selected into the last one still is in the next.
Dc dcOf(WindowState* state) {
  Bitmap nowhere(1, 1);
  Dc dc(nowhere);
  if (state && state->windowClass->style & CS_OWNDC) {
    if (!state->ownDc) state->ownDc = std::move(dc);
    dc = state->ownDc->share();
  }
  dc.attach(nowhere, {}, {});
  return dc;
}

// Into the client area, but not over visible children; `part` in client pixels.
Dc drawClient(Window window, const Region* part) {
  WindowState* state = findState(window);
  Dc dc = dcOf(state);
  if (!window.isWindowVisible()) return dc;
  const Sight sight = sightOf(window, *state, clientArea(*state));
  Region visible(sight.clip);
  if (part) {
    Region due = *part;
    due.offsetRgn(sight.origin.x, sight.origin.y);
    visible &= due;
  }
  for (const Param id : state->children) {
    const WindowState& child = *findState(Window(id));
    if (!child.isTopLevel && child.style & WS_VISIBLE) visible -= child.bounds.offsetRect(sight.origin.x, sight.origin.y);
  }
  place(dc, sight, visible);
  return dc;
}

// Tells the children that they are due where the window around them is.
void tellChildren(WindowState& state) {
  if (state.exposed.getRgnBox().isRectEmpty()) return;
  const Region uncovered = std::exchange(state.exposed, {});
  for (const Param id : state.children) {
    const WindowState& child = *findState(Window(id));
    if (child.isTopLevel || !(child.style & WS_VISIBLE) || !uncovered.rectInRegion(child.bounds)) continue;
    drawFrame(Window(id));
    const Rect client = clientArea(child);
    Region part = uncovered;
    part.offsetRgn(-child.bounds.left - client.left, -child.bounds.top - client.top);
    expose(Window(id), part);
  }
}

// The window once all around it have told what they know.
WindowState* settled(Window window) {
  WindowState* state = findState(window);
  if (!state) return nullptr;
  if (!state->isTopLevel) settled(state->parent);
  tellChildren(*state);
  return state;
}

void setDue(Window window, WindowState& state, Region due) {
  state.dirty = std::move(due);
  if (!state.dirty.getRgnBox().isRectEmpty()) {
    dueWindows.insert(window.id());
  } else {
    state.needsErase = false;
    dueWindows.erase(window.id());
  }
}

bool mayPaint(Window window) {
  for (const WindowState* state = findState(window); state && state->redrawEnabled; state = findState(state->parent)) {
    if (state->isTopLevel) return true;
  }
  return false;
}

void paint(Window window) {
  const WindowState* state = settled(window);
  if (state && !state->dirty.getRgnBox().isRectEmpty()) window.sendMessage(WM_PAINT);
}

}  // namespace

void expose(Window window, const Region& client) {
  WindowState* state = findState(window);
  if (!state || !window.isWindowVisible()) return;
  Region part = client;
  part &= window.getClientRect();
  if (part.getRgnBox().isRectEmpty()) return;
  state->exposed |= part;
  state->needsErase = true;
  part |= state->dirty;
  setDue(window, *state, std::move(part));
}

void exposeAll(Window window) {
  expose(window, window.getClientRect());
  drawFrame(window);
}

void drawFrame(Window window) {
  const WindowState* state = findState(window);
  if (!state || !window.isWindowVisible()) return;
  const Rect all{0, 0, state->bounds.width(), state->bounds.height()}, client = clientArea(*state);
  if (client.width() == all.width() && client.height() == all.height()) return;

  const Sight sight = sightOf(window, *state, all);
  Region visible(sight.clip);
  visible -= client.offsetRect(sight.origin.x, sight.origin.y);
  Dc dc = dcOf(nullptr);
  place(dc, sight, visible);
  dc.fillRect(all, getSysColor(COLOR_BTNSHADOW));
  const Rect across = scrollBarArea(*state, SB_HORZ), down = scrollBarArea(*state, SB_VERT);
  if (!across.isRectEmpty() && !down.isRectEmpty())
    dc.fillRect({down.left, across.top, down.right, across.bottom}, getSysColor(COLOR_BTNFACE));
  if (!across.isRectEmpty()) drawScrollBar(dc, across, window, SB_HORZ);
  if (!down.isRectEmpty()) drawScrollBar(dc, down, window, SB_VERT);
}

void resizeSurface(WindowState& state) {
  if (!state.surface) return;
  Bitmap larger = emptySurface(state);
  const Size before = state.surface->size(), after = larger.size();
  const Rect kept{0, 0, std::min(before.cx, after.cx), std::min(before.cy, after.cy)};
  Dc(larger).bitBlt(kept, *state.surface, kept);
  state.surface = std::move(larger);
}

bool paintNext(std::set<Param>& painted) {
  for (auto at = dueWindows.begin(); at != dueWindows.end();) {
    const Window window(*at);
    if (!window.isWindowVisible()) {  // being shown will make it due again
      if (WindowState* state = findState(window)) state->dirty = state->exposed = {};
      at = dueWindows.erase(at);
    } else if (mayPaint(window) && painted.insert(*at).second) {
      paint(window);
      return true;
    } else {
      ++at;
    }
  }
  return false;
}

bool hasPendingPaint() {
  return std::any_of(dueWindows.begin(), dueWindows.end(), [](Param id) { return Window(id).isWindowVisible() && mayPaint(Window(id)); });
}

Dc Window::getDc() const { return drawClient(*this, nullptr); }

Paint Window::beginPaint() const {
  WindowState* state = settled(*this);
  if (!state) return {dcOf(nullptr), {}, {}};
  const Region due = state->dirty;
  const bool erase = state->needsErase;
  setDue(*this, *state, {});
  Paint paint{drawClient(*this, &due), due, due.getRgnBox()};
  if (erase) sendMessage(WM_ERASEBKGND, param(&paint.dc));
  return paint;
}

void Window::invalidateRect(std::optional<Rect> part, bool erase) const {
  WindowState* state = findState(*this);
  if (!state || !isWindowVisible()) return;
  const Rect client = getClientRect();
  Region due = state->dirty;
  due |= part ? part->intersectRect(client) : client;
  state->needsErase |= erase;
  setDue(*this, *state, std::move(due));
}

void Window::validateRect(std::optional<Rect> part) const {
  WindowState* state = settled(*this);
  if (!state) return;
  Region due = state->dirty;
  due -= part.value_or(getClientRect());
  setDue(*this, *state, std::move(due));
}

void Window::updateWindow() const {
  if (!isWindowVisible()) return;
  if (mayPaint(*this)) paint(*this);
  for (const Window child : children()) {
    if (const WindowState* state = findState(child); state && !state->isTopLevel) child.updateWindow();
  }
}

Region Window::getUpdateRgn() const {
  const WindowState* state = settled(*this);
  return state ? state->dirty : Region();
}

Bitmap Window::picture() const {
  const WindowState* state = settled(*this);
  if (!state) return {1, 1};
  const Rect all{0, 0, state->bounds.width(), state->bounds.height()};
  Bitmap picture(std::max(1, all.width()), std::max(1, all.height()));
  const Sight sight = sightOf(*this, *state, all);
  if (const std::optional<Bitmap>& surface = findState(sight.topLevel)->surface) {
    const Rect from = sight.clip.intersectRect({0, 0, surface->size().cx, surface->size().cy});
    Dc(picture).bitBlt(from.offsetRect(-sight.origin.x, -sight.origin.y), *surface, from);
  }
  return picture;
}

}  // namespace platform
