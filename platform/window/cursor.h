#pragma once
// The shape of the mouse pointer. A window normally sets it through its class, or by calling setCursor in WM_SETCURSOR.

#include <memory>
#include <optional>
#include <string_view>

#include "platform/draw/bitmap.h"
#include "platform/draw/geometry.h"

namespace platform {

// The standard shapes. IDC_NONE means no cursor.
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

// A standard shape or a custom picture. Cursors are cheap to copy.
class Cursor {
 public:
  Cursor(CursorShape shape = IDC_NONE);

  // `hotSpot` is the pixel of the picture that marks the pointer's position.
  explicit Cursor(const Bitmap& picture, Point hotSpot = {16, 16});

  // Returns the cursor that shows the resource cursor/<name> of a library, or IDC_NONE if the resource is missing or invalid.
  // Loading the same resource again gives an equal cursor.
  static Cursor loadCursor(const Library& library, std::string_view name);

  // Returns a cursor that shows the contents of a cursor file, or of any picture file. Returns nullopt if it cannot be decoded.
  static std::optional<Cursor> fromFile(std::string_view file);

  // Returns false for IDC_NONE.
  explicit operator bool() const;

  // Returns the picture of a custom cursor, or null for a standard shape.
  const Bitmap* picture() const;
  Point hotSpot() const;

  // A custom cursor equals only its own copies.
  friend bool operator==(const Cursor&, const Cursor&) = default;

 private:
  struct Picture;

  CursorShape shape_ = IDC_NONE;
  std::shared_ptr<const Picture> picture_;
};

// Changes the cursor and returns the previous cursor.
Cursor setCursor(const Cursor& cursor);

// Shows the hourglass for the lifetime of the object.
class WaitCursor {
 public:
  WaitCursor() : previous_(setCursor(IDC_WAIT)) {}
  ~WaitCursor() { setCursor(previous_); }
  WaitCursor(const WaitCursor&) = delete;

 private:
  Cursor previous_;
};

}  // namespace platform
