#include "vantile/window/painting/windowinfo.h"

#include <memory>

#include "hostapi/formats/datetime.h"
#include "vantile/render/pageinfo.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

namespace {

DescribeFunction describeFunction = nullptr;

class WindowInfo : public PageInfo {
 public:
  using PageInfo::PageInfo;

  // A window scrolls horizontally instead of cutting a wide page into several.
  double pageAcross() const override { return 1; }
  double pageCountAcross() const override { return 1; }

  long currentRow() const override { return vn::currentRow(vantile_); }
  VnDateTime now() const override { return vm::currentDateTime(); }
  std::optional<std::string> editText() const override { return currentEditText(vantile_); }

  std::optional<std::string> describe(std::string_view request) const override {
    return describeFunction ? describeFunction(vantile_, request) : std::nullopt;
  }

 private:
  Target target() const override { return screenTargetOf(vantile_); }
};

}  // namespace

void installWindowInfo(VnInstance& vantile) { vantile.state.set<LayoutInfo>(std::make_shared<WindowInfo>(vantile)); }

void setDescribeFunction(DescribeFunction describe) { describeFunction = describe; }

}  // namespace vn
