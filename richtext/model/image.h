#pragma once
// The content of a picture: a packed bitmap or a metafile. An Image never changes, so all copies of a picture share it. It keeps the bytes
// that documents and the clipboard store, and decodes a bitmap only when it is first drawn.
//
// The functions at the end make a Picture, at its natural size, from each of the forms in which one can arrive. All of these may come from
// outside; the functions return nullopt for anything that is invalid or shorter than it claims to be.

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/draw/metafile.h"
#include "richtext/model/paragraph.h"

namespace richtext {

// Files store the lengths of a picture in 16 bits.
inline constexpr int maxPictureSide = 0xFFFF;

class Image {
 public:
  // `dib` must be complete, and have a header of 40 bytes that states the sizes of its color table and its pixels.
  explicit Image(std::string dib) : dib_(std::move(dib)) {}
  explicit Image(platform::Metafile metafile) : metafile_(std::move(metafile)) {}

  // Returns null if the image is a bitmap.
  const platform::Metafile* metafile() const { return metafile_ ? &*metafile_ : nullptr; }

  // These return the packed bitmap, its size in pixels, and its decoded pixels. The image must not be a metafile.
  const std::string& dib() const { return dib_; }
  Size bitmapSize() const;
  const platform::Bitmap& bitmap() const;

 private:
  std::string dib_;
  std::optional<platform::Metafile> metafile_;
  mutable std::optional<platform::Bitmap> decoded_;
};

std::optional<Picture> pictureFromDib(std::string_view packedDib);

// The file header may be missing. A file that ends within its pixels is filled up with zeros, unless they would take more than 64 MB.
std::optional<Picture> pictureFromBmpFile(std::string_view contents);

// The size is in screen pixels.
Picture pictureFromMetafile(platform::Metafile metafile, Size naturalSize);

// This is the form of the clipboard. The picture is fitted into its box if the mapping mode is MM_ISOTROPIC; all others are stretched.
Picture pictureFromMetafilePict(const platform::MetafilePict& pict);

// A placeable metafile has a header of 22 bytes with its bounding box and its resolution in front.
std::optional<Picture> pictureFromPlaceableFile(std::string_view contents);

// Returns a metafile that draws the bitmap, with one logical unit to the pixel.
platform::Metafile metafileAround(const platform::Bitmap& bitmap);

// Returns the picture as a metafile for the clipboard, at its natural size. A bitmap is wrapped in one.
platform::MetafilePict metafilePictOf(const Picture& picture);

}  // namespace richtext
