// Invalid regions, and the Dcs through which windows draw on the surface of their top-level window.
//
// Each pixel of a surface belongs to one window, the topmost there: a child lies above its parent and above the siblings that were created
// before it. Every Dc is clipped to the pixels of its window, so no window can paint over another.
//
// When part of a window is uncovered, its descendants in that part need painting too. Marking them at once would make it quadratic to
// create or destroy thousands of siblings. So `expose` only records the region in the window, and the children are marked when the
// invalid region of the window or of a descendant is next needed.
#include <algorithm>
#include <optional>
#include <utility>

#include "platform/window/scrollbar.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

// A window may be given any size, but its surface need not be larger than a screen can be.
constexpr int maxSurfaceExtent = 8192;

// The windows with a non-empty invalid region. Because of the order of ids, parents are painted before their children.
WindowIds dirtyWindows;

bool isEmpty(const Region& region) { return region.getRgnBox().isRectEmpty(); }

// Returns the whole window in window coordinates.
Rect windowArea(const WindowState& state) { return {0, 0, state.bounds.width(), state.bounds.height()}; }

bool isVisibleInParent(const WindowState& child) { return !child.isTopLevel && child.style & WS_VISIBLE; }

// Says where an area of a window lies on the surface of its top-level window.
struct SurfaceLocation {
  Window topLevel;

  // The area's top left corner.
  Point origin;

  // The part of the area that the window's ancestors do not cut off.
  Rect clip;

  // The part of `clip` that is not covered by siblings of the window or of its ancestors. Its own children do not count.
  Region uncovered;
};

// Removes from `region` what is covered by the siblings that lie above a child.
void subtractSiblingsAbove(Region& region, Window child, const WindowState& parent, Point parentOrigin) {
  const WindowIds nearby = parent.childPlaces.near(findState(child)->bounds);
  for (auto id = nearby.upper_bound(child.id()); id != nearby.end(); ++id) {
    const WindowState& sibling = *findState(Window(*id));
    if (isVisibleInParent(sibling)) region -= sibling.bounds.offsetRect(parentOrigin.x, parentOrigin.y);
  }
}

// `area` is in window coordinates.
SurfaceLocation locateOnSurface(Window window, const WindowState& state, const Rect& area) {
  SurfaceLocation location{window, {area.left, area.top}, area, area};
  for (const WindowState* child = &state; !child->isTopLevel; child = enclosingState(*child)) {
    const WindowState& parent = *enclosingState(*child);
    const Rect parentClient = clientArea(parent);
    const int dx = parentClient.left + child->bounds.left;
    const int dy = parentClient.top + child->bounds.top;
    location.origin = {location.origin.x + dx, location.origin.y + dy};
    location.clip = location.clip.offsetRect(dx, dy).intersectRect(parentClient);

    location.uncovered.offsetRgn(dx, dy);
    location.uncovered &= parentClient;
    subtractSiblingsAbove(location.uncovered, location.topLevel, parent, {parentClient.left, parentClient.top});
    location.topLevel = child->parent;
  }
  return location;
}

// Returns the part of `region`, which is in client pixels, that belongs to the window itself. The result is in pixels of the surface.
// `location` is that of the client area.
Region ownPixels(const WindowState& state, const SurfaceLocation& location, Region region) {
  for (const Param id : state.children) {
    const WindowState& child = *findState(Window(id));
    if (isVisibleInParent(child)) region -= child.bounds;
  }
  region.offsetRgn(location.origin.x, location.origin.y);
  region &= location.uncovered;
  return region;
}

Surface allocateSurface(const WindowState& state) {
  const Size size{std::clamp(state.bounds.width(), 1, maxSurfaceExtent), std::clamp(state.bounds.height(), 1, maxSurfaceExtent)};
  Surface surface{.bitmap = Bitmap(size.cx, size.cy)};
  if (currentDisplay()) surface.enlargement = currentDisplay()->enlargement();
  if (surface.enlargement.factor == 1) return surface;

  const auto [width, height] = surface.enlargement.enlarge(size);
  surface.enlarged.emplace(width, height);
  return surface;
}

// Copies what fits from the top left corner.
void copyPixels(const Bitmap& from, Bitmap& to) {
  const Rect common{0, 0, std::min(from.size().cx, to.size().cx), std::min(from.size().cy, to.size().cy)};
  Dc(to).bitBlt(common, from, common);
}

Surface& ensureSurface(Window topLevel) {
  WindowState& state = *findState(topLevel);
  if (!state.surface) {
    state.surface = allocateSurface(state);
    drawFrame(topLevel);
  }
  return *state.surface;
}

