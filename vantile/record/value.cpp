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
  if (vn::isNull(text)) return {};
  if (text.size() > maxShortText) return {Kind::longText, reinterpret_cast<std::uintptr_t>(text.data()), std::uint32_t(text.size())};

  Cell cell(Kind::shortText, 0, 0, std::uint8_t(text.size()));
  text.copy(reinterpret_cast<char*>(&cell), text.size());
  return cell;
}

}  // namespace vn
