#include "platform/draw/dccore.h"

namespace platform {

Dc::Dc(std::shared_ptr<Core> core) : core_(std::move(core)) {}
Dc::Dc(const Device& device) : core_(std::make_shared<Core>()) { core_->device = device; }
Dc::Dc(Bitmap& target) : Dc(screenDevice()) { attach(target, {0, 0}, Rect{0, 0, target.size().cx, target.size().cy}); }
Dc::Dc(Dc&&) noexcept = default;
Dc& Dc::operator=(Dc&&) noexcept = default;
Dc::~Dc() = default;

void Dc::attach(Bitmap& surface, Point origin, const Region& visible) {
  core_->canvas = makeBitmapCanvas(surface, origin);
  core_->visible = Rect{0, 0, surface.size().cx, surface.size().cy};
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

Dc::SavedState::SavedState(Core& core) : core_(core), former_(std::make_unique<State>(core.state)) {}
Dc::SavedState::~SavedState() {
  core_.state = std::move(*former_);
  core_.canvasClipValid = false;
}
Dc::SavedState Dc::saveDC() { return SavedState(*core_); }

void Dc::selectObject(const Pen& pen) { core_->state.pen = pen; }
void Dc::selectObject(const Brush& brush) { core_->state.brush = brush; }
void Dc::selectObject(Font font) { core_->state.font = font; }
Font Dc::font() const { return core_->state.font; }
Color Dc::setTextColor(Color color) { return std::exchange(core_->state.textColor, color); }
Color Dc::setBkColor(Color color) { return std::exchange(core_->state.backColor, color); }
Color Dc::getTextColor() const { return core_->state.textColor; }
Color Dc::getBkColor() const { return core_->state.backColor; }
int Dc::setBkMode(int mode) { return std::exchange(core_->state.backMode, mode); }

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
Rect Dc::getClipBox() const { return core_->clip().getRgnBox(); }

void Dc::moveTo(Point point) { core_->state.position = point; }
void Dc::lineTo(Point point) {
  const Point from = std::exchange(core_->state.position, point);
  if (Canvas* const canvas = core_->prepareCanvas(); canvas && core_->hasPen()) canvas->drawLine(from, point, core_->stroke());
}

void Dc::rectangle(const Rect& rect) {
  Canvas* const canvas = core_->prepareCanvas();
  const Rect box = clampCoordinates(rect), inside = core_->fillArea(box);
  if (!canvas || box.isRectEmpty()) return;
  if (const auto ink = core_->fillStyle(core_->state.brush)) canvas->fill({&inside, 1}, *ink);
  if (core_->hasPen()) canvas->drawFrame(box, core_->stroke());
}

void Dc::Core::drawRoundedBox(const Rect& rect, int cornerWidth, int cornerHeight) {
  const Rect box = fillArea(clampCoordinates(rect));
  if (Canvas* const canvas = prepareCanvas(); canvas && !box.isRectEmpty()) {
    canvas->drawRoundedBox(RoundedBox(box, cornerWidth, cornerHeight), fillStyle(state.brush),
                           hasPen() ? std::optional(stroke()) : std::nullopt);
  }
}
void Dc::roundRect(const Rect& rect, int width, int height) {
  core_->drawRoundedBox(rect, std::abs(clampCoordinates(width)), std::abs(clampCoordinates(height)));
}
void Dc::ellipse(const Rect& rect) { core_->drawRoundedBox(rect, 2 * maxCoordinate, 2 * maxCoordinate); }

void Dc::fillRect(const Rect& rect, const Brush& brush) {
  Canvas* const canvas = core_->prepareCanvas();
  if (const auto ink = core_->fillStyle(brush); canvas && ink) canvas->fill({&rect, 1}, *ink);
}

void Dc::drawFocusRect(const Rect& rect) {
  Canvas* const canvas = core_->prepareCanvas();
  if (!canvas || core_->device.technology != DT_RASDISPLAY || rect.isRectEmpty()) return;
  std::vector<PixelRun> runs;
  std::vector<Rect> dots, gaps;
  appendFrameRuns(clampCoordinates(rect), runs);
  applyDashes(runs, std::array{1, 1}, getClipBox(), dots, gaps);
  canvas->invert(dots, 0xFFFFFF);
}

void Dc::bitBlt(const Rect& to, const Bitmap& bitmap, const Rect& from) {
  Canvas* const canvas = core_->prepareCanvas();
  if (canvas && !to.intersectRect(getClipBox()).isRectEmpty() && !from.isRectEmpty())
    canvas->drawBitmap(clampCoordinates(to), bitmap, from);
}

Region Dc::scrollDC(int dx, int dy, const Rect& rect, const Rect& clip) {
  Canvas* const canvas = core_->prepareCanvas();
  return canvas ? canvas->scroll(dx, dy, rect.intersectRect(clip)) : Region();
}

void Dc::invertRgn(const Region& region, Color mask) {
  if (Canvas* const canvas = core_->prepareCanvas()) canvas->invert(region.rects(), mask);
}

}  // namespace platform
