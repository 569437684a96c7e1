#pragma once

#include <memory>

#include "platform/draw/bitmap.h"
#include "platform/draw/geometry.h"

namespace platform {

enum CursorShape {
  IDC_NONE = 0,
  IDC_ARROW = 32512,
  IDC_IBEAM,
  IDC_WAIT,
  IDC_CROSS,
  IDC_UPARROW,
  IDC_SIZENWSE = 32642,
  IDC_SIZENESW,
  IDC_SIZEWE,
  IDC_SIZENS,
  IDC_SIZEALL,
  IDC_NO = 32648,
  IDC_HAND,
  IDC_APPSTARTING,
  IDC_HELP
};

class Cursor {  // a value
 public:
  Cursor(CursorShape shape = IDC_NONE);
  explicit Cursor(const Bitmap& picture, Point hotSpot = {16, 16});
  explicit operator bool() const;
  friend bool operator==(const Cursor&, const Cursor&);

 private:
  CursorShape shape_ = IDC_NONE;
  std::shared_ptr<const struct CursorPicture> picture_;
};

Cursor setCursor(const Cursor&);  // answers the one before

class WaitCursor {  // the hourglass for as long as it lives
 public:
  WaitCursor() : before_(setCursor(IDC_WAIT)) {}
  ~WaitCursor() { setCursor(before_); }
  WaitCursor(const WaitCursor&) = delete;

 private:
  Cursor before_;
};

}  // namespace platform
