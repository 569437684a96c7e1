#pragma once

#include <limits>
#include <string_view>

#include "hostapi/decimal.h"
#include "include/kqvm80.h"
#include "platform/draw/geometry.h"

namespace platform {}
namespace vm {}

namespace vn {

using namespace platform;  // the engine speaks in the types of the layers below
using namespace vm;

constexpr double nullNumber = std::numeric_limits<double>::max();
constexpr VnDateTime nullDateTime{0, -32767, 0, 0, 255, 0, 0, 0};
constexpr bool isNull(double number) { return number == nullNumber; }
constexpr bool isNull(std::string_view text) { return !text.data(); }  // an empty text is a value
constexpr bool hasDate(const VnDateTime& value) { return value.year != -32767; }
constexpr bool hasTime(const VnDateTime& value) { return value.hour != 255; }
using Moment = const VnDateTime&;
int compareDate(Moment a, Moment b), compareTime(Moment a, Moment b), compareDateTime(Moment a, Moment b);  // -1, 0, 1

class Cell {  // a value of a row: 16 bytes; its column knows the type
 public:
  Cell();               // null
  Cell(double number);  // number, real, long, ulong; of a blob column the number of its item
  Cell(const vm::Decimal& exact);
  Cell(const VnDateTime& moment);
  static Cell text(std::string_view text);  // up to 12 bytes stand inside; a longer text must outlive the cell
  bool isNull() const;
  double number() const;  // a null cell gives the null of the type asked for
  vm::Decimal decimal() const;
  VnDateTime dateTime() const;
  std::string_view text() const;  // valid while the cell stays where it is
};

}  // namespace vn
