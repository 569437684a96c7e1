#include "hostapi/picture.h"

#include <cstddef>
#include <cstdint>
#include <vector>

#include "hostapi/entrylibrary.h"
#include "platform/files/file.h"

namespace vm {

namespace {

std::optional<std::string> readPictureFile(std::string_view name, std::span<const std::string> libraries, const WebLoader& webLoad) {
  if (auto file = platform::readFile(name)) return file;
  if (const auto library = findLibraryWithEntry(libraries, name)) return library->read(name);
  return webLoad && name.find("://") != name.npos ? webLoad(name) : std::nullopt;
}

// Rounds any angle to the nearest number of quarter turns, from 0 to 3.
int quarterTurns(int degrees) { return ((degrees % 360 + 360 + 45) / 90) % 4; }

// Returns the pixel with which a cursor points, or nullopt if the file is not a cursor file.
std::optional<platform::Point> hotSpotOf(std::string_view file) {
  constexpr std::string_view cursorSignature("\0\0\2\0", 4);
  constexpr std::size_t xOffset = 10;
  constexpr std::size_t yOffset = 12;
  if (file.size() < yOffset + sizeof(std::uint16_t) || !file.starts_with(cursorSignature)) return std::nullopt;

  const auto readUint16 = [file](std::size_t offset) { return std::uint8_t(file[offset]) | std::uint8_t(file[offset + 1]) << 8; };
  return platform::Point{readUint16(xOffset), readUint16(yOffset)};
}

}  // namespace

bool PictureRequest::namesSamePicture(const PictureRequest& other) const {
  return name == other.name && width == other.width && height == other.height && page == other.page && rotation == other.rotation &&
         transparentColor == other.transparentColor;
}

std::unique_ptr<Picture> Picture::load(const PictureRequest& request) {
  const auto file = readPictureFile(request.name, request.libraries, request.webLoader);
  if (!file) return nullptr;

  std::vector<platform::ImageFrame> frames = platform::Bitmap::decode(*file);
  if (request.page < 0 || std::size_t(request.page) >= frames.size()) return nullptr;

  for (platform::ImageFrame& frame : frames) {
    if (request.transparentColor) frame.bitmap.setTransparentColor(*request.transparentColor);
    if (const int turns = quarterTurns(request.rotation)) frame.bitmap = frame.bitmap.rotate(turns);
  }

  const bool hasSize = request.width > 0 && request.height > 0;
  const platform::Size size = hasSize ? platform::Size{request.width, request.height} : frames[std::size_t(request.page)].bitmap.size();
  return std::unique_ptr<Picture>(new Picture(std::move(frames), request.page, size));
}

// Files that give no delay expect the one that browsers use.
unsigned Picture::delayOf(int frame) const {
  constexpr unsigned defaultDelay = 100;
  const int delay = frames_[std::size_t(frame)].delay;
  return delay > 0 ? unsigned(delay) : defaultDelay;
}

void Picture::drawFrame(platform::Dc& dc, platform::Point topLeft, int frame) const {
  const platform::Bitmap& bitmap = frames_[std::size_t(frame)].bitmap;
  const platform::Size source = bitmap.size();
  dc.bitBlt({topLeft.x, topLeft.y, topLeft.x + size_.cx, topLeft.y + size_.cy}, bitmap, {0, 0, source.cx, source.cy});
}

std::optional<platform::Cursor> loadCursor(std::string_view name, std::span<const std::string> libraries) {
  const auto file = readPictureFile(name, libraries, {});
  const std::vector<platform::ImageFrame> frames = file ? platform::Bitmap::decode(*file) : std::vector<platform::ImageFrame>();
  if (frames.empty()) return std::nullopt;

  const auto hotSpot = hotSpotOf(*file);
  return hotSpot ? platform::Cursor(frames[0].bitmap, *hotSpot) : platform::Cursor(frames[0].bitmap);
}

}  // namespace vm
