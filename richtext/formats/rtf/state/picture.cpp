#include "richtext/formats/rtf/state/picture.h"

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "richtext/formats/rtf/state/tokens.h"

namespace richtext::rtf {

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
