#include "vantile/html/placing.h"

#include <algorithm>

#include "vantile/expr/attributes.h"
#include "vantile/render/labels.h"

namespace vn::html {

namespace {

// This is more than any page measures, but small enough that sums of lengths cannot overflow.
constexpr int maxLength = 1 << 14;

int limitLength(int length) { return std::clamp(length, 0, maxLength); }

Rect measure(const VnObject& object, const Scale& scale, Evaluation& evaluation) {
  const int left = limitLength(scale.toPixelsX(evalInt(object.x, evaluation)));
  const int top = limitLength(scale.toPixelsY(evalInt(object.y, evaluation)));
  const int width = limitLength(scale.toPixelsX(evalInt(object.width, evaluation)));
  const int height = limitLength(scale.toPixelsY(evalInt(object.height, evaluation)));
  return {left, top, left + std::max(width, 1), top + std::max(height, 1)};
}

bool isConstantZero(const VnAttr& attribute) { return attribute && !attribute->expression && attribute.integer() == 0; }

}  // namespace

bool isNeverVisible(const VnObject& object) { return isConstantZero(object.visible) || isConstantZero(object.width); }

PlacedObjects placeObjects(const VnInstance& vantile, const VnBand& band, const Scale& scale, Evaluation& evaluation) {
  PlacedObjects objects;
  for (const auto& object : band.objects) {
    const auto* const column = cast<VnColumnObject>(object.get());
    objects.push_back({.object = object.get(),
                       .rowInLine = column ? column->rowInDetail - 1 : 0,
                       .rect = measure(*object, scale, evaluation),
                       .isHidden = isNeverVisible(*object)});
  }
  if (!isLabelBand(vantile, band)) return objects;

  PlacedObjects sheet;
  for (int label = 0; label < std::max(vantile.rowsPerDetail, 1); label++) {
    const Rect place = labelRect(vantile.label, label, scale);
    for (PlacedObject object : objects) {
      object.rowInLine = label;
      object.rect = object.rect.offsetRect(limitLength(place.left), limitLength(place.top));
      sheet.push_back(object);
    }
  }
  return sheet;
}

}  // namespace vn::html
