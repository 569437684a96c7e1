// Implements Bitmap::decode with gdk-pixbuf, except for the formats in picturefiles.h.
#include <gdk-pixbuf/gdk-pixbuf.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/cairohandles.h"
#include "platform/draw/picturefiles.h"
#include "platform/draw/pixels.h"
#include "platform/draw/surfacedata.h"

namespace platform {
namespace {

using namespace std::string_view_literals;

using Pixbuf = Owned<GdkPixbuf, g_object_unref>;
using PixbufLoader = Owned<GdkPixbufLoader, g_object_unref>;
using PixbufIterator = Owned<GdkPixbufAnimationIter, g_object_unref>;

// A damaged picture is ordinary input, so gdk-pixbuf must not report it on the user's terminal.
class SilencedPixbufLog {
 public:
  SilencedPixbufLog()
      : handler_(g_log_set_handler(
            domain, everyLevel, [](auto...) {}, nullptr)) {}
  ~SilencedPixbufLog() { g_log_remove_handler(domain, handler_); }
  SilencedPixbufLog(const SilencedPixbufLog&) = delete;

 private:
  static constexpr const char* domain = "GdkPixbuf";
  static constexpr auto everyLevel = GLogLevelFlags(G_LOG_LEVEL_MASK | G_LOG_FLAG_FATAL | G_LOG_FLAG_RECURSION);

  unsigned handler_;
};

// Called as soon as the size is known, before memory is taken for the pixels. An empty size makes the loader fail.
void refuseHugePicture(GdkPixbufLoader* loader, int width, int height, void* /*data*/) {
  if (!isValidBitmapSize({width, height})) gdk_pixbuf_loader_set_size(loader, 0, 0);
}

// The rows that have been decoded. Most formats begin with the top row, and some with the bottom row.
struct DecodedRows {
  static void extend(GdkPixbufLoader* /*loader*/, int /*x*/, int y, int /*width*/, int height, DecodedRows* rows) {
    rows->top = std::min(rows->top, y);
    rows->bottom = std::max(rows->bottom, y + height);
  }

