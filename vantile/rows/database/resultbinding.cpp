#include "vantile/rows/database/resultbinding.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <optional>
#include <string_view>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "mbcs/mbcs.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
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

bool isNamed(const VnColumn& column, std::string_view resultName) {
  const std::string_view name = column.dbName;
  return !name.empty() && mbcs::compareNoCase(name.substr(name.rfind('.') + 1), resultName) == 0;
}

// Returns the destroyed columns that an unchanged SELECT still returns between the expected column at `index` and the one before it.
std::vector<const VnColumn*> destroyedInFrontOf(const VnTable& table, std::span<const int> columns, std::size_t index) {
  std::vector<const VnColumn*> destroyed;
  for (int number = index > 0 ? columns[index - 1] + 1 : 1; number < columns[index]; number++) {
    const VnColumn& column = table.columns[std::size_t(number) - 1];
    if (column.dropped && !column.compute && column.type.type != VnValueType::blob) destroyed.push_back(&column);
  }
  return destroyed;
}

// Returns whether the result fits the expected columns from `first` on only if the destroyed ones in front of them are still counted. The
// first expected column whose name the result has there decides.
bool countsDestroyedColumns(std::span<const DbColumnInfo> result, const VnTable& table, std::span<const int> columns, std::size_t first) {
  std::size_t destroyedCount = 0;
  for (std::size_t i = first; i < std::min(result.size(), columns.size()); i++) {
    destroyedCount += destroyedInFrontOf(table, columns, i).size();
    const auto hasName = [&](const DbColumnInfo& info) { return isNamed(table.columns[std::size_t(columns[i]) - 1], info.name); };
    if (hasName(result[i])) return false;
    if (std::ranges::any_of(result.subspan(i + 1, std::min(destroyedCount, result.size() - i - 1)), hasName)) return true;
  }
  return result.size() > columns.size();
}

// Returns whether the result comes from the SELECT of the definition and still has all columns of the definition. If a "SELECT *" returns
// others because the database has changed, too, they have the expected names.
bool hasDefinedColumns(std::span<const DbColumnInfo> result, const VnTable& table, std::span<const int> columns, std::string_view select) {
  if (select.empty() || select != table.definedSelect) return false;

  const auto isDefined = [](const VnColumn& column) { return !column.created && !column.compute && column.type.type != VnValueType::blob; };
  const auto isExpected = [&](const DbColumnInfo& info, int number) { return isNamed(table.columns[std::size_t(number) - 1], info.name); };
  const std::size_t pairCount = std::min(result.size(), columns.size());
  return std::ranges::count_if(table.columns, isDefined) == std::ssize(result) &&
         !std::ranges::equal(result.first(pairCount), columns.first(pairCount), isExpected);
}

struct DestroyedColumn {
  std::size_t resultIndex;
  std::string name;
};

// Finds a column that a SELECT still has although it has been destroyed in front of others, which would get each other's values. If it is
// not the SELECT of the definition, names decide: the result may call the column differently, because an expression has no name in the
// database, but not like one of the expected columns.
std::optional<DestroyedColumn> findDestroyedColumn(std::span<const DbColumnInfo> result, const VnTable& table, std::span<const int> columns,
                                                   std::string_view select) {
  const bool isKnownResult = hasDefinedColumns(result, table, columns, select);
  for (std::size_t i = 0; i < std::min(result.size(), columns.size()); i++) {
    const std::vector<const VnColumn*> destroyed = destroyedInFrontOf(table, columns, i);
    if (destroyed.empty()) continue;

    const std::string& name = result[i].name;
    const DestroyedColumn found{i, name.empty() ? destroyed[0]->dbName : name};
    if (isKnownResult && !table.columns[std::size_t(columns[i]) - 1].created) return found;
    if (!countsDestroyedColumns(result, table, columns, i)) continue;

    const bool isKnown = std::ranges::any_of(destroyed, [&](const VnColumn* column) { return isNamed(*column, name); });
    const bool isExpected = std::ranges::any_of(columns, [&](int number) { return isNamed(table.columns[std::size_t(number) - 1], name); });
    if (isKnown || !isExpected) return found;
  }
  return std::nullopt;
}

std::string describeMismatch(std::span<const DbColumnInfo> result, const VnTable& table, std::span<const int> columns) {
  for (std::size_t i = 0; i < std::min(result.size(), columns.size()); i++) {
    const VnColumn& column = table.columns[std::size_t(columns[i]) - 1];
    if (!findConversion(result[i].valueType, column.type.type)) return message(Message::resultColumnUnsuitable, {long(i) + 1, column.name});
  }

  // If the numbers and the types agree, nothing else can be wrong.
  const auto destroyed = result.size() == columns.size() ? findDestroyedColumn(result, table, columns, table.definedSelect) : std::nullopt;
  if (destroyed) return message(Message::selectHasDestroyedColumn, {long(destroyed->resultIndex) + 1, destroyed->name});
  return message(Message::wrongResultColumnCount, {long(result.size()), long(columns.size())});
}

}  // namespace

std::vector<int> databaseColumns(const VnTable& table) {
  std::vector<int> columns;
  for (std::size_t i = 0; i < table.columns.size(); i++)
    if (isDataColumn(table.columns[i])) columns.push_back(int(i) + 1);
  return columns;
}

bool holdsLongTexts(const VnColumn& column) { return column.state.find<LongTextSource>() != nullptr; }

std::optional<std::vector<ColumnBinding>> bindWholeResult(std::span<const DbColumnInfo> result, VnTable& table) {
  std::vector<int> columns(table.columns.size());
  std::iota(columns.begin(), columns.end(), 1);
  return bindResult(result, table, columns);
}

std::optional<std::vector<ColumnBinding>> bindResult(std::span<const DbColumnInfo> result, VnTable& table, std::span<const int> columns,
                                                     std::string_view select) {
  if (findDestroyedColumn(result, table, columns, select)) return std::nullopt;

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
