#include "vantile/render/painters/pictures.h"

#include "hostapi/picture.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/border.h"
#include "vantile/render/painters/common.h"

namespace vn {

using namespace vm;

namespace {

struct Loaded {  // the last picture of an object: most show the same one on every row
  PictureRequest request;
  const HostContext* host = nullptr;  // who says where pictures are
  std::unique_ptr<Picture> picture;
};

struct Pictures {
  std::unordered_map<const VnObject*, Loaded> ofObject;
};

bool areAlike(const PictureRequest& a, const PictureRequest& b) {
  return a.name == b.name && a.width == b.width && a.height == b.height && a.page == b.page && a.rotation == b.rotation &&
         a.transparentColor == b.transparentColor;
}

}  // namespace

void drawPicture(PaintContext& painting, const VnObject& object, PictureRequest request, const Rect& place) {
  if (request.name.empty() || place.isRectEmpty()) return;
  request.width = place.width();
  request.height = place.height();
  Loaded& loaded = painting.vantile.state.get<Pictures>().ofObject[&object];
  const HostContext* const host = painting.vantile.host;
  if (!areAlike(loaded.request, request) || loaded.host != host) {
    loaded.host = host;
    if (host) {
      request.libraries = host->libraries;
      request.webLoader = host->webLoader;
    }
    loaded.picture = Picture::load(request);
    loaded.request = std::move(request);
  }
  if (loaded.picture) loaded.picture->draw(painting.dc, {place.left, place.top});
}

void paintPicture(PaintContext& painting, const VnObject& object, std::string_view name, const Rect& place) {
  drawPicture(painting, object, {.name = std::string(name)}, place);
}

void paintBitmap(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  const auto& bitmap = static_cast<const VnBitmap&>(object);
  drawBorder(painting.dc, painting.target.scale, place, look.border);
  drawPicture(painting, object, pictureRequestOf(bitmap, painting.evaluation), place);
  if (evalInt(bitmap.invert, painting.evaluation)) painting.dc.invertRgn(place);
}

}  // namespace vn
