#include "hostapi/picture.h"

#include <cstddef>
#include <vector>

#include "hostapi/entrylibrary.h"
#include "platform/files/file.h"

namespace vm {

namespace {

std::optional<std::string> readPictureFile(std::string_view name, const std::string& file, const WebLoader& webLoad) {
  if (!file.empty()) return platform::readFile(file);
  return webLoad && name.find("://") != name.npos ? webLoad(name) : std::nullopt;
}

// Rounds any angle to the nearest number of quarter turns, from 0 to 3.
int quarterTurns(int degrees) { return ((degrees % 360 + 360 + 45) / 90) % 4; }

// Draws a metafile as pixels, which unlike it can be turned and have a transparent color.
platform::Bitmap drawAsBitmap(const platform::PlaceableMetafile& metafile, platform::Size size) {
  platform::Bitmap bitmap(size.cx, size.cy);
  bitmap.setTransparentColor(platform::whiteColor);
  platform::Dc dc(bitmap);
  metafile.draw(dc, {0, 0, bitmap.size().cx, bitmap.size().cy});
  return bitmap;
}

}  // namespace

bool PictureRequest::namesSamePicture(const PictureRequest& other) const {
  return name == other.name && width == other.width && height == other.height && page == other.page && rotation == other.rotation &&
         transparentColor == other.transparentColor;
}

std::unique_ptr<Picture> Picture::load(const PictureRequest& request) {
  // The version is taken first, so that a change while the file is read is noticed later.
  const std::string file = findFileOrEntry(request.name, request.libraries);
  const std::optional<platform::FileVersion> version = platform::fileVersion(file);
  const std::optional<std::string> contents = readPictureFile(request.name, file, request.webLoader);
  std::unique_ptr<Picture> picture = contents ? decode(*contents, request) : nullptr;
  if (picture) {
    picture->file_ = file;
    picture->version_ = version;
  }
  return picture;
}

std::unique_ptr<Picture> Picture::decode(std::string_view contents, const PictureRequest& request) {
  const int turns = quarterTurns(request.rotation);
  std::optional<platform::Size> size;
  if (request.width > 0 && request.height > 0) size = {request.width, request.height};

  std::vector<platform::ImageFrame> frames;
  if (auto metafile = platform::PlaceableMetafile::fromAnyFile(contents)) {
    if (request.page != 0) return nullptr;

    const platform::Size natural = metafile->naturalSize();
    if (turns == 0 && !request.transparentColor) return std::unique_ptr<Picture>(new Picture(std::move(*metafile), size.value_or(natural)));

    const platform::Size drawn = size.value_or(natural);
    const bool isOnItsSide = size && turns % 2 != 0;
    frames.push_back({drawAsBitmap(*metafile, isOnItsSide ? platform::Size{drawn.cy, drawn.cx} : drawn), /*delay=*/0});
  } else {
    frames = platform::Bitmap::decode(contents, request.page);
  }
  if (frames.empty()) return nullptr;

  for (platform::ImageFrame& frame : frames) {
    if (request.transparentColor) frame.bitmap.setTransparentColor(*request.transparentColor);
    if (turns != 0) frame.bitmap = frame.bitmap.rotate(turns);
  }
  const platform::Size natural = frames.front().bitmap.size();
  return std::unique_ptr<Picture>(new Picture(std::move(frames), size.value_or(natural)));
}

std::size_t Picture::memorySize() const {
  std::size_t size = metafile_ ? metafile_->metafile.bits().size() : 0;
  for (const platform::ImageFrame& frame : frames_) {
    size += std::size_t(frame.bitmap.size().cx) * std::size_t(frame.bitmap.size().cy) * sizeof(platform::Color);
  }
  return size;
}

// Files that give no delay expect the one that browsers use.
unsigned Picture::delayOf(int frame) const {
  constexpr unsigned defaultDelay = 100;
  const int delay = frames_[std::size_t(frame)].delay;
  return delay > 0 ? unsigned(delay) : defaultDelay;
}

void Picture::drawFrame(platform::Dc& dc, platform::Point topLeft, int frame) const {
  const platform::Rect destination{topLeft.x, topLeft.y, topLeft.x + size_.cx, topLeft.y + size_.cy};
  if (metafile_) return metafile_->draw(dc, destination);

  const platform::Bitmap& bitmap = frames_[std::size_t(frame)].bitmap;
  dc.bitBlt(destination, bitmap, {0, 0, bitmap.size().cx, bitmap.size().cy});
}

std::optional<platform::Cursor> loadCursor(std::string_view name, std::span<const std::string> libraries) {
  const auto file = readPictureFile(name, findFileOrEntry(name, libraries), {});
  return file ? platform::Cursor::fromFile(*file) : std::nullopt;
}

}  // namespace vm
