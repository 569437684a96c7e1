#include "vantile/rows/sortkey.h"

#include <bit>

#include "mbcs/mbcs.h"
#include "vantile/record/instance.h"

namespace vn {

namespace {

enum Marker : char { nothing, present, onlyTime = present, withDate };  // null is lowest, whatever the direction

template <class T>
void appendNumber(std::string& bytes, T value) {  // the highest byte first
  char digits[sizeof value];
  for (std::size_t i = sizeof value; i-- > 0; value = T(value >> 8)) digits[i] = char(value);
  bytes.append(digits, sizeof digits);
}

void appendDouble(std::string& bytes, double value) {
  constexpr std::uint64_t sign = std::uint64_t(1) << 63;
  if (value != value) return appendNumber(bytes, ~std::uint64_t(0));  // what is no number is the greatest
  const auto bits = std::bit_cast<std::uint64_t>(value + 0.0);        // -0 is 0
  appendNumber(bytes, bits & sign ? ~bits : bits | sign);
}

// Behind its double, which is the same for neighbours of many digits.
void appendExact(std::string& bytes, const Decimal& exact) {
  unsigned __int128 units = static_cast<unsigned __int128>(exact.units);
  for (int scale = exact.scale; scale < 18; scale++) units *= 10;
  appendNumber(bytes, units ^ static_cast<unsigned __int128>(1) << 127);
}

void appendTime(std::string& bytes, Moment value) {
  const bool isGiven = hasTime(value);
  bytes += char(value.hour);
  bytes += isGiven ? char(value.minute) : '\0';
  bytes += isGiven ? char(value.second) : '\0';
  appendNumber(bytes, isGiven ? std::uint32_t(value.microseconds) : 0);
}

void appendMoment(std::string& bytes, Moment value) {
  if (hasDate(value)) {
    appendNumber(bytes, std::uint16_t(value.year + 0x8000));
    bytes += char(value.month);
    bytes += char(value.day);
  }
  appendTime(bytes, value);
}

VnValueType columnType(const Expression& column, const Evaluation& at) {
  return at.vantile().table->columns[std::size_t(column.index) - 1].type.type;
}

// Answers whether the marker of a null turns with the others.
bool appendCell(std::string& bytes, const Expression& column, const Evaluation& at) {
  using enum VnValueType;
  const Cell* cells = at.rows().cells(at.row());
  const Cell null, &cell = cells ? cells[column.index] : null;
  const VnValueType type = columnType(column, at);
  bytes += cell.isNull() ? nothing : present;
  if (!cell.isNull()) {
    appendDouble(bytes, cell.number());
    if (type == decimal) appendExact(bytes, cell.decimal());
  }
  return type == long_ || type == ulong || type == real;
}

void appendValue(std::string& bytes, const Expression& value, Evaluation& at) {
  switch (value.type()) {
    case ResultType::text:
      if (const std::string_view text = value.text(at); !isNull(text)) {
        bytes += present;
        return mbcs::appendSortKey(bytes, text);
      }
      break;
    case ResultType::number:
      if (const double number = value.number(at); !isNull(number)) {
        bytes += present;
        return appendDouble(bytes, number);
      }
      break;
    case ResultType::boolean:
      bytes += present;
      bytes += char(value.truth(at));
      return;
    case ResultType::date:
    case ResultType::time:
      if (const VnDateTime moment = value.dateTime(at); hasDate(moment) || hasTime(moment)) {
        bytes += hasDate(moment) ? withDate : onlyTime;
        return appendMoment(bytes, moment);
      }
      break;
    default:
      break;
  }
  bytes += nothing;
}

}  // namespace

bool isPlainColumn(const Expression& expression) { return expression.operation->name == "column" && !expression.original; }

std::vector<SortKey> keysOf(const VnSortList& list) {
  std::vector<SortKey> keys;
  for (const VnSortKey& key : list.keys)
    if (key.key && key.key->expression) keys.push_back({key.key->expression, key.descending});
  return keys;
}

void appendKey(std::string& bytes, const SortKey& key, Evaluation& at) {
  const std::size_t marker = bytes.size();
  const bool isNumberColumn = key.value->type() == ResultType::number && isPlainColumn(*key.value);
  bool turnsNull = false;
  if (isNumberColumn)
    turnsNull = appendCell(bytes, *key.value, at);
  else
    appendValue(bytes, *key.value, at);
  if (!key.descending) return;
  for (std::size_t i = marker + !turnsNull; i < bytes.size(); i++) bytes[i] = char(~bytes[i]);
}

}  // namespace vn
