#include "vantile/window/info.h"

#include "vantile/render/pageinfo.h"
#include "vantile/window/screen.h"
#include "vantile/window/selection.h"

namespace vn {

namespace {

class WindowInfo : public PageInfo {
 public:
  using PageInfo::PageInfo;
  double currentRow() const override { return double(vn::currentRow(vantile_) + 1); }

 private:
  Target target() const override { return screenOf(vantile_); }
};

}  // namespace

void informExpressions(VnInstance& vantile) { vantile.state.set<LayoutInfo>(std::make_shared<WindowInfo>(vantile)); }

}  // namespace vn
