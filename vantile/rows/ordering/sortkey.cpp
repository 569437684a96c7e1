#include "vantile/rows/ordering/sortkey.h"

#include <bit>

#include "mbcs/mbcs.h"
#include "vantile/record/instance.h"

namespace vn {

namespace {

enum Marker : char { nothing, present, onlyTime = present, withDate };  // null is lowest, whatever the direction

template <class T>
void appendNumber(std::string& bytes, T value) {  // the highest byte first
  char digits[sizeof value];
  std::memcpy(digits, &value, sizeof value);
  std::reverse(std::begin(digits), std::end(digits));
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

void appendTime(std::string& bytes, DateTimeRef value) {
  const bool isGiven = hasTime(value);
  bytes += char(value.hour);
  bytes += isGiven ? char(value.minute) : '\0';
  bytes += isGiven ? char(value.second) : '\0';
  appendNumber(bytes, isGiven ? std::uint32_t(value.microseconds) : 0);
}

void appendMoment(std::string& bytes, DateTimeRef value) {
  if (hasDate(value)) {
    appendNumber(bytes, std::uint16_t(value.year + 0x8000));
    bytes += char(value.month);
    bytes += char(value.day);
  }
  appendTime(bytes, value);
}

void append(std::string& bytes, std::string_view text) {
  bytes += isNull(text) ? nothing : present;
  if (!isNull(text)) mbcs::appendSortKey(bytes, text);
}
void append(std::string& bytes, double number) {
  bytes += isNull(number) ? nothing : present;
  if (!isNull(number)) appendDouble(bytes, number);
}
void append(std::string& bytes, DateTimeRef value) {
  bytes += hasDate(value) ? withDate : hasTime(value) ? onlyTime : nothing;
  if (hasDate(value) || hasTime(value)) appendMoment(bytes, value);
}

void appendCell(std::string& bytes, const Cell& cell, ResultType result, VnValueType type) {
  switch (result) {
    case ResultType::text:
      return append(bytes, cell.text());
    case ResultType::number:
      append(bytes, cell.number());
      if (type == VnValueType::decimal && !cell.isNull()) appendExact(bytes, cell.decimal());
      return;
    default:
      return append(bytes, cell.dateTime());
  }
}

void appendValue(std::string& bytes, const Expression& value, Evaluation& at) {
  switch (value.type()) {
    case ResultType::text:
      return append(bytes, value.text(at));
    case ResultType::number:
      return append(bytes, value.number(at));
    case ResultType::boolean:
      return append(bytes, double(value.boolean(at)));
    default:
      return append(bytes, value.dateTime(at));
  }
}

void turn(std::string& bytes, std::size_t from) {
  for (std::size_t i = from; i < bytes.size(); i++) bytes[i] = char(~bytes[i]);
}

bool turnsNull(VnValueType type) { return type == VnValueType::long_ || type == VnValueType::ulong || type == VnValueType::real; }

}  // namespace

int plainColumnNumber(const Expression* expression) {
  return expression && expression->kind() == NodeKind::column && !expression->readsOriginal && !expression->rowOffset ? expression->index
                                                                                                                      : 0;
}

std::vector<SortKey> sortKeysOf(const VnSortList& list) {
  std::vector<SortKey> keys;
  for (const VnSortKey& key : list.keys)
    if (key.expression && key.expression->expression) keys.push_back({key.expression->expression, key.descending});
  return keys;
}

void appendSortKey(std::string& bytes, const SortKey& key, Evaluation& at) {
  if (key.column) {  // of this row, whatever row the expression names
    const Cell* cells = at.rows().cells(at.row());
    return appendSortKey(bytes, key, cells ? cells[key.column] : Cell(),
                         at.vantile().table->columns[std::size_t(key.column) - 1].type.type);
  }
  const std::size_t marker = bytes.size();
  appendValue(bytes, *key.value, at);
  if (key.descending) turn(bytes, marker + 1);
}

void appendSortKey(std::string& bytes, const SortKey& key, const Cell& cell, VnValueType type) {
  const std::size_t marker = bytes.size();
  appendCell(bytes, cell, key.value->type(), type);
  if (key.descending) turn(bytes, marker + !turnsNull(type));
}

}  // namespace vn
