#include "vantile/rows/database/rowversion.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>

#include "hostapi/text.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/rows/sql/rowsql.h"

namespace vn {

namespace {

// The 64-bit FNV-1a hash of some values. It is the same in every process and for all language settings.
class ValueHash {
 public:
  void add(const Cell& value, VnValueType type) {
    addNumber(value.isNull());
    if (value.isNull()) return;

    if (value.isDecimal())
      addDecimal(value.decimal());
    else if (isDateTimeType(type))
      addDateTime(value.dateTime());
    else if (isNumericType(type))
      addNumber(std::bit_cast<std::uint64_t>(value.number()));
    else
      addText(value.text());
  }

  void appendTo(std::string& text) const {
    char digits[16];
    constexpr int hexadecimal = 16;
    text.append(digits, std::to_chars(digits, std::end(digits), hash_, hexadecimal).ptr);
  }

 private:
  void addByte(std::uint8_t byte) {
    constexpr std::uint64_t prime = 0x100000001b3;
    hash_ = (hash_ ^ byte) * prime;
  }

  void addNumber(std::uint64_t number) {
    for (int shift = 0; shift < 64; shift += 8) addByte(std::uint8_t(number >> shift));
  }

  // 24.50 is the same value as 24.5.
  void addDecimal(Decimal decimal) {
    for (; decimal.scale > 0 && decimal.units % 10 == 0; decimal.scale--) decimal.units /= 10;
    addNumber(std::uint64_t(decimal.units));
    addNumber(std::uint64_t(decimal.scale));
  }

  void addDateTime(const VnDateTime& value) {
    for (const int part : {int(value.year), int(value.month), int(value.day), int(value.hour), int(value.minute), int(value.second),
                           int(value.microseconds)})
      addNumber(std::uint64_t(part));
  }

  // Some databases pad texts with blanks, and none compares these.
  void addText(std::string_view text) {
    const std::string_view compared = vm::trimTrailingBlanks(text);
    addNumber(compared.size());
    for (const char character : compared) addByte(std::uint8_t(character));
  }

  std::uint64_t hash_ = 0xcbf29ce484222325;
};

// An update procedure can compare the original values that are passed to it.
Comparison comparisonByProcedure(const VnUpdateMethod& procedure, int column) {
  const bool isPassed = std::ranges::any_of(procedure.arguments, [&](const VnUpdateArgument& argument) {
    return argument.kind == VnUpdateArgument::Kind::column && argument.column == column &&
           argument.version == VnUpdateArgument::Version::original;
  });
  return isPassed ? Comparison::always : Comparison::never;
}

// The key is not part of the version, because the other program needs it to name the row.
Comparison comparisonOfColumn(const VnTable& table, int number, int timestampColumn) {
  const VnColumn& column = table.columns[std::size_t(number) - 1];
  if (column.key) return Comparison::never;
  if (const VnUpdateMethod& method = table.updateMethod; method.type == MethodType::procedure && !method.name.empty())
    return comparisonByProcedure(method, number);
  if (timestampColumn) return number == timestampColumn ? Comparison::always : Comparison::never;
  return comparisonOf(column, table);
}

// Calls `visit` with each part of a version, such as "3:1f0a". Number 3 stands for the column whose value is compared if it is changed, and
// number 0 for all columns that are always compared.
template <class Visitor>
void forEachVersionPart(const VnTable& table, const Rows& rows, const Row& row, Visitor visit) {
  const auto visitPart = [&](int number, const ValueHash& hash) {
    std::string part = std::to_string(number) + ':';
    hash.appendTo(part);
    visit(number, part);
  };

  std::optional<ValueHash> alwaysCompared;
  const int timestampColumn = timestampColumnOf(table);
  for (const int number : dataColumnsOf(table)) {
    const Comparison comparison = comparisonOfColumn(table, number, timestampColumn);
    if (comparison == Comparison::never) continue;

    ValueHash ownHash;
    ValueHash& hash = comparison == Comparison::ifChanged ? ownHash : alwaysCompared ? *alwaysCompared : alwaysCompared.emplace();
    hash.add(rows.original(row, number), table.columns[std::size_t(number) - 1].type.type);
    if (comparison == Comparison::ifChanged) visitPart(number, hash);
  }
  if (alwaysCompared) visitPart(0, *alwaysCompared);
}

}  // namespace

std::string rowVersion(const VnTable& table, const Rows& rows, const Row& row) {
  std::string version;
  forEachVersionPart(table, rows, row, [&](int, const std::string& part) { version += (version.empty() ? "" : " ") + part; });
  return version;
}

bool hasVersion(const VnTable& table, const Rows& rows, const Row& row, std::string_view version, std::span<const int> changedColumns) {
  const std::string parts = ' ' + std::string(version) + ' ';
  bool isSame = true;
  forEachVersionPart(table, rows, row, [&](int number, const std::string& part) {
    const bool isCompared = number == 0 || std::ranges::count(changedColumns, number) > 0;
    if (isCompared && parts.find(' ' + part + ' ') == parts.npos) isSame = false;
  });
  return isSame;
}

}  // namespace vn
