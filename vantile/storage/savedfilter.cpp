#include "vantile/storage/savedfilter.h"

#include "vantile/syntax/propertyvalues.h"

namespace vn {

std::string savedFilterOf(const VnInstance& vantile) {
  if (!vantile.table || !filterOf(*vantile.table)) return {};
  return formatProperty(vantile, *tableProperties().find("filter"), *vantile.table, ColumnNumbers::written).value_or("");
}

LoadedRows stateOfSavedRows(const VnInstance& vantile, const std::string* savedFilter) {
  return savedFilter && !savedFilter->empty() && *savedFilter == savedFilterOf(vantile) ? LoadedRows::filtered : LoadedRows::unfiltered;
}

}  // namespace vn