// Directs the Dc at the surface, limited to `visible` in pixels of the surface. The display assumes that all of that will be drawn on.
void attachToSurface(Dc& dc, const SurfaceLocation& location, const Region& visible) {
  Surface& surface = ensureSurface(location.topLevel);
  dc.attach(surface.bitmap, location.origin, visible);
  if (surface.enlarged) dc.attachEnlarged(*surface.enlarged, location.origin, surface.enlargement);
  if (currentDisplay()) currentDisplay()->windowPainted(location.topLevel, visible.getRgnBox());
}

// Returns a Dc that draws nowhere yet. For a window with CS_OWNDC it has the settings that the previous Dc left. `state` may be null.
Dc createDetachedDc(WindowState* state) {
  Bitmap placeholder(1, 1);
  Dc dc(placeholder);
  if (state && state->windowClass->style & CS_OWNDC) {
    if (!state->ownDc) state->ownDc = std::move(dc);
    dc = state->ownDc->share();
  }
  dc.attach(placeholder, {}, {});
  return dc;
}

// Returns a Dc that draws within `clip`, in client pixels, except where other windows cover this one.
Dc createClientDc(Window window, const Region& clip) {
  WindowState* state = findState(window);
  Dc dc = createDetachedDc(state);
  if (!window.isWindowVisible()) return dc;

  const SurfaceLocation location = locateOnSurface(window, *state, clientArea(*state));
  attachToSurface(dc, location, ownPixels(*state, location, clip));
  return dc;
}

// Passes the window's exposed region on to the children that it touches.
void exposeChildren(WindowState& state) {
  if (isEmpty(state.exposed)) return;

  const Region exposed = std::exchange(state.exposed, {});
  for (const Param id : state.children) {
    const WindowState& child = *findState(Window(id));
    if (!isVisibleInParent(child) || !exposed.rectInRegion(child.bounds)) continue;
    drawFrame(Window(id));

    const Rect childClient = clientArea(child);
    Region inChild = exposed;
    inChild.offsetRgn(-child.bounds.left - childClient.left, -child.bounds.top - childClient.top);
    expose(Window(id), inChild);
  }
}

// Works like findState, but first passes down the exposed regions of all ancestors, so that the state's invalid region is complete.
WindowState* findUpToDateState(Window window) {
  WindowState* state = findState(window);
  if (!state) return nullptr;
  if (!state->isTopLevel) findUpToDateState(state->parent);
  exposeChildren(*state);
  return state;
}

// This must follow every change of `state.dirty`.
void updateDirtyWindows(Window window, WindowState& state) {
  if (isEmpty(state.dirty)) {
    state.needsErase = false;
    dirtyWindows.erase(window.id());
  } else {
    dirtyWindows.insert(window.id());
  }
}

// Returns false if WM_SETREDRAW has suspended painting for the window or an ancestor.
bool isRedrawEnabled(Window window) {
  for (const WindowState* state = findState(window); state && state->redrawEnabled; state = enclosingState(*state)) {
    if (state->isTopLevel) return true;
  }
  return false;
}

void paintIfDirty(Window window) {
  const WindowState* state = findUpToDateState(window);
  if (state && !isEmpty(state->dirty)) window.sendMessage(WM_PAINT);
}

}  // namespace

Region visibleOnSurface(Window window, const Rect& area) {
  const WindowState* state = findState(window);
  if (!state || !window.isWindowVisible()) return {};
  return ownPixels(*state, locateOnSurface(window, *state, clientArea(*state)), area);
}

void expose(Window window, const Region& region) {
  WindowState* state = findState(window);
  if (!state || !window.isWindowVisible()) return;

  Region inClient = region;
  inClient &= window.getClientRect();
  if (isEmpty(inClient)) return;

  state->exposed |= inClient;
  state->dirty |= inClient;
  state->needsErase = true;
  updateDirtyWindows(window, *state);
}

void exposeAll(Window window) {
  expose(window, window.getClientRect());
  drawFrame(window);
}

