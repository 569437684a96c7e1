#include "vantile/rows/database/tablecolumns.h"

#include <algorithm>

#include "hostapi/database/sqlname.h"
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

}  // namespace

std::vector<DbColumnInfo> describeUpdateTable(Transaction& database, const RowSqlBuilder& builder) {
  return describeTableOf(database, builder, CatalogUse::none);
}

std::vector<int> findComputedColumns(Transaction& database, const RowSqlBuilder& builder, const std::vector<int>& columns) {
  const std::vector<DbColumnInfo> descriptions = describeTableOf(database, builder, CatalogUse::marksComputedColumns);
  const auto isWritable = [](const DbColumnInfo& column) {
    return column.updateCode == DbUpdateCode::updatable && !column.computedByServer;
  };
  if (std::ranges::none_of(descriptions, isWritable)) return {};

  std::vector<int> computed;
  for (const int number : columns) {
    const auto description = std::ranges::find_if(descriptions, [&](const DbColumnInfo& column) {
      return mbcs::compareNoCase(vm::sqlName(vm::asNamePart(column.name), database), builder.columnName(number)) == 0;
    });
    if (description != descriptions.end() && !isWritable(*description)) computed.push_back(number);
  }
  return computed;
}

}  // namespace vn
