#include "platform/draw/opacity.h"

#include <algorithm>
#include <span>

#include "platform/draw/pixels.h"

namespace platform {

double opaqueShare(const Bitmap& bitmap) {
  const std::span<const Pixel> pixels = pixelsOf(bitmap.surface());
  if (pixels.empty()) return 0;

  const auto opaque = std::ranges::count_if(pixels, [](Pixel pixel) { return channelOf(pixel, alphaShift) == 0xFF; });
  return double(opaque) / double(pixels.size());
}

}  // namespace platform
