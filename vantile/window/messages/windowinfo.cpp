#include "vantile/window/messages/windowinfo.h"

#include <algorithm>
#include <memory>

#include "hostapi/formats/datetime.h"
#include "vantile/render/layout/pageinfo.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/describefunction.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

class WindowInfo : public PageInfo {
 public:
  using PageInfo::PageInfo;

  double page(long row) const override { return isInPreview(vantile_) ? numbersInPreview(row).page : PageInfo::page(row); }
  double pageCount(long row) const override { return isInPreview(vantile_) ? numbersInPreview(row).pageCount : PageInfo::pageCount(row); }

  // Outside the preview a window scrolls horizontally instead of cutting a wide page into several.
  double pageAcross() const override { return isInPreview(vantile_) ? Preview(vantile_).sheet().strip + 1 : 1; }
  double pageCountAcross() const override { return isInPreview(vantile_) ? previewSheetsOf(vantile_)->stripCount() : 1; }

  long currentRow() const override { return vn::currentRow(vantile_); }
  VnDateTime now() const override { return vm::currentDateTime(); }
  std::optional<std::string> editText() const override { return currentEditText(vantile_); }

  std::optional<std::string> describe(std::string_view request) const override { return describeForExpression(vantile_, request); }

 private:
  Target target() const override { return displayedTargetOf(vantile_); }

  SheetNumbers numbersInPreview(long row) const {
    const auto sheets = previewSheetsOf(vantile_);
    const auto layout = sheets->layout();
    row = std::max(row, 0L);
    return sheets->numbersOf(row < layout->rowCount() ? layout->pageOf(row) : layout->pages().front(), /*strip=*/0);
  }
};

}  // namespace

void installWindowInfo(VnInstance& vantile) { vantile.state.set<LayoutInfo>(std::make_shared<WindowInfo>(vantile)); }

}  // namespace vn
