#include "vantile/rows/hostrows.h"

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "vantile/expr/expression.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace vm;

namespace {

using enum VnValueType;

std::optional<DateKind> dateKindOf(VnValueType type) {
  switch (type) {
    case dateTime:
      return DateKind::dateTime;
    case date:
      return DateKind::date;
    case time:
      return DateKind::time;
    default:
      return {};
  }
}

VnDateTime today(DateKind kind) {
  VnDateTime now = currentDateTime();
  if (kind == DateKind::date) now = {0, now.year, now.month, now.day, noTime, 0, 0, 0};
  if (kind == DateKind::time) now.year = noDate;
  return now;
}

DbValue numberFrom(const VnColumnType& type, const std::string& text) {
  const std::string digits = normalizeUserNumber(text).value_or(text);
  const double value = parseLeadingNumber(digits);
  switch (type.type) {
    case number:
      return value;
    case real:
      return widenReal(float(value));
    case long_:
      return double(toInt(value));
    case ulong:
      return double(std::uint32_t(std::clamp(value, 0.0, double(UINT32_MAX))));
    case decimal: {
      const auto exact = Decimal::parse(digits);
      const auto scaled = exact ? exact->rescaled(type.size) : std::nullopt;
      return scaled ? DbValue(*scaled) : DbValue();
    }
    default:
      return {};
  }
}

bool fits(HostRows::ValueCode code, VnValueType type) {
  switch (code) {
    case HostRows::text:
      return type != blob && type != timestamp && type != none;
    case HostRows::dateTime:
      return type == dateTime || type == date || type == time;
    case HostRows::date:
      return type == date;
    case HostRows::time:
      return type == time;
    default:
      return type == number && code >= HostRows::number && code <= HostRows::count;
  }
}

template <class T>
T at(const void* place) {
  T value;
  std::memcpy(&value, place, sizeof value);
  return value;
}

std::optional<DbValue> valueAt(const void* place, HostRows::ValueCode code, VnColumnType type) {
  switch (code) {
    case HostRows::text:
      return parseValueLeniently(static_cast<const char*>(place), type);
    case HostRows::number:
      return at<double>(place);
    case HostRows::int16:
      return double(at<std::int16_t>(place));
    case HostRows::int32:
    case HostRows::count:
      return double(at<std::int32_t>(place));
    default:
      auto moment = at<VnDateTime>(place);
      if (hasDate(moment)) moment.month--;
      return restrictToType(type.type, moment);
  }
}

}  // namespace

std::optional<DbValue> parseValueLeniently(const std::string& text, VnColumnType type) {
  if (type.type == character) return text;
  const auto kind = dateKindOf(type.type);
  if (!kind) return numberFrom(type, text);
  const auto moment = parseDateTime(text, *kind);
  return moment ? std::optional<DbValue>(*moment) : std::nullopt;
}

DbValue initialValue(const VnColumn& column) {
  const std::string& text = column.initial;
  const auto kind = dateKindOf(column.type.type);
  const bool isText = column.type.type == character;
  if (text.empty() || equalsIgnoringAsciiCase(text, "null")) return {};
  if (equalsIgnoringAsciiCase(text, "spaces")) return isText ? DbValue(std::string(std::size_t(column.type.size), ' ')) : DbValue();
  if (equalsIgnoringAsciiCase(text, "empty")) return isText ? DbValue(std::string()) : DbValue();
  if (equalsIgnoringAsciiCase(text, "today")) return kind ? DbValue(today(*kind)) : DbValue();
  return parseValueLeniently(text, column.type).value_or(DbValue());
}

int loadHostRows(VnInstance& vantile, const HostRows& given) {
  constexpr int wrongType = -10, otherColumns = -11, unreadable = -12;
  const VnInstance& owner = primaryVantile(vantile);
  if (!owner.table || given.columnCount != owner.table->columns.size()) return otherColumns;
  const std::span columns(owner.table->columns);
  for (std::size_t i = 0; i < columns.size(); i++)
    if (!fits(given.columns[i].code, columns[i].type.type)) return wrongType;

  const auto rows = viewOf(vantile).rows;
  if (given.flags & HostRows::replaceExisting) rows->clear();
  for (std::int32_t row = 0; row < given.rowCount; row++) {
    std::vector<DbValue> values(columns.size());
    std::vector<Cell> cells;
    for (std::size_t i = 0; i < columns.size(); i++) {
      const void* value = given.rows[row][i];
      const auto read = value ? valueAt(value, given.columns[i].code, columns[i].type) : DbValue();
      if (!read) return unreadable;
      cells.push_back(cellOf(values[i] = *read));
    }
    rows->append(cells);
  }
  if (given.flags & HostRows::arrangeAfterwards) arrangeRows(vantile);
  return 0;
}

}  // namespace vn
