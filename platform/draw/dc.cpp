#include "platform/draw/dc.h"

#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

#include "platform/draw/dccore.h"

namespace platform {
namespace {

Rect boundsOf(const Bitmap& bitmap) { return {0, 0, bitmap.size().cx, bitmap.size().cy}; }

}  // namespace

// ---- Creating a Dc and choosing its target ----

Dc::Dc(std::shared_ptr<Core> core) : core_(std::move(core)) {}
Dc::Dc(const Device& device) : core_(std::make_shared<Core>()) { core_->device = device; }
Dc::Dc(Bitmap& target) : Dc(screenDevice()) { attach(target, {0, 0}, boundsOf(target)); }
Dc::Dc(Dc&&) noexcept = default;
Dc& Dc::operator=(Dc&&) noexcept = default;
Dc::~Dc() = default;

void Dc::attach(Bitmap& surface, Point origin, const Region& visible) {
  core_->canvas = makeBitmapCanvas(surface, origin);

  // The bitmap canvas writes to memory without checks of its own, so the visible area must not exceed the surface.
  core_->visible = boundsOf(surface);
  core_->visible &= visible;
  core_->visible.offsetRgn(-origin.x, -origin.y);
  core_->canvasClipValid = false;
}

void Dc::setPaper(_cairo_surface* surface) {
  core_->canvas = surface ? makePaperCanvas(surface, core_->device) : nullptr;
  core_->visible = Rect{0, 0, core_->device.horzRes, core_->device.vertRes};
  core_->canvasClipValid = false;
}

Dc Dc::share() const { return Dc(core_); }
const Device& Dc::device() const { return core_->device; }

// ---- The state ----

Dc::SavedState::SavedState(Core& core) : core_(core), state_(std::make_unique<State>(core.state)) {}

Dc::SavedState::~SavedState() {
  core_.state = std::move(*state_);
  core_.canvasClipValid = false;
}

Dc::SavedState Dc::saveDC() { return SavedState(*core_); }

void Dc::selectObject(const Pen& pen) { core_->state.pen = pen; }
void Dc::selectObject(const Brush& brush) { core_->state.brush = brush; }
void Dc::selectObject(Font font) { core_->state.font = font; }
Font Dc::font() const { return core_->state.font; }

Color Dc::setTextColor(Color color) { return std::exchange(core_->state.textColor, color); }
Color Dc::getTextColor() const { return core_->state.textColor; }
Color Dc::setBkColor(Color color) { return std::exchange(core_->state.backgroundColor, color); }
Color Dc::getBkColor() const { return core_->state.backgroundColor; }
int Dc::setBkMode(int mode) { return std::exchange(core_->state.backgroundMode, mode); }

void Dc::selectClipRgn(const Region& region) {
  core_->state.clip = region;
  core_->canvasClipValid = false;
}

void Dc::selectClipRgn() {
  core_->state.clip.reset();
  core_->canvasClipValid = false;
}

void Dc::intersectClipRect(const Rect& rect) {
  if (core_->state.clip) {
    *core_->state.clip &= rect;
  } else {
    core_->state.clip = Region(rect);
  }
  core_->canvasClipValid = false;
}

Rect Dc::getClipBox() const { return core_->effectiveClip().getRgnBox(); }

// ---- Lines and shapes ----

void Dc::moveTo(Point point) { core_->state.position = point; }

void Dc::lineTo(Point point) {
  const Point from = std::exchange(core_->state.position, point);
  Canvas* const canvas = core_->prepareCanvas();
  if (canvas && core_->hasPen()) canvas->drawLine(from, point, core_->stroke());
}

void Dc::rectangle(const Rect& rect) {
  Canvas* const canvas = core_->prepareCanvas();
  const Rect box = clampCoordinates(rect);
  if (!canvas || box.isRectEmpty()) return;

  if (const auto style = core_->fillStyle(core_->state.brush)) canvas->fillRect(core_->fillArea(box), *style);
  if (core_->hasPen()) canvas->drawFrame(box, core_->stroke());
}

void Dc::Core::drawRoundedBox(const Rect& rect, int cornerWidth, int cornerHeight) {
  const Rect box = fillArea(clampCoordinates(rect));
  if (!prepareCanvas() || box.isRectEmpty()) return;

  const std::optional<Stroke> outline = hasPen() ? std::optional(stroke()) : std::nullopt;
  canvas->drawRoundedBox(RoundedBox(box, cornerWidth, cornerHeight), fillStyle(state.brush), outline);
}

void Dc::roundRect(const Rect& rect, int cornerWidth, int cornerHeight) {
  core_->drawRoundedBox(rect, std::abs(clampCoordinates(cornerWidth)), std::abs(clampCoordinates(cornerHeight)));
}

// An ellipse is a rounded box whose corners are as large as the box.
void Dc::ellipse(const Rect& rect) { core_->drawRoundedBox(rect, 2 * maxCoordinate, 2 * maxCoordinate); }

void Dc::fillRect(const Rect& rect, const Brush& brush) {
  Canvas* const canvas = core_->prepareCanvas();
  const auto style = core_->fillStyle(brush);
  if (canvas && style) canvas->fillRect(rect, *style);
}

void Dc::drawFocusRect(const Rect& rect) {
  Canvas* const canvas = core_->prepareCanvas();
  if (!canvas || core_->device.technology != DT_RASDISPLAY || rect.isRectEmpty()) return;

  constexpr int everyOtherPixel[] = {1, 1};
  canvas->invert(applyDashes(frameRuns(clampCoordinates(rect)), everyOtherPixel, getClipBox()).dashes, whiteColor);
}

// ---- Pixels ----

void Dc::bitBlt(const Rect& destination, const Bitmap& bitmap, const Rect& source) {
  Canvas* const canvas = core_->prepareCanvas();
  if (!canvas || source.isRectEmpty() || destination.intersectRect(getClipBox()).isRectEmpty()) return;
  canvas->drawBitmap(clampCoordinates(destination), bitmap, source);
}

Region Dc::scrollDC(int dx, int dy, const Rect& rect, const Rect& clip) {
  Canvas* const canvas = core_->prepareCanvas();
  return canvas ? canvas->scroll(dx, dy, rect.intersectRect(clip)) : Region();
}

void Dc::invertRgn(const Region& region, Color mask) {
  if (Canvas* const canvas = core_->prepareCanvas()) canvas->invert(region.rects(), mask);
}

}  // namespace platform
