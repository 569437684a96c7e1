#pragma once
// Reads the arguments of one metafile record. As with ByteReader, a read beyond the end gives 0 and makes the reader false, so a record is
// read completely and then tested before it is carried out. This header is private to platform/draw.

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/draw/dc.h"
#include "platform/files/bytes.h"

namespace platform {

class RecordReader : public ByteReader {
 public:
  using ByteReader::ByteReader;

  int number() { return take<std::int16_t>(); }
  std::size_t count() { return take<std::uint16_t>(); }
  Color color() { return take<std::uint32_t>() & whiteColor; }

  // These three read their members in reverse order, which is how most records store them.
  Point point() {
    const int y = number();
    return {number(), y};
  }
  Size size() {
    const Point extent = point();
    return {extent.x, extent.y};
  }
  Rect rect() {
    const Point corner = point();
    return Rect::spanning(point(), corner);
  }

  // In a list, x comes before y.
  std::vector<Point> points(std::size_t pointCount) {
    std::vector<Point> list;
    while (list.size() < pointCount && *this) {
      const int x = number();
      list.push_back({x, number()});
    }
    return list;
  }

  // A text is padded to whole words.
  std::string_view text(std::size_t length) { return take(length + length % 2).substr(0, length); }
};

}  // namespace platform
