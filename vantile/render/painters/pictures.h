#pragma once

#include "hostapi/picture.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/appearance.h"
#include "vantile/render/painters.h"

namespace vn {

void drawPicture(PaintContext& painting, const VnObject& object, vm::PictureRequest request, const Rect& place);  // filling the place

template <class T>
vm::PictureRequest pictureRequestOf(const T& object, Evaluation& at) {  // of a bitmap or a button
  vm::PictureRequest request{
      .name = std::string(evalText(object.fileName, at)), .page = evalInt(object.page, at), .rotation = evalInt(object.rotation, at)};
  if (object.transparentColor) request.transparentColor = resolveColor(evalInt(object.transparentColor, at));
  return request;
}

}  // namespace vn
