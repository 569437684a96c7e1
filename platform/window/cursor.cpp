#include "platform/window/cursor.h"

#include <utility>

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

Cursor setCursor(const Cursor& cursor) {
  const Cursor previous = std::exchange(currentCursor, cursor);
  if (currentCursor != previous) notifyDisplayOfCursor();
  return previous;
}

void notifyDisplayOfCursor() {
  if (currentDisplay()) currentDisplay()->cursorChanged(currentCursor);
}

}  // namespace platform
