#include "platform/draw/dc.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

#include "platform/draw/dccore.h"
#include "platform/draw/lengthunits.h"

namespace platform {
namespace {

Rect boundsOf(const Bitmap& bitmap) { return {0, 0, bitmap.size().cx, bitmap.size().cy}; }

std::vector<Point> toDevicePoints(const Dc::Core& core, std::span<const Point> points) {
  std::vector<Point> mapped;
  for (const Point point : points) mapped.push_back(clampCoordinates(core.toDevice(point)));
  return mapped;
}

PathPoint toDevicePathPoint(const Mapping& mapping, PathPoint point) {
  const auto limited = [](double value) { return std::isnan(value) ? 0 : std::clamp<double>(value, -maxCoordinate, maxCoordinate); };
  return {limited((point.x - mapping.windowOrg.x) * mapping.scaleX() + mapping.viewportOrg.x),
          limited((point.y - mapping.windowOrg.y) * mapping.scaleY() + mapping.viewportOrg.y)};
}

void recordPath(MetafileRecorder& recorder, std::span<const PathPoint> points, PathKind kind) {
  std::vector<Point> rounded;
  for (const auto [x, y] : points) rounded.push_back({int(std::lround(x)), int(std::lround(y))});
  recorder.points(kind == PathKind::closed ? MetaFunction::polygon : MetaFunction::polyline, rounded);
}

}  // namespace

// ---- Creating a Dc and choosing its target ----

Dc::Dc(std::shared_ptr<Core> core) : core_(std::move(core)) {}
Dc::Dc(const Device& device) : core_(std::make_shared<Core>()) { core_->device = device; }
Dc::Dc(Bitmap& target) : Dc(screenDevice()) { attach(target, {0, 0}, boundsOf(target)); }
Dc::Dc(Dc&&) noexcept = default;
Dc& Dc::operator=(Dc&&) noexcept = default;
Dc::~Dc() = default;

void Dc::attach(Bitmap& surface, Point origin, const Region& visible) {
  core_->canvases.clear();
  core_->canvases.push_back(makeBitmapCanvas(surface, origin));

  // The bitmap canvas writes to memory without checks of its own, so the visible area must not exceed the surface.
  core_->visible = boundsOf(surface);
  core_->visible &= visible;
  core_->visible.offsetRgn(-origin.x, -origin.y);
  core_->canvasClipValid = false;
}

void Dc::attachEnlarged(Bitmap& copy, Point origin, const Enlargement& enlargement) {
  core_->canvases.push_back(makeBitmapCanvas(copy, origin, enlargement));
  core_->canvasClipValid = false;
}

void Dc::setPaper(_cairo_surface* surface) {
  core_->canvases.clear();
  if (surface) core_->canvases.push_back(makePaperCanvas(surface, core_->device));
  core_->visible = Rect{0, 0, core_->device.horzRes, core_->device.vertRes};
  core_->canvasClipValid = false;
}

void Dc::setSheet(Dc& target, Point origin, double scale) {
  core_->canvases.clear();
  for (const auto& canvas : target.core_->preparedCanvases()) {
    if (auto sheet = canvas->makeSheet(core_->device, origin, scale)) core_->canvases.push_back(std::move(sheet));
  }
  core_->visible = Rect{0, 0, core_->device.horzRes, core_->device.vertRes};
  core_->canvasClipValid = false;
}

Dc Dc::share() const { return Dc(core_); }
const Device& Dc::device() const { return core_->device; }
bool Dc::isScreen() const { return !core_->recorder && core_->device.technology == DT_RASDISPLAY; }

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
Brush Dc::brush() const { return core_->state.brush; }
Font Dc::font() const { return core_->state.font; }

Color Dc::setTextColor(Color color) { return std::exchange(core_->state.textColor, color); }
Color Dc::getTextColor() const { return core_->state.textColor; }
Color Dc::setBkColor(Color color) { return std::exchange(core_->state.backgroundColor, color); }
int Dc::setBkMode(int mode) { return std::exchange(core_->state.backgroundMode, mode); }
unsigned Dc::setTextAlign(unsigned flags) { return std::exchange(core_->state.textAlign, flags); }
unsigned Dc::getTextAlign() const { return core_->state.textAlign; }

void Dc::selectClipRgn(const Region& region) {
  core_->state.clip = region;
  core_->canvasClipValid = false;
}

void Dc::selectClipRgn() {
  core_->state.clip.reset();
  core_->canvasClipValid = false;
}

void Dc::intersectClipRect(const Rect& rect) { intersectClipRgn(core_->toDevice(rect)); }

void Dc::intersectClipRgn(const Region& region) {
  if (core_->state.clip) {
    *core_->state.clip &= region;
  } else {
    core_->state.clip = region;
  }
  core_->canvasClipValid = false;
}

Rect Dc::getClipBox() const {
  const Rect box = core_->effectiveClip().getRgnBox();
  return Rect::spanning(DPtoLP({box.left, box.top}), DPtoLP({box.right, box.bottom}));
}

// ---- Lines and shapes ----

void Dc::moveTo(Point point) { core_->state.position = point; }

void Dc::lineTo(Point point) {
  const Point from = core_->toDevice(std::exchange(core_->state.position, point));
  const Point to = core_->toDevice(point);
  if (core_->recorder) return core_->recorder->line(from, to);

  if (!core_->hasPen()) return;
  for (const auto& canvas : core_->preparedCanvases()) canvas->drawLine(from, to, core_->stroke());
}

void Dc::polyline(std::span<const Point> points) {
  if (points.size() < 2) return;
  const std::vector<Point> path = toDevicePoints(*core_, points);
  if (core_->recorder) return core_->recorder->points(MetaFunction::polyline, path);

  if (!core_->hasPen()) return;
  for (const auto& canvas : core_->preparedCanvases()) canvas->drawPolyline(path, core_->stroke());
}

void Dc::polygon(std::span<const Point> points) {
  if (points.size() < 2) return;
  std::vector<Point> path = toDevicePoints(*core_, points);
  if (core_->recorder) return core_->recorder->points(MetaFunction::polygon, path);

  path.push_back(path.front());
  for (const auto& canvas : core_->preparedCanvases()) {
    if (const auto style = core_->fillStyle(core_->state.brush)) canvas->fillPolygon(path, *style);
    if (core_->hasPen()) canvas->drawPolyline(path, core_->stroke());
  }
}

void Dc::drawPath(std::span<const PathPoint> points, PathKind kind) {
  if (points.size() < 2) return;
  const Mapping toDevice = mapping();
  std::vector<PathPoint> path(points.size());
  std::ranges::transform(points, path.begin(), [&](PathPoint point) { return toDevicePathPoint(toDevice, point); });
  if (core_->recorder) return recordPath(*core_->recorder, path, kind);

  PathStyle style{.isClosed = kind == PathKind::closed};
  if (style.isClosed) style.interior = core_->fillStyle(core_->state.brush);
  if (core_->hasPen()) {
    Pen pen = core_->devicePen();
    style.isRounded = pen.width > 1;
    pen.width = mulDiv(std::max(pen.width, 1), core_->device.logPixelsX, referenceDpi);
    style.outline = strokeOf(pen, core_->device, core_->state.backgroundColor, core_->state.backgroundMode);
  }
  for (const auto& canvas : core_->preparedCanvases()) canvas->drawPath(path, style);
}

void Dc::rectangle(const Rect& rect) {
  const Rect box = clampCoordinates(core_->toDevice(rect));
  if (box.isRectEmpty()) return;
  if (core_->recorder) return core_->recorder->box(MetaFunction::rectangle, box);

  for (const auto& canvas : core_->preparedCanvases()) {
    if (const auto style = core_->fillStyle(core_->state.brush)) canvas->fillRect(core_->fillArea(box), *style);
    if (core_->hasPen()) canvas->drawFrame(box, core_->stroke());
  }
}

void Dc::Core::drawRoundedBox(const Rect& rect, int cornerWidth, int cornerHeight) {
  const Rect box = fillArea(clampCoordinates(rect));
  if (box.isRectEmpty()) return;

  const std::optional<Stroke> outline = hasPen() ? std::optional(stroke()) : std::nullopt;
  for (const auto& canvas : preparedCanvases())
    canvas->drawRoundedBox(RoundedBox(box, cornerWidth, cornerHeight), fillStyle(state.brush), outline);
}

void Dc::roundRect(const Rect& rect, int cornerWidth, int cornerHeight) {
  const Rect box = core_->toDevice(rect);
  const Size corner = core_->toDevice(Size{std::abs(clampCoordinates(cornerWidth)), std::abs(clampCoordinates(cornerHeight))});
  if (core_->recorder && !box.isRectEmpty()) return core_->recorder->box(MetaFunction::roundRect, box, corner);
  core_->drawRoundedBox(box, corner.cx, corner.cy);
}

void Dc::ellipse(const Rect& rect) {
  const Rect box = core_->toDevice(rect);
  if (core_->recorder && !box.isRectEmpty()) return core_->recorder->box(MetaFunction::ellipse, box);

  // An ellipse is a rounded box whose corners are as large as the box.
  core_->drawRoundedBox(box, 2 * maxCoordinate, 2 * maxCoordinate);
}

void Dc::fillRect(const Rect& rect, const Brush& brush) {
  if (core_->recorder) return core_->recorder->fill(core_->toDevice(rect), brush);

  const auto style = core_->fillStyle(brush);
  if (!style) return;
  for (const auto& canvas : core_->preparedCanvases()) canvas->fillRect(core_->toDevice(rect), *style);
}

void Dc::frameRect(const Rect& rect, const Brush& brush) {
  if (rect.isRectEmpty()) return;
  for (const PixelRun& side : frameRuns(clampCoordinates(rect))) fillRect(side.pixels, brush);
}

void Dc::drawFocusRect(const Rect& rect) {
  if (core_->device.technology != DT_RASDISPLAY || rect.isRectEmpty()) return;

  constexpr int everyOtherPixel[] = {1, 1};
  const std::vector<PixelRun> sides = frameRuns(clampCoordinates(core_->toDevice(rect)));
  const std::vector<Rect> dots = applyDashes(sides, everyOtherPixel, core_->effectiveClip().getRgnBox()).dashes;
  for (const auto& canvas : core_->preparedCanvases()) canvas->invert(dots, whiteColor);
}

// ---- Pixels ----

void Dc::bitBlt(const Rect& destination, const Bitmap& bitmap, const Rect& source) {
  const Rect target = clampCoordinates(core_->toDevice(destination));
  if (source.isRectEmpty() || target.intersectRect(core_->effectiveClip().getRgnBox()).isRectEmpty()) return;
  if (core_->recorder) return core_->recorder->bitmap(target, bitmap, source);
  for (const auto& canvas : core_->preparedCanvases()) canvas->drawBitmap(target, bitmap, source);
}

void Dc::invertRgn(const Region& region, Color mask) {
  if (core_->recorder && (mask & whiteColor) == whiteColor) {
    for (const Rect& rect : region.rects()) core_->recorder->invert(rect);
  }
  for (const auto& canvas : core_->preparedCanvases()) canvas->invert(region.rects(), mask);
}

}  // namespace platform
