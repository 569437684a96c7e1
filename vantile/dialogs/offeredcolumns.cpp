#include "vantile/dialogs/offeredcolumns.h"

#include "vantile/crosstab/crosstab.h"
#include "vantile/expr/nameresolver.h"
#include "vantile/record/datacolumn.h"
#include "vantile/record/table.h"

namespace vn {

std::string OfferedColumn::reference() const { return columnReferenceText(name, number); }

const VnInstance& offeringDefinitionOf(const VnInstance& vantile) {
  const VnInstance* const design = crosstab::designOf(vantile);
  return design ? *design : vantile;
}

std::vector<OfferedColumn> offeredColumns(const VnInstance& vantile) {
  std::vector<OfferedColumn> offered;
  if (!vantile.table) return offered;

  int number = 0;
  for (const VnColumn& column : offeringDefinitionOf(vantile).table->columns) {
    number++;
    if (isDataColumn(column)) offered.push_back({number, column.name, column.dbName});
  }
  return offered;
}

}  // namespace vn
