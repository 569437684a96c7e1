#include "vantile/html/placing.h"

#include <algorithm>

#include "vantile/expr/attributes.h"
#include "vantile/render/layout/labels.h"

namespace vn::html {

namespace {

// This is more than any page measures, but small enough that sums of lengths cannot overflow.
constexpr int maxLength = 1 << 14;

int limitLength(int length) { return std::clamp(length, 0, maxLength); }

// The scale in which a place is precise.
Scale preciseScale(const VnInstance& vantile) {
  constexpr int pixelsPerInch = 1000;
  return {.units = vantile.units, .screenDpiX = pixelsPerInch, .screenDpiY = pixelsPerInch};
}

// The right and bottom edges are rounded like the left and top ones, so that objects which end at the same position do so in the grid too.
Rect measure(const VnObject& object, const Scale& scale, Evaluation& evaluation) {
  const long x = evalInt(object.x, evaluation);
  const long y = evalInt(object.y, evaluation);
  return {scale.toPixelsX(x), scale.toPixelsY(y), scale.toPixelsX(x + evalInt(object.width, evaluation)),
          scale.toPixelsY(y + evalInt(object.height, evaluation))};
}

// Makes a place fit for a grid.
Rect limitRect(const Rect& rect) {
  const int left = limitLength(rect.left);
  const int top = limitLength(rect.top);
  return {left, top, std::max(limitLength(rect.right), left + 1), std::max(limitLength(rect.bottom), top + 1)};
}

bool isConstantZero(const VnAttr& attribute) { return attribute && !attribute->expression && attribute.integer() == 0; }

bool isNeverVisible(const VnObject& object) {
  const bool hasNoWidth = isConstantZero(object.width) && !object.widthAutosize;
  const bool hasNoHeight = isConstantZero(object.height) && !object.heightAutosize;
  return isConstantZero(object.visible) || hasNoWidth || hasNoHeight;
}

}  // namespace

bool hasCell(const VnObject& object) {
  using enum VnObjectType;
  return object.type == bitmap || object.type == column || object.type == compute || object.type == text || object.type == button;
}

bool isRectangle(const VnObject& object) { return object.type == VnObjectType::rectangle || object.type == VnObjectType::roundRectangle; }

PlacedObjects placeObjects(const VnInstance& vantile, const VnBand& band, const Scale& scale, Evaluation& evaluation) {
  const Scale precise = preciseScale(vantile);
  PlacedObjects objects;
  for (const auto& object : band.objects) {
    const auto* const column = cast<VnColumnObject>(object.get());
    objects.push_back({.object = object.get(),
                       .rowInLine = column ? column->rowInDetail - 1 : 0,
                       .rect = limitRect(measure(*object, scale, evaluation)),
                       .preciseRect = measure(*object, precise, evaluation),
                       .isHidden = isNeverVisible(*object)});
  }
  if (!isLabelBand(vantile, band)) return objects;

  PlacedObjects sheet;
  for (int label = 0; label < std::max(vantile.rowsPerDetail, 1); label++) {
    const Rect place = labelRect(vantile.label, label, scale);
    const Rect precisePlace = labelRect(vantile.label, label, precise);
    for (PlacedObject object : objects) {
      object.rowInLine = label;
      object.labelCorner = {place.left, place.top};
      object.rect = object.rect.offsetRect(limitLength(place.left), limitLength(place.top));
      object.preciseRect = object.preciseRect.offsetRect(precisePlace.left, precisePlace.top);
      sheet.push_back(object);
    }
  }
  return sheet;
}

}  // namespace vn::html
