#include "vantile/window/painting/windowinfo.h"

#include "hostapi/formats/datetime.h"
#include "vantile/render/pageinfo.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

namespace {

DescribeFunction describer = nullptr;
constexpr int deepest = 50;  // an expression may ask for its own value

class WindowInfo : public PageInfo {
 public:
  using PageInfo::PageInfo;
  double pageAcross() const override { return 1; }
  double pageCountAcross() const override { return 1; }
  long currentRow() const override { return vn::currentRow(vantile_); }
  VnDateTime now() const override { return vm::currentDateTime(); }
  std::optional<std::string> editText() const override { return currentEditText(vantile_); }
  std::optional<std::string> lookupDisplay(long, int) const override { return std::nullopt; }
  std::optional<std::string> describe(std::string_view request) const override {
    if (!describer || depth_ == deepest) return {};
    depth_++;
    auto answer = describer(vantile_, request);
    depth_--;
    return answer;
  }

 private:
  Target target() const override { return screenTargetOf(vantile_); }
  mutable int depth_ = 0;
};

}  // namespace

void setDescribeFunction(DescribeFunction describe) { describer = describe; }

void installWindowInfo(VnInstance& vantile) { vantile.state.set<LayoutInfo>(std::make_shared<WindowInfo>(vantile)); }

}  // namespace vn
