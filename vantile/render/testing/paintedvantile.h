#pragma once
// Support for tests that paint a Vantile without a window and compare the pixels with a drawing made of characters.

#include <map>
#include <string>

#include "platform/draw/bitmap.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/render/painting/paintbands.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

// The target that a window with a client area of this size would have.
inline Target windowlessScreenTarget(const VnInstance& vantile, Size size) {
  Target target{.mode = Target::screen, .device = platform::screenDevice(), .scale = {.units = vantile.units, .zoom = vantile.zoom}};
  target.page = {size.cx, size.cy - headersHeight(vantile, target.scale) - bandHeight(vantile.footer, target.scale)};
  return target;
}

// Paints the first rows of a Vantile into a white bitmap.
struct PaintedVantile {
  PaintedVantile(VnInstance& vantile, Size size) : PaintedVantile(vantile, size, {0, 0, size.cx, size.cy}) {}

  PaintedVantile(VnInstance& vantile, Size size, const Rect& dirty) : picture(size.cx, size.cy) {
    const Target target = windowlessScreenTarget(vantile, size);
    Dc dc(picture);
    View& view = viewOf(vantile);
    Evaluation evaluation(vantile, view);
    PaintContext context{.dc = dc, .vantile = vantile, .view = view, .target = target, .evaluation = evaluation, .dirtyRegion = dirty};
    paintBands(context, *layoutOf(vantile, target), {.deviceRect = {0, 0, size.cx, size.cy}});
  }

  platform::Bitmap picture;
};

// Writes a line of text for each row of pixels. A color without a symbol is written as "." if it is white and as "?" otherwise.
inline std::string pixelsAsText(const platform::Bitmap& picture, std::map<Color, char> symbols) {
  constexpr Color white = 0xFFFFFF;
  symbols.try_emplace(white, '.');

  std::string text;
  for (int y = 0; y < picture.size().cy; y++) {
    for (int x = 0; x < picture.size().cx; x++) {
      const auto symbol = symbols.find(picture.getPixel({x, y}));
      text += symbol != symbols.end() ? symbol->second : '?';
    }
    text += '\n';
  }
  return text;
}

}  // namespace vn
