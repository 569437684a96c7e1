#include "vantile/html/placing.h"

#include <algorithm>

#include "vantile/expr/attributes.h"
#include "vantile/render/labels.h"

namespace vn::html {

namespace {

// This is more than any page measures, but small enough that sums of lengths cannot overflow.
constexpr int maxLength = 1 << 14;

int limitLength(int length) { return std::clamp(length, 0, maxLength); }

// The right and bottom edges are rounded like the left and top ones, so that objects which end at the same position do so in the grid too.
Rect measure(const VnObject& object, const Scale& scale, Evaluation& evaluation) {
  const long x = evalInt(object.x, evaluation);
  const long y = evalInt(object.y, evaluation);
  const int left = limitLength(scale.toPixelsX(x));
  const int top = limitLength(scale.toPixelsY(y));
  const int right = limitLength(scale.toPixelsX(x + evalInt(object.width, evaluation)));
  const int bottom = limitLength(scale.toPixelsY(y + evalInt(object.height, evaluation)));
  return {left, top, std::max(right, left + 1), std::max(bottom, top + 1)};
}

bool isConstantZero(const VnAttr& attribute) { return attribute && !attribute->expression && attribute.integer() == 0; }

bool isNeverVisible(const VnObject& object) { return isConstantZero(object.visible) || isConstantZero(object.width); }

}  // namespace

bool hasCell(const VnObject& object) {
  using enum VnObjectType;
  return object.type == bitmap || object.type == column || object.type == compute || object.type == text || object.type == button;
}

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
      object.labelCorner = {limitLength(place.left), limitLength(place.top)};
      object.rect = object.rect.offsetRect(object.labelCorner.x, object.labelCorner.y);
      sheet.push_back(object);
    }
  }
  return sheet;
}

}  // namespace vn::html
