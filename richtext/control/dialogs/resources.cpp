#include "richtext/control/dialogs/resources.h"

#include <map>

#include "platform/files/library.h"

namespace richtext::control {
namespace {

const platform::Library& ownLibrary() { return *platform::Library::loadLibrary("kqrtc80"); }

}  // namespace

const platform::Bitmap& resourceBitmap(int id) {
  static std::map<int, platform::Bitmap> cache;
  if (!cache.contains(id)) cache.emplace(id, platform::Bitmap::loadBitmap(ownLibrary(), std::to_string(id)).value());
  return cache.at(id);
}

void drawResourceBitmap(Dc& dc, int id, const Rect& area) {
  const platform::Bitmap& bitmap = resourceBitmap(id);
  const Rect whole{0, 0, bitmap.size().cx, bitmap.size().cy};
  dc.bitBlt(whole.offsetRect(area.left, area.top + (area.height() - whole.height()) / 2), bitmap, whole);
}

std::string resourceText(unsigned id) { return ownLibrary().loadString(id); }

platform::DialogTemplate resourceDialog(int id) { return {ownLibrary(), id}; }

}  // namespace richtext::control
