#include "platform/window/cursor.h"

namespace platform {

struct CursorPicture {
  Bitmap picture;
  Point hotSpot;
};

Cursor::Cursor(CursorShape shape) : shape_(shape) {}
Cursor::Cursor(const Bitmap& picture, Point hotSpot) : picture_(std::make_shared<CursorPicture>(picture, hotSpot)) {}
Cursor::operator bool() const { return shape_ != IDC_NONE || picture_; }
bool operator==(const Cursor& a, const Cursor& b) { return a.shape_ == b.shape_ && a.picture_ == b.picture_; }

}  // namespace platform
