#include "hostapi/picture.h"

#include "hostapi/entrylibrary.h"
#include "platform/files/file.h"

namespace vm {
namespace {

std::optional<std::string> fileOf(std::string_view name, std::span<const std::string> libraries, const WebLoader& webLoad) {
  if (auto file = platform::readFile(name)) return file;
  if (const auto library = findLibraryWithEntry(libraries, name)) return library->read(name);
  return webLoad && name.find("://") != name.npos ? webLoad(name) : std::nullopt;
}

int quarterTurns(int degrees) { return ((degrees % 360 + 360 + 45) / 90) % 4; }

// The pixel of a pointer file that points; nothing for other pictures.
std::optional<platform::Point> hotSpotOf(std::string_view file) {
  if (file.size() < 14 || !file.starts_with(std::string_view("\0\0\2\0", 4))) return std::nullopt;
  const auto number = [&](std::size_t at) { return static_cast<unsigned char>(file[at]) | static_cast<unsigned char>(file[at + 1]) << 8; };
  return platform::Point{number(10), number(12)};
}

}  // namespace

std::unique_ptr<Picture> Picture::load(const PictureRequest& request) {
  const auto file = fileOf(request.name, request.libraries, request.webLoader);
  if (!file) return nullptr;
  std::vector<platform::ImageFrame> frames = platform::Bitmap::decode(*file);
  if (request.page < 0 || std::size_t(request.page) >= frames.size()) return nullptr;
  platform::Bitmap bitmap = std::move(frames[std::size_t(request.page)].bitmap);
  if (request.transparentColor) bitmap.setTransparentColor(*request.transparentColor);
  if (const int turns = quarterTurns(request.rotation)) bitmap = bitmap.rotate(turns);
  const bool hasSize = request.width > 0 && request.height > 0;
  const platform::Size size = hasSize ? platform::Size{request.width, request.height} : bitmap.size();
  return std::unique_ptr<Picture>(new Picture(std::move(bitmap), size));
}

void Picture::draw(platform::Dc& dc, platform::Point at) const {
  const platform::Size own = bitmap_.size();
  dc.bitBlt({at.x, at.y, at.x + size_.cx, at.y + size_.cy}, bitmap_, {0, 0, own.cx, own.cy});
}

std::optional<platform::Cursor> loadCursor(std::string_view name, std::span<const std::string> libraries) {
  const auto file = fileOf(name, libraries, {});
  const std::vector<platform::ImageFrame> frames = file ? platform::Bitmap::decode(*file) : std::vector<platform::ImageFrame>();
  if (frames.empty()) return std::nullopt;
  const auto hotSpot = hotSpotOf(*file);
  return hotSpot ? platform::Cursor(frames[0].bitmap, *hotSpot) : platform::Cursor(frames[0].bitmap);
}

}  // namespace vm
