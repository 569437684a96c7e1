#include "richtext/formats/rtf/state/shape.h"

#include <algorithm>
#include <charconv>
#include <iterator>

namespace richtext::rtf {

struct ShapeGroup::CropProperty {
  std::string_view name;
  double Crop::*side;
};

const ShapeGroup::CropProperty ShapeGroup::cropProperties[] = {
    {"cropFromLeft", &Crop::left},
    {"cropFromTop", &Crop::top},
    {"cropFromRight", &Crop::right},
    {"cropFromBottom", &Crop::bottom},
};

bool ShapeGroup::isOnPicture() const {
  constexpr std::string_view pictureProperty = "pib";
  return property == pictureProperty || std::ranges::find(cropProperties, property, &CropProperty::name) != std::end(cropProperties);
}

void ShapeGroup::setProperty(std::string_view value) {
  constexpr double wholeSide = 65536;
  const auto found = std::ranges::find(cropProperties, property, &CropProperty::name);
  if (found == std::end(cropProperties)) return;

  int part = 0;
  std::from_chars(value.data(), value.data() + value.size(), part);
  crop_.*found->side = part / wholeSide;
}

void ShapeGroup::fitPicture() {
  constexpr double smallestPart = 0.01;
  const double shownWidth = 1 - crop_.left - crop_.right;
  const double shownHeight = 1 - crop_.top - crop_.bottom;
  if (place.isRectEmpty() || shownWidth < smallestPart || shownHeight < smallestPart) return;

  const double width = place.width() / shownWidth;
  const double height = place.height() / shownHeight;
  PictureData& data = picture.record;
  if (wrapping == throughShape) data.cornerBehindText = isOnSheet ? Point{place.left, place.top} : Point{};
  data.goal = {int(width), int(height)};
  data.crop = {int(width * crop_.left), int(height * crop_.top), int(width * crop_.right), int(height * crop_.bottom)};
  data.scale = {};
}

}  // namespace richtext::rtf
