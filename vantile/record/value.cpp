#include "vantile/record/value.h"

#include <tuple>

namespace vn {

namespace {

int order(std::strong_ordering result) { return result < 0 ? -1 : result > 0; }
auto date(DateTimeRef value) { return std::tuple(value.year, value.month, value.day); }
auto time(DateTimeRef value) { return std::tuple(value.hour, value.minute, value.second, value.microseconds); }

}  // namespace

int compareDate(DateTimeRef a, DateTimeRef b) { return order(date(a) <=> date(b)); }
int compareTime(DateTimeRef a, DateTimeRef b) { return order(time(a) <=> time(b)); }
int compareDateTime(DateTimeRef a, DateTimeRef b) {
  const int days = compareDate(a, b);
  return days ? days : compareTime(a, b);
}

Cell Cell::text(std::string_view text) {
  Cell cell;
  if (vn::isNull(text)) return cell;
  if (text.size() <= sizeof cell.bytes_) {
    cell.kind_ = shortText;
    cell.size_ = std::uint8_t(text.size());
    text.copy(cell.bytes_, text.size());
  } else {
    cell.kind_ = longText;
    cell.store(text.data());
    cell.store(std::uint32_t(text.size()), 8);
  }
  return cell;
}

}  // namespace vn
