// Implements the parts of Dc that convert between logical coordinates and pixels.
#include "platform/draw/mapping.h"

#include <algorithm>
#include <cmath>

#include "platform/draw/dccore.h"

namespace platform {
namespace {

// Halves are always rounded up, so that moving the origin never changes a length.
int nearestCoordinate(double value) { return int(std::clamp<double>(std::floor(value + 0.5), -maxCoordinate, maxCoordinate)); }

}  // namespace

Mapping Dc::mapping() const { return core_->state.mapping.value_or(Mapping()); }

void Dc::setMapping(const Mapping& mapping) {
  const auto hasZero = [](Size extent) { return extent.cx == 0 || extent.cy == 0; };
  if (hasZero(mapping.windowExt) || hasZero(mapping.viewportExt)) return;
  core_->state.mapping = mapping == Mapping() ? std::nullopt : std::optional(mapping);
}

Point Dc::LPtoDP(Point point) const { return core_->toDevice(point); }

Point Dc::DPtoLP(Point point) const {
  const std::optional<Mapping>& mapping = core_->state.mapping;
  if (!mapping) return point;
  return {nearestCoordinate((double(point.x) - mapping->viewportOrg.x) / mapping->scaleX() + mapping->windowOrg.x),
          nearestCoordinate((double(point.y) - mapping->viewportOrg.y) / mapping->scaleY() + mapping->windowOrg.y)};
}

Point Dc::Core::toDevice(Point point) const {
  const std::optional<Mapping>& mapping = state.mapping;
  if (!mapping) return point;
  return {nearestCoordinate((double(point.x) - mapping->windowOrg.x) * mapping->scaleX() + mapping->viewportOrg.x),
          nearestCoordinate((double(point.y) - mapping->windowOrg.y) * mapping->scaleY() + mapping->viewportOrg.y)};
}

Size Dc::Core::toDevice(Size size) const {
  if (!state.mapping) return size;
  return {nearestCoordinate(size.cx * std::abs(state.mapping->scaleX())), nearestCoordinate(size.cy * std::abs(state.mapping->scaleY()))};
}

Rect Dc::Core::toDevice(const Rect& rect) const {
  if (!state.mapping) return rect;
  if (rect.isRectEmpty()) return {};

  Rect mapped = Rect::spanning(toDevice(Point{rect.left, rect.top}), toDevice(Point{rect.right, rect.bottom}));
  mapped.right = std::max(mapped.right, mapped.left + 1);
  mapped.bottom = std::max(mapped.bottom, mapped.top + 1);
  return mapped;
}

Pen Dc::Core::devicePen() const {
  Pen pen = state.pen;
  pen.width = toDevice(Size{pen.width, 0}).cx;
  return pen;
}

Font Dc::Core::deviceFont() const {
  const double scaleX = std::abs(state.mapping->scaleX());
  const double scaleY = std::abs(state.mapping->scaleY());
  if (scaleX == 1 && scaleY == 1) return state.font;

  // The characters keep their natural proportions unless the two scales differ visibly.
  constexpr double toleratedDistortion = 1.1;
  const bool isDistorted = std::max(scaleX / scaleY, scaleY / scaleX) > toleratedDistortion;
  const TextMetrics& metrics = state.font.getTextMetrics();
  const Size size = toDevice(Size{metrics.aveCharWidth, metrics.height - metrics.internalLeading});

  LogFont description = state.font.logFont();
  description.height = -std::max(1, size.cy);
  description.width = description.width != 0 || isDistorted ? std::max(1, size.cx) : 0;
  return Font(description);
}

}  // namespace platform
