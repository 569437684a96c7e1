#include "richtext/formats/rtf/state/graphic.h"

#include <utility>

namespace richtext::rtf {

void Graphic::beginPicture() {
  picture = {};
  isRead = false;
}

std::optional<Event> Graphic::finishPicture(bool isInShape) {
  PictureGroup ended = std::exchange(picture, {});
  if (!isInShape) return finish(std::move(ended));

  shape.picture = std::move(ended);
  return std::nullopt;
}

std::optional<Event> Graphic::finishShape() {
  ShapeGroup ended = std::exchange(shape, {});
  ended.fitPicture();
  return finish(std::move(ended.picture));
}

std::optional<Event> Graphic::finish(PictureGroup ended) {
  finished_ = std::move(ended);
  const std::optional<Event> report = finished_.finish();
  isRead = isRead || report;
  return report;
}

}  // namespace richtext::rtf
