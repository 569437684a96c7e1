#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "platform/files/library.h"

namespace platform {

struct Frame;
class Bitmap {  // 32 bits a pixel, opacity included; copying copies the pixels
 public:
  Bitmap(int width, int height, Color fill = 0xFFFFFF);
  static std::optional<Bitmap> loadBitmap(const Library& library, std::string_view name);
  Size size() const;
  Color getPixel(Point point) const;
  std::string toPng() const;
  static std::vector<Frame> decode(std::string_view file);  // bmp gif jpeg png tiff pcx tga ico; empty when it is no picture
  Bitmap rotate(int quarterTurns) const;                    // clockwise
  void setTransparentColor(Color color);                    // pixels of that colour vanish
};
struct Frame {
  Bitmap bitmap;
  int delay;
};  // milliseconds

}  // namespace platform
