#include "vantile/rows/database/unsavedcolumns.h"

#include <algorithm>
#include <cstddef>
#include <memory>

#include "vantile/record/datacolumn.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/procedurecall.h"
#include "vantile/rows/database/tablecolumns.h"
#include "vantile/rows/initialvalues.h"
#include "vantile/rows/sql/rowsql.h"
#include "vantile/rows/store/view.h"

namespace vn {

std::vector<std::string> unsavedColumns(VnInstance& vantile) {
  if (!vantile.table || !vantile.table->isUpdatable() || procedureFor(*vantile.table, VNK_INSERT) ||
      procedureFor(*vantile.table, VNK_UPDATE))
    return {};

  const std::shared_ptr<Rows>& rows = viewOf(vantile).rows;
  const auto hasChange = [&](int number, const VnColumn& column, bool inNewRows) {
    const Cell initial = cellOf(initialValue(column));
    return std::ranges::any_of(Rows::undeletedBuffers, [&](Rows::Buffer buffer) {
      for (long index = 0; index < rows->count(buffer); index++) {
        const Row& row = rows->row(index, buffer);
        if (row.hasFlag(Row::isNew) != inNewRows || rows->status(row, number) != VNST_MODIFIED) continue;
        if (!inNewRows || !cellsEqual(row.cells()[number], initial, column.type.type)) return true;
      }
      return false;
    });
  };

  std::vector<int> unsaved;
  std::vector<int> unsavedInNewRows;
  int number = 0;
  for (const VnColumn& column : vantile.table->columns) {
    number++;
    // Another Vantile that shares the rows may still display a dropped column.
    const bool isDropped = column.dropped && column.type.type != VnValueType::blob;
    const bool isWritten = !isDropped && (column.update || column.type.type == VnValueType::timestamp || !isDataColumn(column));
    if (isWritten) continue;

    const bool isInSavedRows = hasChange(number, column, /*inNewRows=*/false);
    const bool isInNewRows = !isInSavedRows && !column.identity && hasChange(number, column, /*inNewRows=*/true);
    if (isInSavedRows || isInNewRows) unsaved.push_back(number);
    if (isInNewRows) unsavedInNewRows.push_back(number);
  }

  // An imported row has values in all columns. The database computes some of them again when the row is saved.
  Transaction* const database = connectionOf(vantile).ownerTransaction;
  if (database && !unsavedInNewRows.empty()) {
    const RowSqlBuilder builder(*vantile.table, *database);
    const std::vector<int> computed = callForeign(vantile, [&] { return findComputedColumns(*database, builder, unsavedInNewRows); });
    std::erase_if(unsaved, [&](int column) { return std::ranges::count(computed, column) > 0; });
  }

  std::vector<std::string> names;
  for (const int column : unsaved) names.push_back(vantile.table->columns[std::size_t(column) - 1].name);
  return names;
}

}  // namespace vn
