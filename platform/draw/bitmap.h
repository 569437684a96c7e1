#pragma once
// An image in memory, with 32 bits per pixel including alpha. Draw into it with a Dc, and draw it with Dc::bitBlt.

#include <cstdint>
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

// A Bitmap is a value: a copy has its own pixels. After a move, the source may only be assigned to or destroyed.
class Bitmap {
 public:
  // Creates an opaque bitmap. Each side is limited to the range from 0 to 32767.
  Bitmap(int width, int height, Color fill = whiteColor);

  Bitmap(const Bitmap& other);
  Bitmap(Bitmap&& other) noexcept;
  Bitmap& operator=(Bitmap other) noexcept;
  ~Bitmap();

  // Decodes the contents of a BMP, GIF, JPEG, PNG, TIFF, PCX, TGA, ICO or CUR file. Only an animated GIF gives more than one frame.
  // `page` selects one of the pictures in a TIFF file, an icon, whose largest picture is the first, or the frame with which an animation
  // begins. The result is empty if the bytes are not a valid image or lack the page.
  static std::vector<ImageFrame> decode(std::string_view fileContents, int page = 0);

  // Decodes the resource bitmap/<name> of a library. Returns nullopt if it is missing or invalid.
  static std::optional<Bitmap> loadBitmap(const Library& library, std::string_view name);

  // Decodes a packed device-independent bitmap; see dib.h. Returns nullopt if it is invalid or shorter than its header says.
  static std::optional<Bitmap> fromDib(std::string_view packedDib);

  // Returns a packed device-independent bitmap with 32 bits per pixel. Transparent pixels become white.
  std::string toDib() const;

  // Decodes a device-dependent bitmap: rows of `widthBytes` bytes for each plane, from top to bottom and without a color table.
  // Returns nullopt if the format is unknown or `bits` is too short.
  static std::optional<Bitmap> fromBits(Size size, int planes, int bitsPixel, int widthBytes, std::string_view bits);

  // Returns the contents of a PNG file.
  std::string toPng() const;

  Size size() const;

  // Returns whether the bitmap was decoded from a JPEG file and has not changed since. Printing then stores that file, which is smaller
  // than the pixels. Copies do not have it.
  bool hasJpegFile() const;

  // Returns black for a point that is outside the bitmap or fully transparent.
  Color getPixel(Point point) const;

  // Returns a copy that is rotated clockwise by a multiple of 90 degrees.
  Bitmap rotate(int quarterTurns) const;

  // Returns a copy of another size, for which the pixels are averaged or interpolated.
  Bitmap resize(Size size) const;

  // Makes all opaque pixels of this color transparent.
  void setTransparentColor(Color color);

  // These are for the platform modules that pass the pixels to other libraries. The rows follow each other without padding, and each pixel
  // is 0xAARRGGBB with premultiplied alpha.
  const std::uint32_t* pixels() const;
  _cairo_surface* surface() const;

 private:
  _cairo_surface* surface_;
};

struct ImageFrame {
  Bitmap bitmap;

  // How many milliseconds an animation shows this frame; 0 for a still image.
  int delay;
};

}  // namespace platform
