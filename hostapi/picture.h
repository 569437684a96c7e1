#pragma once
// Pictures found by name: the file as written, an entry of the libraries, or a web address that the host knows how to load.

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/hostcontext.h"
#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "platform/window/cursor.h"

namespace vm {

struct PictureRequest {
  std::string name{};
  std::span<const std::string> libraries{};
  int width = 0, height = 0;   // that it fills; 0: its own size
  int page = 0, rotation = 0;  // from 0; degrees, to the nearest quarter turn clockwise
  std::optional<platform::Color> transparentColor{};
  WebLoader webLoader{};
};
class Picture {
 public:
  static std::unique_ptr<Picture> load(const PictureRequest&);  // null: not found or not readable
  void draw(platform::Dc&, platform::Point) const;              // the device decides

 private:
  Picture(platform::Bitmap bitmap, platform::Size size) : bitmap_(std::move(bitmap)), size_(size) {}
  platform::Bitmap bitmap_;
  platform::Size size_;
};
std::optional<platform::Cursor> loadCursor(std::string_view name, std::span<const std::string> libraries);  // found like a picture

}  // namespace vm
