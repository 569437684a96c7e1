// vnOleActivateItem, which opens the document in a cell of a blob column.
#include "vantile/window/editing/opendocument.h"

#include "include/kqvne80.h"
#include "vantile/host/withvantile.h"
#include "vantile/record/columns.h"
#include "vantile/rows/store/view.h"

using namespace vn;

int vnOleActivateItem(VnWindow window, int row, int column) {
  return withVantile(window, [&](VnInstance& vantile) -> int {
    if (row < 1 || row > viewOf(vantile).rowCount()) return VNE_BADROW;
    const VnColumn* const tableColumn = columnAt(vantile, column);
    if (!tableColumn) return VNE_BADCOLUMN;
    auto* const blob = cast<VnTableBlob>(tableColumn->object);
    if (!blob) return VNE_BADTYPE;

    openDocument(vantile, *blob, row - 1);
    return VN_OK;
  });
}
