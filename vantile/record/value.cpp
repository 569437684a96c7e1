#include "vantile/record/value.h"

#include <compare>
#include <tuple>

namespace vn {

namespace {

int signOf(std::strong_ordering order) { return order < 0 ? -1 : order > 0; }
auto dateFields(const VnDateTime& value) { return std::tuple(value.year, value.month, value.day); }
auto timeFields(const VnDateTime& value) { return std::tuple(value.hour, value.minute, value.second, value.microseconds); }

}  // namespace

int compareDate(const VnDateTime& a, const VnDateTime& b) { return signOf(dateFields(a) <=> dateFields(b)); }

int compareTime(const VnDateTime& a, const VnDateTime& b) { return signOf(timeFields(a) <=> timeFields(b)); }

int compareDateTime(const VnDateTime& a, const VnDateTime& b) {
  const int dateOrder = compareDate(a, b);
  return dateOrder != 0 ? dateOrder : compareTime(a, b);
}

Cell Cell::text(std::string_view text) {
  Cell cell;
  if (vn::isNull(text)) return cell;

  if (text.size() <= sizeof cell.bytes_) {
    cell.kind_ = Kind::shortText;
    cell.sizeOrScale_ = std::uint8_t(text.size());
    text.copy(cell.bytes_, text.size());
  } else {
    cell.kind_ = Kind::longText;
    cell.store(text.data());
    cell.store(std::uint32_t(text.size()), longTextSizeOffset);
  }
  return cell;
}

}  // namespace vn
