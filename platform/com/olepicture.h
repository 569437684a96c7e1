#pragma once
// The drawable form of a document's bytes. It is decoded once and can then be drawn any number of times.

#include <cstddef>
#include <string_view>
#include <variant>

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"

namespace platform {

class OlePicture {
 public:
  // Accepts any bytes. Those that are neither a picture file nor a metafile are drawn as a frame.
  explicit OlePicture(std::string_view contents);

  // Stretches the picture to fill `rect`. A frame contains `name`, in the font that is selected in `dc`.
  void draw(Dc& dc, const Rect& rect, std::string_view name) const;

  // Makes a bitmap that is larger than `size` just as large, which saves memory and looks better than drawing it reduced. For paper, a
  // photo should keep its JPEG file, because that is smaller than its pixels.
  void reduceTo(Size size, bool keepsJpegFile);

  // Returns the memory in bytes that the decoded picture occupies.
  std::size_t memorySize() const;

 private:
  struct UnknownFormat {};

  std::variant<UnknownFormat, Bitmap, PlaceableMetafile> picture_;
};

}  // namespace platform
