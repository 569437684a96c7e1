#include "richtext/formats/rtf/picture.h"

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "richtext/formats/rtf/tokens.h"

namespace richtext::rtf {
namespace {

// A PNG file of a few kilobytes can state a size for which there is no memory. Larger pictures than this are not decoded.
constexpr std::uint64_t maxPixels = 100'000'000;

bool isPngTooLarge(std::string_view file) {
  constexpr std::size_t widthOffset = 16;
  constexpr std::size_t heightOffset = 20;
  constexpr std::size_t headerSize = 24;
  if (!file.starts_with("\x89PNG") || file.size() < headerSize) return false;

  const auto lengthAt = [&](std::size_t offset) {
    std::uint64_t length = 0;
    for (const char byte : file.substr(offset, sizeof(std::uint32_t))) length = length << 8 | static_cast<unsigned char>(byte);
    return length;
  };
  const std::uint64_t width = lengthAt(widthOffset);
  return width > 0 && lengthAt(heightOffset) > maxPixels / width;
}

}  // namespace

void PictureGroup::addHexText(std::string_view text) {
  for (const char byte : text) {
    if (byte == ' ') continue;

    const int digit = hexDigitValue(byte);
    hasEnded_ |= digit < 0;
    if (hasEnded_) return;

    if (firstDigit_) {
      bytes_ += static_cast<char>(*std::exchange(firstDigit_, std::nullopt) * 16 + digit);
    } else {
      firstDigit_ = digit;
    }
  }
}

std::optional<Event> PictureGroup::finish() {
  if (!kind || !(kind == Report::bitmap ? finishBitmap() : finishMetafile())) return std::nullopt;
  return Event{*kind, pack(&record)};
}

bool PictureGroup::finishBitmap() {
  if (isEncoded) {
    if (isPngTooLarge(bytes_)) return false;

    std::vector<platform::ImageFrame> frames = platform::Bitmap::decode(bytes_);
    if (!frames.empty()) bitmap_ = std::move(frames.front().bitmap);
  } else {
    bitmap_ = platform::Bitmap::fromBits(record.size, planes, bitsPerPixel, bytesPerRow, bytes_);
  }
  if (!bitmap_) return false;

  record.bitmap = &*bitmap_;
  record.extent = bitmap_->size();
  return true;
}

bool PictureGroup::finishMetafile() {
  constexpr std::string_view placeableKey = "\xD7\xCD\xC6\x9A";
  constexpr std::size_t placeableSize = 22;

  std::string_view bytes = bytes_;
  if (bytes.starts_with(placeableKey) && bytes.size() >= placeableSize) record.placeable = bytes.substr(0, placeableSize);
  bytes.remove_prefix(record.placeable.size());

  metafile_ = platform::Metafile::parse(bytes);
  if (!metafile_) return false;

  record.metafile = metafile_->bits();
  const Size extent = metafile_->windowExt();
  record.extent = {static_cast<std::uint16_t>(extent.cx), static_cast<std::uint16_t>(extent.cy)};
  return true;
}

}  // namespace richtext::rtf
