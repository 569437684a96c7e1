#include "vantile/dialogs/offeredcolumns.h"

#include "vantile/expr/nameresolver.h"
#include "vantile/record/table.h"

namespace vn {

std::string OfferedColumn::reference() const { return columnReferenceText(name, number); }

std::vector<OfferedColumn> offeredColumns(const VnInstance& vantile) {
  std::vector<OfferedColumn> offered;
  if (!vantile.table) return offered;

  int number = 0;
  for (const VnColumn& column : vantile.table->columns) {
    number++;
    if (!column.compute && !column.dropped && column.type.type != VnValueType::blob)
      offered.push_back({number, column.name, column.dbName});
  }
  return offered;
}

}  // namespace vn
