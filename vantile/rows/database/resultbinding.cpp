#include "vantile/rows/database/resultbinding.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <optional>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/store/row.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// A value gets the column's number of decimal places only if that loses no digit, so that a WHERE clause still finds its row.
Cell rescaledIfExact(const Decimal& value, int places) {
  if (value.scale == places) return value;
  const auto rescaled = value.rescaled(places);
  return rescaled && *rescaled == value ? *rescaled : value;
}

Cell toTextCell(const DbValue& value, int) { return cellOf(value); }

Cell toNumberCell(const DbValue& value, int) {
  const std::optional<double> number = vm::numberOf(value);
  return number ? Cell::ofNumber(*number) : Cell();
}

// The float of the database is read as its shortest digits, 0.1 instead of 0.10000000149011612. Numbers of other types keep all their
// digits, so that a WHERE clause still finds their row.
Cell toRealCell(const DbValue& value, int) {
  const std::optional<double> number = vm::numberOf(value);
  return number ? Cell(widenReal(float(*number))) : Cell();
}

Cell toDecimalCell(const DbValue& value, int places) {
  if (const auto* decimal = std::get_if<Decimal>(&value)) return rescaledIfExact(*decimal, places);
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return rescaledIfExact({*integer, 0}, places);

  const std::optional<double> number = vm::numberOf(value);
  if (!number) return {};
  const auto decimal = exactDecimal(*number);
  return decimal ? rescaledIfExact(*decimal, places) : Cell::ofNumber(*number);
}

// The rows drop the part that the column does not hold.
Cell toDateTimeCell(const DbValue& value, int) { return cellOf(value); }

constexpr DbValueType textSources[] = {DbValueType::character, DbValueType::varchar, DbValueType::longText};
constexpr DbValueType numberSources[] = {DbValueType::float64, DbValueType::float32, DbValueType::decimal,    DbValueType::money,
                                         DbValueType::bit,     DbValueType::uint8,   DbValueType::int16,      DbValueType::uint16,
                                         DbValueType::int32,   DbValueType::uint32,  DbValueType::longInteger};
constexpr DbValueType realSources[] = {DbValueType::float32};
constexpr DbValueType dateTimeSources[] = {DbValueType::dateTime, DbValueType::date, DbValueType::time};
constexpr DbValueType dateSources[] = {DbValueType::dateTime, DbValueType::date};
constexpr DbValueType timeSources[] = {DbValueType::dateTime, DbValueType::time};
constexpr DbValueType timestampSources[] = {DbValueType::timestamp};

// A column keeps this in its state if its texts come from a long text of the database.
struct LongTextSource {};

struct Conversion {
  VnValueType columnType;
  std::span<const DbValueType> acceptedSources;
  Cell (*toCell)(const DbValue& value, int decimalPlaces);
};

constexpr Conversion conversions[] = {
    {VnValueType::character, textSources, toTextCell},      {VnValueType::number, numberSources, toNumberCell},
    {VnValueType::long_, numberSources, toNumberCell},      {VnValueType::ulong, numberSources, toNumberCell},
    {VnValueType::real, realSources, toRealCell},           {VnValueType::real, numberSources, toNumberCell},
    {VnValueType::decimal, numberSources, toDecimalCell},   {VnValueType::dateTime, dateTimeSources, toDateTimeCell},
    {VnValueType::date, dateSources, toDateTimeCell},       {VnValueType::time, timeSources, toDateTimeCell},
    {VnValueType::timestamp, timestampSources, toTextCell},
};

// A blob column takes any source, and stays null.
constexpr Conversion blobConversion{VnValueType::blob, {}, [](const DbValue&, int) { return Cell(); }};

const Conversion* findConversion(DbValueType source, VnValueType columnType) {
  if (columnType == VnValueType::blob) return &blobConversion;

  const auto conversion = std::ranges::find_if(conversions, [&](const Conversion& candidate) {
    return candidate.columnType == columnType && std::ranges::count(candidate.acceptedSources, source) > 0;
  });
  return conversion == std::end(conversions) ? nullptr : conversion;
}

// Returns how many of the columns the table's SELECT was written for.
std::size_t countSelectedColumns(const VnTable& table, std::span<const int> columns) {
  if (table.retrieve != table.outdatedSelect) return columns.size();
  return std::size_t(std::ranges::count_if(columns, [&](int number) { return std::size_t(number) <= table.outdatedSelectColumns; }));
}

std::string describeMismatch(std::span<const DbColumnInfo> result, const VnTable& table, std::span<const int> columns) {
  for (std::size_t i = 0; i < std::min(result.size(), columns.size()); i++) {
    const VnColumn& column = table.columns[std::size_t(columns[i]) - 1];
    if (!findConversion(result[i].valueType, column.type.type)) return message(Message::resultColumnUnsuitable, {long(i) + 1, column.name});
  }

  // The columns that have been created since do not count, because they would hide that another one is gone.
  const std::size_t expectedCount = result.size() == columns.size() ? countSelectedColumns(table, columns) : columns.size();
  return message(Message::wrongResultColumnCount, {long(result.size()), long(expectedCount)});
}

}  // namespace

void noteColumnsOfSelect(VnTable& table) {
  if (table.outdatedSelect == table.retrieve) return;
  table.outdatedSelect = table.retrieve;
  table.outdatedSelectColumns = table.columns.size();
}

bool returnsDestroyedColumn(std::span<const DbColumnInfo> result, const VnTable& table) {
  const std::vector<int> columns = dataColumnsOf(table);
  const std::size_t countInFront = columns.empty() ? 0 : std::size_t(columns.back()) - 1;
  const bool hasLostColumn = std::ranges::any_of(std::span(table.columns).first(countInFront), [](const VnColumn& column) {
    return column.dropped && !column.compute && column.type.type != VnValueType::blob;
  });
  return hasLostColumn && result.size() > countSelectedColumns(table, columns);
}

bool holdsLongTexts(const VnColumn& column) { return column.state.find<LongTextSource>() != nullptr; }

std::optional<std::vector<ColumnBinding>> bindWholeResult(std::span<const DbColumnInfo> result, VnTable& table) {
  std::vector<int> columns(table.columns.size());
  std::iota(columns.begin(), columns.end(), 1);
  return bindResult(result, table, columns);
}

std::optional<std::vector<ColumnBinding>> bindResult(std::span<const DbColumnInfo> result, VnTable& table, std::span<const int> columns) {
  std::vector<ColumnBinding> bindings;
  for (std::size_t i = 0; i < std::min(result.size(), columns.size()); i++) {
    VnColumn& column = table.columns[std::size_t(columns[i]) - 1];
    const Conversion* const conversion = findConversion(result[i].valueType, column.type.type);
    if (!conversion) return std::nullopt;

    column.state.set<LongTextSource>(nullptr);
    if (result[i].valueType == DbValueType::longText) {
      column.updateWhereClause = false;
      column.state.get<LongTextSource>();
    }
    bindings.push_back({columns[i], column.type.size, conversion->toCell});
  }
  return bindings;
}

void reportColumnMismatch(VnInstance& vantile, Transaction& database, const VnTable& table, std::span<const int> columns,
                          const std::string& sql, Message title) {
  const std::string difference = describeMismatch(database.columns(), table, columns);
  database.cancel();
  reportDatabaseError(vantile, dbSuccess, message(Message::twoTexts, {message(Message::columnListsDiffer), difference}), sql, title);
}

}  // namespace vn
