#include "vantile/render/painters/pictures.h"

#include <memory>
#include <unordered_map>
#include <utility>

#include "vantile/render/animations.h"
#include "vantile/render/border.h"
#include "vantile/render/painters/common.h"

namespace vn {

using namespace vm;

namespace {

struct CachedPicture {
  PictureRequest request;

  // The host supplies the places where pictures are searched, so another host may find another picture.
  vm::HostReference host;

  // This is null if the picture could not be loaded.
  std::shared_ptr<const Picture> picture;
};

// One picture for each object is enough, because most objects display the same picture on every row.
struct PictureCache {
  std::unordered_map<const VnObject*, CachedPicture> byObject;
};

}  // namespace

void drawPicture(PaintContext& context, const VnObject& object, PictureRequest request, const Rect& rect) {
  if (request.name.empty() || rect.isRectEmpty()) return;
  request.width = rect.width();
  request.height = rect.height();

  // Pictures move only in a window.
  Animations* const animations = context.target.mode == Target::screen ? &animationsOf(context.vantile) : nullptr;
  if (animations && animations->drawIfRunning(context.dc, object, request, rect)) return;

  const vm::HostReference host = context.vantile.host;
  CachedPicture& cached = context.vantile.state.get<PictureCache>().byObject[&object];
  if (!cached.request.namesSamePicture(request) || cached.host != host) {
    if (host) {
      request.libraries = host->libraries;
      request.webLoader = host->webLoader;
    }
    cached.picture = Picture::load(request);
    cached.request = std::move(request);
    cached.host = host;
  }

  if (!cached.picture) return;
  if (!animations || cached.picture->frameCount() == 1) return cached.picture->draw(context.dc, {rect.left, rect.top});

  animations->add(object, cached.request, cached.picture);
  animations->drawIfRunning(context.dc, object, cached.request, rect);
}

void paintBitmap(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  const auto& bitmap = static_cast<const VnBitmap&>(object);
  drawPicture(context, object, pictureRequestOf(bitmap, context.evaluation), rect);
  if (evalInt(bitmap.invert, context.evaluation)) context.dc.invertRgn(rect);
  drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

}  // namespace vn
