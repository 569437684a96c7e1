#include "platform/draw/bitmap.h"

#include <cairo.h>

#include <algorithm>
#include <new>
#include <span>
#include <utility>

#include "platform/draw/cairohandles.h"
#include "platform/draw/pixels.h"
#include "platform/draw/surfacedata.h"
#include "platform/files/library.h"

namespace platform {
namespace {

cairo_status_t appendToString(void* string, const unsigned char* bytes, unsigned length) {
  static_cast<std::string*>(string)->append(reinterpret_cast<const char*>(bytes), length);
  return CAIRO_STATUS_SUCCESS;
}

Bitmap rotateClockwise(const Bitmap& source) {
  const auto width = std::size_t(source.size().cx);
  const auto height = std::size_t(source.size().cy);
  Bitmap rotated(source.size().cy, source.size().cx);

  const std::span<const Pixel> from = pixelsOf(source.surface());
  const std::span<Pixel> to = pixelsOf(rotated.surface());
  for (std::size_t y = 0; y < height; y++) {
    for (std::size_t x = 0; x < width; x++) to[x * height + (height - 1 - y)] = from[y * width + x];
  }
  return rotated;
}

cairo_surface_t* createSurface(int width, int height) {
  cairo_surface_t* const surface =
      cairo_image_surface_create(CAIRO_FORMAT_ARGB32, std::clamp(width, 0, maxBitmapSide), std::clamp(height, 0, maxBitmapSide));
  if (cairo_surface_status(surface) != CAIRO_STATUS_SUCCESS) throw std::bad_alloc();
  return surface;
}

}  // namespace

Bitmap::Bitmap(int width, int height, Color fill) : surface_(createSurface(width, height)) {
  std::ranges::fill(pixelsOf(surface_), opaquePixel(fill));
  cairo_surface_mark_dirty(surface_);
}

Bitmap::Bitmap(const Bitmap& other) : surface_(createSurface(other.size().cx, other.size().cy)) {
  std::ranges::copy(pixelsOf(other.surface_), pixelsOf(surface_).begin());
  cairo_surface_mark_dirty(surface_);
}

Bitmap::Bitmap(Bitmap&& other) noexcept : surface_(std::exchange(other.surface_, nullptr)) {}

Bitmap& Bitmap::operator=(Bitmap other) noexcept {
  std::swap(surface_, other.surface_);
  return *this;
}

Bitmap::~Bitmap() { cairo_surface_destroy(surface_); }

std::optional<Bitmap> Bitmap::loadBitmap(const Library& library, std::string_view name) {
  std::vector<ImageFrame> frames = decode(library.findResource("bitmap", name));
  if (frames.empty()) return std::nullopt;
  return std::move(frames.front().bitmap);
}

std::string Bitmap::toPng() const {
  std::string png;
  cairo_surface_write_to_png_stream(surface_, appendToString, &png);
  return png;
}

Size Bitmap::size() const { return {cairo_image_surface_get_width(surface_), cairo_image_surface_get_height(surface_)}; }
const std::uint32_t* Bitmap::pixels() const { return pixelsOf(surface_).data(); }
cairo_surface_t* Bitmap::surface() const { return surface_; }
bool Bitmap::hasJpegFile() const { return !attachedData(surface_, CAIRO_MIME_TYPE_JPEG).empty(); }

Color Bitmap::getPixel(Point point) const {
  const auto [width, height] = size();
  if (!Rect{0, 0, width, height}.ptInRect(point)) return blackColor;

  const Pixel pixel = pixels()[std::size_t(point.y) * std::size_t(width) + std::size_t(point.x)];
  const unsigned alpha = channelOf(pixel, alphaShift);
  if (alpha == 0) return blackColor;

  const auto unpremultiplied = [&](int shift) { return (channelOf(pixel, shift) * 255 + alpha / 2) / alpha; };
  return makeColor(unpremultiplied(redShift), unpremultiplied(greenShift), unpremultiplied(blueShift));
}

Bitmap Bitmap::rotate(int quarterTurns) const {
  // The mask also turns a negative count into the equivalent positive one.
  const int turns = quarterTurns & 3;

  Bitmap rotated = *this;
  for (int i = 0; i < turns; i++) rotated = rotateClockwise(rotated);
  return rotated;
}

Bitmap Bitmap::resize(Size size) const {
  Bitmap resized(size.cx, size.cy);
  const Size source = this->size();
  if (resized.size().cx == 0 || resized.size().cy == 0 || source.cx == 0 || source.cy == 0) return resized;

  const CairoContext context(cairo_create(resized.surface()));
  cairo_scale(context.get(), double(resized.size().cx) / source.cx, double(resized.size().cy) / source.cy);
  cairo_set_source_surface(context.get(), surface_, 0, 0);
  cairo_pattern_set_filter(cairo_get_source(context.get()), CAIRO_FILTER_GOOD);
  // The edge is repeated, because averaging with the transparent surroundings would make it pale.
  cairo_pattern_set_extend(cairo_get_source(context.get()), CAIRO_EXTEND_PAD);
  cairo_set_operator(context.get(), CAIRO_OPERATOR_SOURCE);
  cairo_paint(context.get());
  return resized;
}

void Bitmap::setTransparentColor(Color color) {
  constexpr Pixel transparent = 0;
  cairo_surface_flush(surface_);
  std::ranges::replace(pixelsOf(surface_), opaquePixel(color), transparent);
  cairo_surface_mark_dirty(surface_);
}

}  // namespace platform
