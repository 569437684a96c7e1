#pragma once
// The parts of picture files that are parsed here rather than by gdk-pixbuf. Bitmap::decode reads a whole file of any format.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/geometry.h"

namespace platform {

// These return nullopt if the file is damaged.
std::optional<Bitmap> decodeBmpFile(std::string_view file);
std::optional<Bitmap> decodePcxFile(std::string_view file);

// One of the pictures in an icon or cursor file.
struct IconPicture {
  // Returns the picture as a file of its own, in the format PNG or ICO.
  std::string toFile() const;

  Size size{};
  int bitsPerPixel = 0;

  // The pixel with which a cursor points. An icon has none.
  std::optional<Point> hotSpot{};

  // The bytes of a PNG file, or a packed bitmap that is followed by a mask. They belong to the file.
  std::string_view data;
};

// Returns the pictures of an icon or cursor file, and nothing for other files. The largest comes first, and of several with the same size
// the one with the most colors. Damaged pictures are left out.
std::vector<IconPicture> iconPicturesOf(std::string_view file);

// Returns a copy of a TIFF file that begins with its picture at index `page`, or nullopt if there is none.
std::optional<std::string> moveTiffPageToFront(std::string_view file, int page);

// Returns whether a frame of a GIF file begins beyond the right or lower edge of its screen. gdk-pixbuf writes outside its memory when it
// removes such a frame.
bool hasGifFrameOffScreen(std::string_view file);

// Returns whether a JPEG file looks the same in a PDF viewer, which treats some variants differently.
bool isPortableJpeg(std::string_view file);

}  // namespace platform
