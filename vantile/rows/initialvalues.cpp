#include "vantile/rows/initialvalues.h"

#include <cstddef>
#include <string>
#include <string_view>

#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "vantile/record/columns.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

VnDateTime todayAs(VnValueType type) {
  VnDateTime now = vm::currentDateTime();
  if (type == VnValueType::date) {
    now.minute = 0;
    now.second = 0;
    now.microseconds = 0;
  }
  return restrictToType(type, now);
}

}  // namespace

DbValue initialValue(const VnColumn& column) {
  const VnValueType type = column.type.type;
  const bool isText = type == VnValueType::character;
  const auto isKeyword = [&](std::string_view keyword) { return vm::equalsIgnoringAsciiCase(column.initial, keyword); };

  if (column.initial.empty() || isKeyword("null")) return {};
  if (isKeyword("spaces")) return isText ? DbValue(std::string(std::size_t(column.type.size), ' ')) : DbValue();
  if (isKeyword("empty")) return isText ? DbValue(std::string()) : DbValue();
  if (isKeyword("today")) return isDateTimeType(type) ? DbValue(todayAs(type)) : DbValue();

  if (!isText && !isNumericType(type) && !isDateTimeType(type)) return {};
  return parseDefinedValue(column.initial, column.type).value_or(DbValue());
}

}  // namespace vn
