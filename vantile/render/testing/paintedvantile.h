#pragma once
// For tests: a Vantile painted into a picture.

#include <map>
#include <string>

#include "platform/draw/bitmap.h"
#include "vantile/render/paintbands.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

inline Target windowlessScreenTarget(const VnInstance& vantile, Size size) {
  Target target{.mode = Target::screen, .device = platform::screenDevice(), .scale = {.units = vantile.units, .zoom = vantile.zoom}};
  target.page = {size.cx, size.cy - headersHeight(vantile, target.scale) - target.scale.toPixelsY(vantile.footer.height)};
  return target;
}

struct PaintedVantile {
  platform::Bitmap picture;
  explicit PaintedVantile(VnInstance& vantile, Size size, const Rect& due = {0, 0, 10000, 10000}, long top = 0)
      : picture(size.cx, size.cy) {
    const Target target = windowlessScreenTarget(vantile, size);
    Dc dc(picture);
    View& view = viewOf(vantile);
    Evaluation at(vantile, view);
    PaintContext painting{.dc = dc, .vantile = vantile, .view = view, .target = target, .evaluation = at, .dirtyRegion = due};
    paintBands(painting, *layoutOf(vantile, target), {.deviceRect = {0, 0, size.cx, size.cy}, .scrollY = top});
  }
};

// "..##" a line of pixels: white is ".", other colours as named, "?" without a name.
inline std::string pixelsAsText(const platform::Bitmap& picture, const std::map<Color, char>& names) {
  std::string text;
  for (int y = 0; y < picture.size().cy; y++) {
    for (int x = 0; x < picture.size().cx; x++) {
      const auto name = names.find(picture.getPixel({x, y}));
      text += name != names.end() ? name->second : picture.getPixel({x, y}) == 0xFFFFFF ? '.' : '?';
    }
    text += '\n';
  }
  return text;
}

}  // namespace vn
