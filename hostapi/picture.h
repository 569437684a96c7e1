#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/call.h"
#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "platform/window/cursor.h"

namespace vm {

struct PictureRequest {
  std::string name{};
  std::span<const std::string> libraries{};
  int width = 0, height = 0, page = 0, rotation = 0;
  std::optional<platform::Color> transparentColor{};
  WebLoad webLoad{};
};
class Picture {
 public:
  static std::unique_ptr<Picture> load(const PictureRequest&);  // null: not found or not readable
  void draw(platform::Dc&, platform::Point) const;              // the device decides
};
std::optional<platform::Cursor> loadCursor(std::string_view name,
                                           std::span<const std::string> libraries);  // vmCursorLoad, found like a picture

}  // namespace vm
