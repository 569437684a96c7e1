#include "vantile/render/painting/pictures.h"

#include <algorithm>
#include <cstddef>
#include <list>
#include <memory>
#include <unordered_map>
#include <utility>

#include "vantile/render/appearance/border.h"
#include "vantile/render/painting/animations.h"
#include "vantile/render/painting/painters.h"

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

// The pictures that an object has displayed recently. Most objects show the same one on every row, or a few that depend on the row.
class RecentPictures {
 public:
  // Returns null if the picture cannot be loaded.
  std::shared_ptr<const Picture> get(PictureRequest request, const HostReference& host) {
    const auto found = std::ranges::find_if(
        pictures_, [&](const CachedPicture& cached) { return cached.host == host && cached.request.namesSamePicture(request); });
    if (found == pictures_.begin() && found != pictures_.end()) return found->picture;

    // While other pictures were displayed, the file may have been replaced.
    if (found != pictures_.end() && found->picture && found->picture->isCurrent()) {
      pictures_.splice(pictures_.begin(), pictures_, found);
      return pictures_.front().picture;
    }
    if (found != pictures_.end()) pictures_.erase(found);

    if (host) {
      request.libraries = host->libraries;
      request.webLoader = host->webLoader;
    }
    std::shared_ptr<const Picture> picture = Picture::load(request);
    pictures_.push_front({std::move(request), host, std::move(picture)});
    removeOldest();
    return pictures_.front().picture;
  }

 private:
  // Enough for the icons of a report. A column of photos keeps few of them.
  static constexpr std::size_t maxPictures = 16;
  static constexpr std::size_t maxMemorySize = std::size_t(4) << 20;

  void removeOldest() {
    const auto memorySize = [&] {
      std::size_t sum = 0;
      for (const CachedPicture& cached : pictures_) sum += cached.picture ? cached.picture->memorySize() : 0;
      return sum;
    };
    while (pictures_.size() > 1 && (pictures_.size() > maxPictures || memorySize() > maxMemorySize)) pictures_.pop_back();
  }

  // The one that was displayed last comes first.
  std::list<CachedPicture> pictures_;
};

struct PictureCache {
  std::unordered_map<const VnObject*, RecentPictures> byObject;
};

}  // namespace

void drawPicture(PaintContext& context, const VnObject& object, PictureRequest request, const Rect& rect) {
  if (request.name.empty() || rect.isRectEmpty()) return;
  request.width = rect.width();
  request.height = rect.height();

  // Pictures move only in a window.
  Animations* const animations = context.target.mode == Target::screen ? &animationsOf(context.vantile) : nullptr;
  if (animations && animations->drawIfRunning(context.dc, object, request, rect)) return;

  const auto picture = context.vantile.state.get<PictureCache>().byObject[&object].get(request, context.vantile.host);
  if (!picture) return;
  if (!animations || picture->frameCount() == 1) return picture->draw(context.dc, {rect.left, rect.top});

  animations->add(object, request, picture);
  animations->drawIfRunning(context.dc, object, request, rect);
}

void paintBitmap(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  const auto& bitmap = static_cast<const VnBitmap&>(object);
  drawPicture(context, object, pictureRequestOf(bitmap, context.evaluation), rect);
  if (evalInt(bitmap.invert, context.evaluation)) context.dc.invertRgn(rect);
  drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

}  // namespace vn