void drawFrame(Window window) {
  const WindowState* state = findState(window);
  if (!state || !window.isWindowVisible()) return;

  const Rect whole = windowArea(*state);
  const Rect client = clientArea(*state);
  const bool hasFrame = client.width() != whole.width() || client.height() != whole.height();
  if (!hasFrame) return;

  const SurfaceLocation location = locateOnSurface(window, *state, whole);
  Region frame = location.uncovered;
  frame -= client.offsetRect(location.origin.x, location.origin.y);
  Dc dc = createDetachedDc(nullptr);
  attachToSurface(dc, location, frame);

  // The whole frame is filled with the border's color. The scroll bars, and the corner between them, are drawn over it.
  dc.fillRect(whole, getSysColor(COLOR_BTNSHADOW));
  const Rect horizontalBar = scrollBarArea(*state, SB_HORZ);
  const Rect verticalBar = scrollBarArea(*state, SB_VERT);
  if (!horizontalBar.isRectEmpty() && !verticalBar.isRectEmpty()) {
    dc.fillRect({verticalBar.left, horizontalBar.top, verticalBar.right, horizontalBar.bottom}, getSysColor(COLOR_BTNFACE));
  }
  if (!horizontalBar.isRectEmpty()) drawScrollBar(dc, horizontalBar, window, SB_HORZ);
  if (!verticalBar.isRectEmpty()) drawScrollBar(dc, verticalBar, window, SB_VERT);
}

void resizeSurface(WindowState& state) {
  if (!state.surface) return;

  Surface resized = allocateSurface(state);
  copyPixels(state.surface->bitmap, resized.bitmap);
  if (state.surface->enlarged && resized.enlarged) copyPixels(*state.surface->enlarged, *resized.enlarged);
  state.surface = std::move(resized);
}

bool paintNextWindow(WindowIds& alreadyPainted) {
  for (auto id = dirtyWindows.begin(); id != dirtyWindows.end();) {
    const Window window(*id);

    // A window that was hidden or destroyed meanwhile is dropped. Showing it again will invalidate all of it.
    if (!window.isWindowVisible()) {
      if (WindowState* state = findState(window)) {
        state->dirty = {};
        state->exposed = {};
      }
      id = dirtyWindows.erase(id);
      continue;
    }

    if (isRedrawEnabled(window) && !alreadyPainted.contains(window.id())) {
      alreadyPainted.insert(window.id());
      paintIfDirty(window);
      return true;
    }
    ++id;
  }
  return false;
}

bool hasPendingPaint() {
  return std::ranges::any_of(dirtyWindows, [](Param id) { return Window(id).isWindowVisible() && isRedrawEnabled(Window(id)); });
}

Dc Window::getDc() const { return createClientDc(*this, getClientRect()); }

Paint Window::beginPaint() const {
  WindowState* state = findUpToDateState(*this);
  if (!state) return {createDetachedDc(nullptr), {}, {}};

  const bool needsErase = state->needsErase;
  const Region dirty = std::exchange(state->dirty, {});
  updateDirtyWindows(*this, *state);

  Paint paint{createClientDc(*this, dirty), dirty, dirty.getRgnBox()};
  if (needsErase) sendMessage(WM_ERASEBKGND, param(&paint.dc));
  return paint;
}

void Window::invalidateRect(std::optional<Rect> part, bool erase) const {
  WindowState* state = findState(*this);
  if (!state || !isWindowVisible()) return;

  const Rect client = getClientRect();
  state->dirty |= part ? part->intersectRect(client) : client;
  if (erase) state->needsErase = true;
  updateDirtyWindows(*this, *state);
}

void Window::validateRect(std::optional<Rect> part) const {
  WindowState* state = findUpToDateState(*this);
  if (!state) return;

  state->dirty -= part.value_or(getClientRect());
  updateDirtyWindows(*this, *state);
}

void Window::updateWindow() const {
  if (!isWindowVisible()) return;
  if (isRedrawEnabled(*this)) paintIfDirty(*this);

  for (const Window child : children()) {
    const WindowState* state = findState(child);
    if (state && !state->isTopLevel) child.updateWindow();
  }
}

Region Window::getUpdateRgn() const {
  const WindowState* state = findUpToDateState(*this);
  return state ? state->dirty : Region();
}

Bitmap Window::picture() const {
  const WindowState* state = findUpToDateState(*this);
  if (!state) return {1, 1};

  const Rect whole = windowArea(*state);
  const SurfaceLocation location = locateOnSurface(*this, *state, whole);
  Bitmap picture(std::max(1, whole.width()), std::max(1, whole.height()));
  if (const std::optional<Surface>& surface = findState(location.topLevel)->surface) {
    const auto [width, height] = surface->bitmap.size();
    const Rect source = location.clip.intersectRect({0, 0, width, height});
    Dc(picture).bitBlt(source.offsetRect(-location.origin.x, -location.origin.y), surface->bitmap, source);
  }
  return picture;
}

}  // namespace platform
