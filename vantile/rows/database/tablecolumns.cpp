#include "vantile/rows/database/tablecolumns.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <string>

#include "hostapi/database/sqlname.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vn {

namespace {

enum class CatalogUse { none, marksComputedColumns };

std::vector<DbColumnInfo> describeTableOf(Transaction& database, const RowSqlBuilder& builder, CatalogUse use) {
  std::vector<DbColumnInfo> columns;
  if (database.prepareToDescribe("SELECT * FROM " + builder.tableName()) && database.describe()) {
    if (use == CatalogUse::marksComputedColumns) database.completeColumns();
    columns = database.columns();
  }
  database.cancel();
  return columns;
}

bool describesColumn(const DbColumnInfo& description, int number, const Transaction& database, const RowSqlBuilder& builder) {
  return mbcs::compareNoCase(vm::sqlName(vm::asNamePart(description.name), database), builder.columnName(number)) == 0;
}

// Returns those of the numbers whose descriptions meet the condition.
template <typename Condition>
std::vector<int> columnsThat(const Condition& condition, const std::vector<DbColumnInfo>& descriptions, const std::vector<int>& numbers,
                             const Transaction& database, const RowSqlBuilder& builder) {
  std::vector<int> found;
  for (const int number : numbers) {
    const bool isFound = std::ranges::any_of(descriptions, [&](const DbColumnInfo& description) {
      return condition(description) && describesColumn(description, number, database, builder);
    });
    if (isFound) found.push_back(number);
  }
  return found;
}

}  // namespace

std::vector<DbColumnInfo> describeUpdateTable(Transaction& database, const RowSqlBuilder& builder) {
  return describeTableOf(database, builder, CatalogUse::none);
}

std::vector<int> findComputedColumns(Transaction& database, const RowSqlBuilder& builder) {
  const std::vector<DbColumnInfo> columns = describeTableOf(database, builder, CatalogUse::marksComputedColumns);
  const auto isWritable = [](const DbColumnInfo& column) {
    return column.updateCode == DbUpdateCode::updatable && !column.computedByServer;
  };
  if (std::ranges::none_of(columns, isWritable)) return {};

  // A "?" can stand for a letter that the code page lacks. Such a column cannot be written either, although it has values of its own.
  const auto isComputed = [&](const DbColumnInfo& column) { return !isWritable(column) && column.name.find('?') == std::string::npos; };
  return columnsThat(isComputed, columns, builder.displayedColumns(), database, builder);
}

std::vector<int> findDatesWithZone(Transaction& database, const RowSqlBuilder& builder) {
  return columnsThat(std::mem_fn(&DbColumnInfo::isDateWithZone), describeUpdateTable(database, builder), builder.ownColumns(), database,
                     builder);
}

bool beginsWithUnclearDate(std::string_view text) {
  const auto skip = [&](const auto& isSkipped) {
    const std::size_t length = std::size_t(std::ranges::find_if_not(text, isSkipped) - text.begin());
    text.remove_prefix(length);
    return length;
  };
  const auto isBlank = [](char c) { return c == ' ' || c == '\t'; };
  constexpr std::size_t longestDayOrMonth = 2;

  skip(isBlank);
  const std::size_t digits = skip(vm::isDigit);
  skip(isBlank);
  const std::size_t separators = skip([](char c) { return c == '.' || c == '/' || c == '-'; });
  skip(isBlank);
  return digits >= 1 && digits <= longestDayOrMonth && separators == 1 && !text.empty() && vm::isDigit(text.front());
}

}  // namespace vn
