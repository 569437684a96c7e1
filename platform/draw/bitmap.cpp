#include "platform/draw/bitmap.h"

#include <cairo.h>

#include "platform/files/library.h"

namespace platform {
namespace {

constexpr int largest = 32767;  // that cairo takes

std::span<std::uint32_t> pixelsOf(cairo_surface_t* surface) {
  return {reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(surface)),
          std::size_t(cairo_image_surface_get_width(surface)) * std::size_t(cairo_image_surface_get_height(surface))};
}

cairo_status_t append(void* png, const unsigned char* bytes, unsigned length) {
  static_cast<std::string*>(png)->append(reinterpret_cast<const char*>(bytes), length);
  return CAIRO_STATUS_SUCCESS;
}

std::uint32_t exchangeRedAndBlue(std::uint32_t value) { return (value & 0xFF) << 16 | (value & 0xFF00) | (value >> 16 & 0xFF); }

}  // namespace

Bitmap::Bitmap(int width, int height, Color fill)
    : surface_(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, std::clamp(width, 0, largest), std::clamp(height, 0, largest))) {
  if (cairo_surface_status(surface_) != CAIRO_STATUS_SUCCESS) throw std::bad_alloc();
  std::ranges::fill(pixelsOf(surface_), 0xFF000000 | exchangeRedAndBlue(fill));
  cairo_surface_mark_dirty(surface_);
}
Bitmap::Bitmap(const Bitmap& other) : Bitmap(other.size().cx, other.size().cy) {
  std::ranges::copy(pixelsOf(other.surface_), pixelsOf(surface_).begin());
}
Bitmap::Bitmap(Bitmap&& other) noexcept : surface_(std::exchange(other.surface_, nullptr)) {}
Bitmap& Bitmap::operator=(Bitmap other) noexcept {
  std::swap(surface_, other.surface_);
  return *this;
}
Bitmap::~Bitmap() { cairo_surface_destroy(surface_); }

std::optional<Bitmap> Bitmap::loadBitmap(const Library& library, std::string_view name) {
  std::vector<ImageFrame> frames = decode(library.findResource("bitmap", name));
  if (frames.empty()) return {};
  return std::move(frames.front().bitmap);
}

Size Bitmap::size() const { return {cairo_image_surface_get_width(surface_), cairo_image_surface_get_height(surface_)}; }
const std::uint32_t* Bitmap::pixels() const { return pixelsOf(surface_).data(); }
cairo_surface_t* Bitmap::surface() const { return surface_; }

Color Bitmap::getPixel(Point point) const {
  const Size size = this->size();
  if (!Rect{0, 0, size.cx, size.cy}.ptInRect(point)) return 0;
  const std::uint32_t pixel = pixels()[std::size_t(point.y) * std::size_t(size.cx) + std::size_t(point.x)], opacity = pixel >> 24;
  if (opacity == 0) return 0;
  const auto plain = [&](int shift) { return ((pixel >> shift & 0xFF) * 255 + opacity / 2) / opacity; };
  return plain(16) | plain(8) << 8 | plain(0) << 16;
}

std::string Bitmap::toPng() const {
  std::string png;
  cairo_surface_write_to_png_stream(surface_, append, &png);
  return png;
}

Bitmap Bitmap::rotate(int quarterTurns) const {
  Bitmap turned = *this;
  for (int turns = quarterTurns & 3; turns > 0; turns--) {
    const Size size = turned.size();
    Bitmap next(size.cy, size.cx);
    const auto from = pixelsOf(turned.surface_), to = pixelsOf(next.surface_);
    for (int y = 0; y < size.cy; y++) {
      for (int x = 0; x < size.cx; x++)
        to[std::size_t(x) * std::size_t(size.cy) + std::size_t(size.cy - 1 - y)] =
            from[std::size_t(y) * std::size_t(size.cx) + std::size_t(x)];
    }
    turned = std::move(next);
  }
  return turned;
}

void Bitmap::setTransparentColor(Color color) {
  cairo_surface_flush(surface_);
  std::ranges::replace(pixelsOf(surface_), 0xFF000000 | exchangeRedAndBlue(color), 0u);
  cairo_surface_mark_dirty(surface_);
}

}  // namespace platform
