#pragma once
// For tests: a display of our own, on the first number that is free, and what its window manager and its devices would do.

#include <memory>
#include <string_view>

#include "platform/draw/bitmap.h"
#include "platform/draw/geometry.h"

namespace platform {

class XServer {
 public:
  XServer();  // DISPLAY names it from now on
  ~XServer();
  explicit operator bool() const;  // it has started

  // All that follows is done to one window.
  bool focusWindow(std::string_view title);  // gives it the focus; false: there is none yet
  void type(std::string_view letters);
  void click(Point, unsigned button);  // 4 and 5: the wheel
  void resize(int width, int height);
  void requestClose();
  int countDifferentPixels(const Bitmap& picture);  // the number of pixels in which the screen shows something else

 private:
  struct Connection;
  std::unique_ptr<Connection> to_;
};

}  // namespace platform
