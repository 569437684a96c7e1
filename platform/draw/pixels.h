#pragma once
// Access to the channels of colors and to the pixels of cairo image surfaces, for the code in this module that draws without cairo.

#include <cairo.h>

#include <cstddef>
#include <cstdint>
#include <span>

#include "platform/draw/geometry.h"
#include "platform/draw/style.h"

namespace platform {

constexpr unsigned redOf(Color color) { return color & 0xFF; }
constexpr unsigned greenOf(Color color) { return color >> 8 & 0xFF; }
constexpr unsigned blueOf(Color color) { return color >> 16 & 0xFF; }

// A pixel is 0xAARRGGBB, with each color channel premultiplied by the alpha channel. Note that a Color has red and blue the other way
// round.
using Pixel = std::uint32_t;

// The position of each channel within a Pixel.
constexpr int alphaShift = 24;
constexpr int redShift = 16;
constexpr int greenShift = 8;
constexpr int blueShift = 0;

constexpr unsigned channelOf(Pixel pixel, int shift) { return pixel >> shift & 0xFF; }

constexpr Pixel makePixel(unsigned alpha, unsigned red, unsigned green, unsigned blue) {
  return alpha << alphaShift | red << redShift | green << greenShift | blue << blueShift;
}

// Makes a pixel of channels that are not premultiplied.
constexpr Pixel premultipliedPixel(unsigned alpha, unsigned red, unsigned green, unsigned blue) {
  const auto scaled = [alpha](unsigned channel) { return (channel * alpha + 127) / 255; };
  return makePixel(alpha, scaled(red), scaled(green), scaled(blue));
}

constexpr Pixel opaquePixel(Color color) { return makePixel(0xFF, redOf(color), greenOf(color), blueOf(color)); }

// The greatest width and height of a cairo image surface.
constexpr int maxBitmapSide = 32767;

// The most pixels that a picture from outside may have. Decoded they take 512 MB.
constexpr std::size_t maxDecodedPixels = std::size_t(1) << 27;

constexpr bool isValidBitmapSize(Size size) {
  return size.cx > 0 && size.cy > 0 && size.cx <= maxBitmapSide && size.cy <= maxBitmapSide &&
         std::size_t(size.cx) * std::size_t(size.cy) <= maxDecodedPixels;
}

// Returns all pixels of a Bitmap's surface, row by row. Call cairo_surface_mark_dirty after changing them.
inline std::span<Pixel> pixelsOf(cairo_surface_t* surface) {
  const auto count = std::size_t(cairo_image_surface_get_width(surface)) * std::size_t(cairo_image_surface_get_height(surface));
  return {reinterpret_cast<Pixel*>(cairo_image_surface_get_data(surface)), count};
}

}  // namespace platform