  int top = maxBitmapSide;
  int bottom = 0;
};

// Returns null if the file is damaged. `format` is a name that gdk-pixbuf gives to its loaders.
PixbufLoader loadPixbufs(std::string_view file, const char* format, DecodedRows& rows) {
  PixbufLoader loader(gdk_pixbuf_loader_new_with_type(format, nullptr));
  if (!loader) return nullptr;

  g_signal_connect(loader.get(), "size-prepared", G_CALLBACK(refuseHugePicture), nullptr);
  g_signal_connect(loader.get(), "area-updated", G_CALLBACK(DecodedRows::extend), &rows);
  const bool isAccepted = gdk_pixbuf_loader_write(loader.get(), reinterpret_cast<const guchar*>(file.data()), file.size(), nullptr);
  const bool isFinished = gdk_pixbuf_loader_close(loader.get(), nullptr);
  return isAccepted && isFinished ? std::move(loader) : nullptr;
}

std::optional<Bitmap> toBitmap(const GdkPixbuf* pixbuf, bool isPremultiplied) {
  const Size size{gdk_pixbuf_get_width(pixbuf), gdk_pixbuf_get_height(pixbuf)};
  if (!isValidBitmapSize(size)) return std::nullopt;

  const int channels = gdk_pixbuf_get_n_channels(pixbuf);
  const auto toPixel = isPremultiplied ? makePixel : premultipliedPixel;
  Bitmap bitmap(size.cx, size.cy);
  Pixel* output = pixelsOf(bitmap.surface()).data();
  for (int y = 0; y < size.cy; y++) {
    const std::uint8_t* input = gdk_pixbuf_read_pixels(pixbuf) + std::size_t(y) * std::size_t(gdk_pixbuf_get_rowstride(pixbuf));
    for (int x = 0; x < size.cx; x++, input += channels) *output++ = toPixel(channels == 4 ? input[3] : 0xFF, input[0], input[1], input[2]);
  }
  cairo_surface_mark_dirty(bitmap.surface());
  return bitmap;
}

// A TGA file has no signature, so it is recognized by a plausible header.
bool looksLikeTga(std::string_view contents) {
  constexpr std::size_t headerSize = 18;
  if (contents.size() < headerSize) return false;

  const auto byteAt = [&](std::size_t offset) { return static_cast<unsigned char>(contents[offset]); };
  const int colorMapType = byteAt(1);
  const int imageType = byteAt(2);
  const int width = byteAt(12) | byteAt(13) << 8;
  const int height = byteAt(14) | byteAt(15) << 8;
  const int bitsPerPixel = byteAt(16);

  // The types are color-mapped, true color and grayscale, each uncompressed or run-length encoded.
  constexpr int imageTypes[] = {1, 2, 3, 9, 10, 11};
  constexpr int depths[] = {8, 15, 16, 24, 32};
  return colorMapType <= 1 && width > 0 && height > 0 && std::ranges::count(imageTypes, imageType) > 0 &&
         std::ranges::count(depths, bitsPerPixel) > 0;
}

// Returns the name of gdk-pixbuf's loader for a file, or null. gdk-pixbuf knows more formats, such as SVG, but those are too complex to be
// decoded from untrusted files.
const char* pixbufFormatOf(std::string_view file) {
  struct Format {
    std::string_view signature;
    const char* name;
  };
  constexpr Format formats[] = {
      {"\x89PNG"sv, "png"}, {"\xFF\xD8\xFF"sv, "jpeg"}, {"II"sv, "tiff"}, {"MM"sv, "tiff"}, {"\0\0\1\0"sv, "ico"}};
  for (const Format& format : formats) {
    if (file.starts_with(format.signature)) return format.name;
  }
  return looksLikeTga(file) ? "tga" : nullptr;
}

std::optional<Bitmap> decodeStill(std::string_view file) {
  const char* const format = pixbufFormatOf(file);
  if (!format) return std::nullopt;

  DecodedRows rows;
  const PixbufLoader loader = loadPixbufs(file, format, rows);
  GdkPixbuf* const pixbuf = loader ? gdk_pixbuf_loader_get_pixbuf(loader.get()) : nullptr;

  // Some loaders are content with a file that is cut short, and leave the rest of the picture black.
  const bool isComplete = pixbuf && rows.top == 0 && rows.bottom == gdk_pixbuf_get_height(pixbuf);
  if (!isComplete) return std::nullopt;

  // Cameras store a picture as the sensor saw it, and say how it has to be turned.
  const Pixbuf upright(gdk_pixbuf_apply_embedded_orientation(pixbuf));
  std::optional<Bitmap> bitmap = toBitmap(upright ? upright.get() : pixbuf, /*isPremultiplied=*/format == "tiff"sv);

  const bool isTurned = upright && upright.get() != pixbuf;
  if (bitmap && !isTurned && format == "jpeg"sv && isPortableJpeg(file))
    attachData(bitmap->surface(), CAIRO_MIME_TYPE_JPEG, std::string(file));
  return bitmap;
}

// gdk-pixbuf still takes times in a deprecated type.
G_GNUC_BEGIN_IGNORE_DEPRECATIONS

std::vector<ImageFrame> decodeGif(std::string_view file) {
  if (hasGifFrameOffScreen(file)) return {};

  // Some programs leave out the byte that ends a GIF file. A second one does no harm.
  constexpr char endOfGif = ';';
  DecodedRows rows;
  const PixbufLoader loader = loadPixbufs(std::string(file) + endOfGif, "gif", rows);
  GdkPixbufAnimation* const animation = loader ? gdk_pixbuf_loader_get_animation(loader.get()) : nullptr;
  if (!animation) return {};

  // The frames are only accessible by the time at which they are shown.
  GTimeVal time{};
  const PixbufIterator iterator(gdk_pixbuf_animation_get_iter(animation, &time));
  std::vector<ImageFrame> frames;
  for (std::size_t pixelCount = 0; pixelCount <= maxDecodedPixels;) {
    const GdkPixbuf* const pixbuf = gdk_pixbuf_animation_iter_get_pixbuf(iterator.get());
    std::optional<Bitmap> bitmap = pixbuf ? toBitmap(pixbuf, /*isPremultiplied=*/false) : std::nullopt;
    if (!bitmap) break;

    const int delay = std::max(0, gdk_pixbuf_animation_iter_get_delay_time(iterator.get()));
    pixelCount += std::size_t(bitmap->size().cx) * std::size_t(bitmap->size().cy);
    frames.push_back({std::move(*bitmap), delay});

    const bool isLastFrame = gdk_pixbuf_animation_iter_on_currently_loading_frame(iterator.get());
    if (isLastFrame) break;
    constexpr int microsecondsPerMillisecond = 1000;
    g_time_val_add(&time, glong(delay) * microsecondsPerMillisecond);
    gdk_pixbuf_animation_iter_advance(iterator.get(), &time);
  }
  return frames;
}

G_GNUC_END_IGNORE_DEPRECATIONS

std::vector<ImageFrame> framesOf(std::optional<Bitmap> still) {
  std::vector<ImageFrame> frames;
  if (still) frames.push_back({.bitmap = std::move(*still), .delay = 0});
  return frames;
}

bool isTiff(std::string_view file) { return file.starts_with("II*\0"sv) || file.starts_with("MM\0*"sv); }

std::vector<ImageFrame> decodeWholeFile(std::string_view file) {
  if (file.starts_with("GIF8")) return decodeGif(file);
  if (file.starts_with("BM")) return framesOf(decodeBmpFile(file));
  if (file.starts_with("\x0A") && file.size() > 2 && file[2] == 1) return framesOf(decodePcxFile(file));
  return framesOf(decodeStill(file));
}

}  // namespace

std::vector<ImageFrame> Bitmap::decode(std::string_view fileContents, int page) {
  if (page < 0) return {};

  const SilencedPixbufLog silenced;
  if (isTiff(fileContents)) {
    const std::optional<std::string> file = moveTiffPageToFront(fileContents, page);
    return framesOf(file ? decodeStill(*file) : std::nullopt);
  }
  if (const std::vector<IconPicture> pictures = iconPicturesOf(fileContents); !pictures.empty()) {
    return framesOf(page < std::ssize(pictures) ? decodeStill(pictures[std::size_t(page)].toFile()) : std::nullopt);
  }

  std::vector<ImageFrame> frames = decodeWholeFile(fileContents);
  if (page >= std::ssize(frames)) return {};
  std::ranges::rotate(frames, frames.begin() + page);
  return frames;
}

}  // namespace platform
