#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/draw/style.h"

struct _cairo_surface;

namespace platform {

class Library;
struct ImageFrame;
class Bitmap {  // 32 bits a pixel, opacity included; copying copies the pixels
 public:
  Bitmap(int width, int height, Color fill = 0xFFFFFF);
  Bitmap(const Bitmap& other);
  Bitmap(Bitmap&& other) noexcept;  // leaves what can only be given a new value
  Bitmap& operator=(Bitmap other) noexcept;
  ~Bitmap();
  static std::optional<Bitmap> loadBitmap(const Library& library, std::string_view name);
  Size size() const;
  Color getPixel(Point point) const;  // 0 outside
  std::string toPng() const;
  static std::vector<ImageFrame> decode(std::string_view file);  // bmp gif jpeg png tiff pcx tga ico; empty when it is no picture
  Bitmap rotate(int quarterTurns) const;                         // clockwise
  void setTransparentColor(Color color);                         // pixels of that colour vanish

  // For the rooms that hand pixels on: rows without gaps, each pixel 0xAARRGGBB with colours multiplied by the opacity.
  const std::uint32_t* pixels() const;
  _cairo_surface* surface() const;

 private:
  _cairo_surface* surface_;
};
struct ImageFrame {
  Bitmap bitmap;
  int delay;  // milliseconds
};

}  // namespace platform
