#include "vantile/window/viewport/selectedcells.h"

#include <string>

#include "include/kqvne80.h"
#include "platform/window/clipboard.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/windowstyle.h"

namespace vn {

CellSelection selectedCellsOf(VnInstance& vantile) {
  CellSelection selection = vantile.state.get<CellSelection>();
  selection.normalize(viewOf(vantile).rowCount());
  return selection;
}

bool hasSelectedCells(VnInstance& vantile) { return !selectedCellsOf(vantile).ranges.empty(); }

void copySelectedCells(VnInstance& vantile) {
  const CellSelection selection = selectedCellsOf(vantile);

  // Whoever uses the computer can read the clipboard.
  const std::string text = callForeign(vantile, [&] { return selection.data(vantile, CellSelection::Passwords::asStars); });
  selection.isSingleCell() ? platform::setClipboardData({{platform::CF_TEXT, text}}) : platform::setClipboardRows(text);
}

void limitSelectedCellsToRows(VnInstance& vantile) { vantile.state.get<CellSelection>().normalize(viewOf(vantile).rowCount()); }

bool allowsSelectingCells(const VnInstance& vantile) {
  return vantile.selectedMouse && !(windowStyleOf(vantile) & (VNS_SELECTCURRENTROW | VNS_DROPDOWNCHILD | VNS_NOACTIVATE));
}

}  // namespace vn
