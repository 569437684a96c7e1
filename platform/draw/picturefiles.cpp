#include "platform/draw/picturefiles.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <tuple>

#include "platform/draw/dib.h"
#include "platform/draw/packedpixels.h"
#include "platform/draw/pixels.h"
#include "platform/files/bytes.h"

namespace platform {
namespace {

constexpr std::string_view pngSignature = "\x89PNG\r\n\x1a\n";

// ---- Icons

constexpr int iconType = 1;
constexpr int cursorType = 2;
constexpr std::size_t iconHeaderSize = 6;
constexpr std::size_t iconEntrySize = 16;

// Reads the size and the depth from the picture itself, because the directory's bytes cannot hold a side of 256 pixels or more, and those
// of a cursor have no depth. Returns false if the picture is damaged.
bool readIconFormat(IconPicture& picture) {
  if (picture.data.starts_with(pngSignature)) {
    constexpr std::size_t chunkHeaderSize = 8;
    ByteReader reader(picture.data.substr(pngSignature.size()), ByteOrder::big);
    reader.take(chunkHeaderSize);
    picture.size.cx = reader.take<std::int32_t>();
    picture.size.cy = reader.take<std::int32_t>();
    picture.bitsPerPixel = 32;
    return bool(reader);
  }

  ByteReader reader(picture.data);
  const auto headerSize = reader.take<std::uint32_t>();
  picture.size.cx = reader.take<std::int32_t>();
  picture.size.cy = reader.take<std::int32_t>() / 2;  // The height includes the mask.
  reader.take<std::uint16_t>();                       // The number of planes is always 1.
  picture.bitsPerPixel = reader.take<std::uint16_t>();
  return reader && headerSize >= dibInfoHeaderSize;
}

// Returns the packed bitmap of an icon with 32 bits per pixel. If its alpha is 0 everywhere, the program that wrote it knew nothing of
// alpha, and the mask that follows the pixels says which of them are transparent.
std::string withAlpha(const IconPicture& picture) {
  std::string dib(picture.data);
  const std::size_t headerSize = ByteReader(dib).take<std::uint32_t>();
  const std::size_t width = picture.size.cx;
  const std::size_t height = picture.size.cy;
  const std::size_t pixelsSize = width * height * sizeof(Pixel);
  const std::size_t maskRowSize = (width + 31) / 32 * 4;
  if (dib.size() < headerSize || dib.size() - headerSize < pixelsSize + maskRowSize * height) return dib;

  const std::string_view mask = picture.data.substr(headerSize + pixelsSize);
  const auto alphaAt = [&](std::size_t pixel) -> char& { return dib[headerSize + pixel * sizeof(Pixel) + 3]; };
  for (std::size_t i = 0; i < width * height; i++) {
    if (alphaAt(i) != 0) return dib;
  }

  const PixelFormat maskFormat{.bitsPerPixel = 1};
  for (std::size_t i = 0; i < width * height; i++) {
    const bool isTransparent = maskFormat.valueAt(mask.substr(i / width * maskRowSize), i % width) != 0;
    alphaAt(i) = isTransparent ? '\0' : '\xFF';
  }
  return dib;
}

// ---- PCX

constexpr std::size_t pcxHeaderSize = 128;

// The long palette is at the end of the file, after this byte.
constexpr char pcxPaletteMarker = 0x0C;
constexpr std::size_t pcxPaletteSize = 256 * 3;

std::vector<Pixel> readPalette(std::string_view colors) {
  std::vector<Pixel> palette;
  for (ByteReader reader(colors); reader.left() >= 3;) {
    const auto red = reader.take<std::uint8_t>();
    const auto green = reader.take<std::uint8_t>();
    palette.push_back(makePixel(0xFF, red, green, reader.take<std::uint8_t>()));
  }
  return palette;
}

// Returns `size` bytes, or fewer if the data ends before. A byte with both high bits set is the length of a run of the byte that follows.
std::string takePcxBytes(ByteReader& reader, std::size_t size) {
  constexpr std::uint8_t runBits = 0xC0;
  std::string bytes;
  while (bytes.size() < size && reader.left() > 0) {
    const auto byte = reader.take<std::uint8_t>();
    const bool isRun = (byte & runBits) == runBits;
    const std::size_t length = isRun ? byte & ~runBits : 1;
    bytes.append(std::min(length, size - bytes.size()), char(isRun ? reader.take<std::uint8_t>() : byte));
  }
  return bytes;
}

}  // namespace

std::vector<IconPicture> iconPicturesOf(std::string_view file) {
  // A TGA file can begin like a cursor, but then the count is 0.
  ByteReader reader(file);
  const int reserved = reader.take<std::uint16_t>();
  const int type = reader.take<std::uint16_t>();
  const int count = reader.take<std::uint16_t>();
  if (reserved != 0 || (type != iconType && type != cursorType)) return {};

  std::vector<IconPicture> pictures;
  for (int i = 0; i < count && reader; i++) {
    ByteReader entry(reader.take(iconEntrySize));
    entry.take(4);  // The size and the number of colors are read from the picture.
    IconPicture picture;
    const Point hotSpot{entry.take<std::uint16_t>(), entry.take<std::uint16_t>()};
    if (type == cursorType) picture.hotSpot = hotSpot;  // An icon has other numbers here.
    const std::size_t size = entry.take<std::uint32_t>();
    const std::size_t offset = entry.take<std::uint32_t>();
    if (!entry || offset > file.size()) continue;

    picture.data = file.substr(offset, size);
    if (readIconFormat(picture) && isValidBitmapSize(picture.size)) pictures.push_back(picture);
  }

  const auto rank = [](const IconPicture& picture) { return std::tuple(-picture.size.cx, -picture.size.cy, -picture.bitsPerPixel); };
  std::ranges::stable_sort(pictures, {}, rank);
  return pictures;
}

std::string IconPicture::toFile() const {
  if (data.starts_with(pngSignature)) return std::string(data);

  const std::string dib = bitsPerPixel == 32 ? withAlpha(*this) : std::string(data);
  std::string file;
  ByteWriter writer(file);
  for (const int number : {0, iconType, /*count=*/1}) writer.put<std::uint16_t>(number);
  for (const int number : {size.cx, size.cy, /*colors=*/0, /*reserved=*/0}) writer.put<std::uint8_t>(number);
  for (const int number : {/*planes=*/1, bitsPerPixel}) writer.put<std::uint16_t>(number);
  writer.put<std::uint32_t>(dib.size());
  writer.put<std::uint32_t>(iconHeaderSize + iconEntrySize);
  writer.putBytes(dib);
  return file;
}

std::optional<std::string> moveTiffPageToFront(std::string_view file, int page) {
  constexpr std::size_t firstPagePosition = 4;
  constexpr std::size_t fieldSize = 12;
  const ByteOrder order = file.starts_with("MM") ? ByteOrder::big : ByteOrder::little;
  const auto readOffset = [&](std::size_t position) {
    return std::size_t(ByteReader(file.substr(std::min(position, file.size())), order).take<std::uint32_t>());
  };

  // Each page begins with its number of fields, and ends with the offset of the next page.
  std::size_t offset = readOffset(firstPagePosition);
  for (int i = 0; i < page && offset != 0; i++) {
    const std::size_t fieldCount = ByteReader(file.substr(std::min(offset, file.size())), order).take<std::uint16_t>();
    offset = readOffset(offset + sizeof(std::uint16_t) + fieldCount * fieldSize);
  }
  if (offset == 0) return std::nullopt;

  std::string copy(file);
  ByteWriter(copy, order).putAt<std::uint32_t>(firstPagePosition, offset);
  return copy;
}

std::optional<Bitmap> decodePcxFile(std::string_view file) {
  ByteReader header(file);
  header.take(3);  // These are the signature, the version and the compression.
  const int bitsPerPlane = header.take<std::uint8_t>();
  const int left = header.take<std::uint16_t>();
  const int top = header.take<std::uint16_t>();
  const Size size{header.take<std::uint16_t>() - left + 1, header.take<std::uint16_t>() - top + 1};
  header.take(2 * sizeof(std::uint16_t));  // The resolution is not used.
  const std::string_view shortPalette = header.take(16 * 3);
  header.take<std::uint8_t>();
  const int planes = header.take<std::uint8_t>();
  const std::size_t planeSize = header.take<std::uint16_t>();

  const int bitsPerPixel = bitsPerPlane * planes;
  const bool isTrueColor = bitsPerPlane == 8 && (planes == 3 || planes == 4);
  const bool hasPackedBytes = bitsPerPlane == 1 || bitsPerPlane == 2 || bitsPerPlane == 4;
  const bool isKnownFormat = bitsPerPlane == 8 ? planes == 1 || isTrueColor : hasPackedBytes && planes > 0 && bitsPerPixel <= 4;
  const bool hasPalette = bitsPerPixel == 8;
  if (!isKnownFormat || !isValidBitmapSize(size) || planeSize * 8 < std::size_t(size.cx) * bitsPerPlane) return std::nullopt;
  if (hasPalette && (file.size() <= pcxHeaderSize + pcxPaletteSize || file[file.size() - pcxPaletteSize - 1] != pcxPaletteMarker))
    return std::nullopt;

  // Two bytes encode a run of at most 63. A file that cannot fill its picture is refused before memory is taken for it.
  const std::string_view data = file.substr(std::min(pcxHeaderSize, file.size()));
  if (planeSize * planes * size.cy > data.size() * 32) return std::nullopt;

  const PixelFormat plane{bitsPerPlane};
  PixelFormat format{bitsPerPixel, readPalette(hasPalette ? file.substr(file.size() - pcxPaletteSize) : shortPalette)};
  // The planes of a picture with true colors are red, green, blue and, in files of some programs, alpha.
  if (isTrueColor) format.masks = {.red = 0xFF, .green = 0xFF00, .blue = 0xFF0000, .alpha = planes == 4 ? 0xFF000000 : 0};
  // Many programs leave the two colors of a monochrome picture black.
  if (bitsPerPixel == 1 && format.palette[0] == format.palette[1]) format.palette = {opaquePixel(blackColor), opaquePixel(whiteColor)};

  ByteReader reader(data);
  Bitmap bitmap(size.cx, size.cy);
  for (int y = 0; y < size.cy; y++) {
    const std::string row = takePcxBytes(reader, planeSize * planes);
    if (row.size() < planeSize * planes) return std::nullopt;

    const std::span<Pixel> pixels = pixelRow(bitmap, y);
    for (std::size_t x = 0; x < pixels.size(); x++) {
      std::uint32_t value = 0;
      for (int i = 0; i < planes; i++) value |= plane.valueAt(std::string_view(row).substr(i * planeSize), x) << i * bitsPerPlane;
      pixels[x] = format.colorOf(value);
    }
  }
  cairo_surface_mark_dirty(bitmap.surface());
  return bitmap;
}

bool hasGifFrameOffScreen(std::string_view file) {
  constexpr std::uint8_t extensionStart = '!';
  constexpr std::uint8_t frameStart = ',';
  constexpr std::size_t signatureSize = 6;
  ByteReader reader(file);
  const auto takePalette = [&](std::uint8_t flags) {
    constexpr unsigned hasPalette = 0x80;
    constexpr unsigned bitsPerIndexLessOne = 7;  // a mask
    constexpr std::size_t bytesPerColor = 3;
    if (flags & hasPalette) reader.take(bytesPerColor << ((flags & bitsPerIndexLessOne) + 1));
  };
  const auto takeBlocks = [&] {
    while (const std::uint8_t size = reader.take<std::uint8_t>()) reader.take(std::size_t(size));
  };

  reader.take(signatureSize);
  const int width = reader.take<std::uint16_t>();
  const int height = reader.take<std::uint16_t>();
  const auto screenFlags = reader.take<std::uint8_t>();
  reader.take(2);  // The background and the shape of a pixel
  takePalette(screenFlags);

  while (reader.left() > 0) {
    const auto start = reader.take<std::uint8_t>();
    if (start == extensionStart) {
      reader.take(1);
      takeBlocks();
    } else if (start == frameStart) {
      const int left = reader.take<std::uint16_t>();
      const int top = reader.take<std::uint16_t>();
      if (left > width || top > height) return true;

      reader.take(2 * sizeof(std::uint16_t));
      takePalette(reader.take<std::uint8_t>());
      reader.take(1);  // The size of the codes
      takeBlocks();
    }
  }
  return false;
}

bool isPortableJpeg(std::string_view file) {
  constexpr std::uint8_t markerStart = 0xFF;
  ByteReader reader(file, ByteOrder::big);
  reader.take(2);  // This is the marker that begins every file.
  while (reader && reader.take<std::uint8_t>() == markerStart) {
    const auto marker = reader.take<std::uint8_t>();
    if (marker == markerStart) return false;

    const std::size_t length = reader.take<std::uint16_t>();
    const std::string_view segment = reader.take(length - std::min<std::size_t>(length, sizeof(std::uint16_t)));
    // These markers begin a sequential or progressive picture with Huffman coding.
    if (marker < 0xC0 || marker > 0xC2) continue;

    // After the precision and the size follow the number of components, and three bytes for each that begin with its name. Viewers
    // disagree about the colors of CMYK, and expect luminance and chrominance where the names are those of colors.
    ByteReader frame(segment);
    const int precision = frame.take<std::uint8_t>();
    frame.take(2 * sizeof(std::uint16_t));
    const int components = frame.take<std::uint8_t>();
    return precision == 8 && (components == 1 || (components == 3 && frame.take<std::uint8_t>() != 'R'));
  }
  return false;
}

}  // namespace platform
