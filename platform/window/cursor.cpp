#include "platform/window/cursor.h"

#include <map>
#include <utility>
#include <vector>

#include "platform/draw/picturefiles.h"
#include "platform/files/library.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

Cursor currentCursor = IDC_ARROW;

}  // namespace

struct Cursor::Picture {
  Bitmap bitmap;
  Point hotSpot;
};

Cursor::Cursor(CursorShape shape) : shape_(shape) {}

Cursor::Cursor(const Bitmap& picture, Point hotSpot) : picture_(std::make_shared<Picture>(picture, hotSpot)) {}

Cursor::operator bool() const { return shape_ != IDC_NONE || picture_; }

Cursor Cursor::loadCursor(const Library& library, std::string_view name) {
  // Resources are never unloaded, so the address of their bytes identifies them.
  static std::map<const char*, Cursor> cache;
  const std::string_view file = library.findResource("cursor", name);
  Cursor& cursor = cache[file.data()];
  if (cursor) return cursor;

  const std::vector<ImageFrame> frames = Bitmap::decode(file);
  if (!frames.empty()) cursor = Cursor(frames.front().bitmap);
  return cursor;
}

std::optional<Cursor> Cursor::fromFile(std::string_view file) {
  // Of several sizes the largest that is not above the usual one is taken. The file has them in descending order.
  constexpr int usualSide = 32;
  const std::vector<IconPicture> pictures = iconPicturesOf(file);
  std::size_t page = 0;
  while (page + 1 < pictures.size() && pictures[page].size.cx > usualSide) page++;

  const std::vector<ImageFrame> frames = Bitmap::decode(file, int(page));
  if (frames.empty()) return std::nullopt;
  const bool hasHotSpot = !pictures.empty() && pictures[page].hotSpot;
  return hasHotSpot ? Cursor(frames[0].bitmap, *pictures[page].hotSpot) : Cursor(frames[0].bitmap);
}

const Bitmap* Cursor::picture() const { return picture_ ? &picture_->bitmap : nullptr; }

Point Cursor::hotSpot() const { return picture_ ? picture_->hotSpot : Point(); }

Cursor setCursor(const Cursor& cursor) {
  const Cursor previous = std::exchange(currentCursor, cursor);
  if (currentCursor != previous) notifyDisplayOfCursor();
  return previous;
}

void notifyDisplayOfCursor() {
  if (currentDisplay()) currentDisplay()->cursorChanged(currentCursor);
}

}  // namespace platform
