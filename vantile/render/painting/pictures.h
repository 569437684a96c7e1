#pragma once
// Loads and draws the pictures of bitmap objects, of buttons, and of columns and computed fields whose value is a file name.

#include <string>

#include "hostapi/picture.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/painting/paintcontext.h"

namespace vn {

// Stretches a picture to fill `rect`, which is in device coordinates. Nothing is drawn if the picture cannot be loaded. The picture last
// drawn for each object is cached.
void drawPicture(PaintContext& context, const VnObject& object, vm::PictureRequest request, const Rect& rect);

// Evaluates the picture properties of a VnBitmap or a VnButton.
template <class Object>
vm::PictureRequest pictureRequestOf(const Object& object, Evaluation& evaluation) {
  vm::PictureRequest request{.name = std::string(evalText(object.fileName, evaluation)),
                             .page = evalInt(object.page, evaluation),
                             .rotation = evalInt(object.rotation, evaluation)};
  if (object.transparentColor) request.transparentColor = resolveColor(evalInt(object.transparentColor, evaluation));
  return request;
}

}  // namespace vn
