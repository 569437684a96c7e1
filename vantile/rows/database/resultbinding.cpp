#include "vantile/rows/database/resultbinding.h"

#include <charconv>

#include "vantile/rows/store/row.h"

namespace vn {

namespace {

double numberOf(const DbValue& value) {
  if (const auto* whole = std::get_if<std::int64_t>(&value)) return double(*whole);
  if (const auto* number = std::get_if<double>(&value)) return *number;
  if (const auto* exact = std::get_if<Decimal>(&value)) return exact->toDouble();
  return nullNumber;
}

Cell withPlaces(const Decimal& value, int places) {  // with the places of its column where nothing is lost
  if (value.scale == places) return value;
  const auto rescaled = value.rescaled(places);
  return rescaled && *rescaled == value ? *rescaled : value;
}

Cell readNumber(const DbValue& value, int) { return numberOf(value); }
Cell readReal(const DbValue& value, int) {
  const double number = numberOf(value);
  return isNull(number) ? Cell() : Cell(widenReal(float(number)));
}
Cell readDecimal(const DbValue& value, int places) {
  if (const auto* exact = std::get_if<Decimal>(&value)) return withPlaces(*exact, places);
  if (const auto* whole = std::get_if<std::int64_t>(&value)) return withPlaces({*whole, 0}, places);
  const double number = numberOf(value);
  const auto exact = isNull(number) ? std::nullopt : exactDecimal(number);
  return exact ? withPlaces(*exact, places) : Cell(number);
}
template <VnValueType Type>
Cell readMoment(const DbValue& value, int) {
  const auto* moment = std::get_if<VnDateTime>(&value);
  if (!moment) return {};
  return restrictToType(Type, *moment);
}
Cell readText(const DbValue& value, int) { return cellOf(value); }

constexpr unsigned codes(std::initializer_list<DbValueType> list) {
  unsigned bits = 0;
  for (const DbValueType code : list) bits |= 1u << int(code);
  return bits;
}
constexpr unsigned texts = codes({DbValueType::character, DbValueType::varchar, DbValueType::longText}),
                   numbers = codes({DbValueType::float64, DbValueType::decimal, DbValueType::int32, DbValueType::int16, DbValueType::uint8,
                                    DbValueType::bit, DbValueType::money, DbValueType::uint16, DbValueType::uint32, DbValueType::float32,
                                    DbValueType::longInteger});

struct Reader {
  VnValueType type;
  unsigned from;  // the value types of a result that fit
  Cell (*read)(const DbValue& value, int places);
};
constexpr Reader readers[] = {
    {VnValueType::character, texts, readText},
    {VnValueType::number, numbers, readNumber},
    {VnValueType::long_, numbers, readNumber},
    {VnValueType::ulong, numbers, readNumber},
    {VnValueType::real, numbers, readReal},
    {VnValueType::decimal, numbers, readDecimal},
    {VnValueType::dateTime, codes({DbValueType::date, DbValueType::time, DbValueType::dateTime}), readMoment<VnValueType::dateTime>},
    {VnValueType::date, codes({DbValueType::date, DbValueType::dateTime}), readMoment<VnValueType::date>},
    {VnValueType::time, codes({DbValueType::time, DbValueType::dateTime}), readMoment<VnValueType::time>},
    {VnValueType::timestamp, codes({DbValueType::timestamp}), readText},
};

}  // namespace

std::vector<int> databaseColumns(const VnTable& table) {
  std::vector<int> columns;
  for (std::size_t i = 0; i < table.columns.size(); i++)
    if (isDatabaseColumn(table.columns[i])) columns.push_back(int(i) + 1);
  return columns;
}

std::optional<Decimal> exactDecimal(double number) {
  char text[512];
  return Decimal::parse({text, std::to_chars(text, std::end(text), number, std::chars_format::fixed).ptr});
}

VnDateTime restrictToType(VnValueType type, VnDateTime moment) {
  if (type == VnValueType::date) moment.hour = nullDateTime.hour;
  if (type == VnValueType::time) moment.year = nullDateTime.year;
  return moment;
}

std::optional<std::vector<ColumnBinding>> bindResult(std::span<const DbColumnInfo> result, VnTable& table, std::span<const int> columns) {
  std::vector<ColumnBinding> bindings;
  for (std::size_t i = 0; i < std::min(result.size(), columns.size()); i++) {
    VnColumn& column = table.columns[std::size_t(columns[i]) - 1];
    const int code = int(result[i].valueType);
    const auto reader =
        std::find_if(std::begin(readers), std::end(readers), [&](const Reader& each) { return each.type == column.type.type; });
    if (reader == std::end(readers) || code < 0 || code > 31 || !(reader->from >> code & 1)) return {};
    if (result[i].valueType == DbValueType::longText) column.updateWhereClause = false;
    bindings.push_back({columns[i], column.type.size, reader->read});
  }
  return bindings;
}

}  // namespace vn
