#include "vantile/window/info.h"

#include "vantile/render/pageinfo.h"
#include "vantile/window/screen.h"
#include "vantile/window/selection.h"

namespace vn {

namespace {

Describe describer = nullptr;
constexpr int deepest = 50;  // an expression may ask for its own value

class WindowInfo : public PageInfo {
 public:
  using PageInfo::PageInfo;
  double currentRow() const override { return double(vn::currentRow(vantile_) + 1); }
  std::optional<std::string> describe(std::string_view request) const override {
    if (!describer || depth_ == deepest) return {};
    depth_++;
    auto answer = describer(vantile_, request);
    depth_--;
    return answer;
  }

 private:
  Target target() const override { return screenOf(vantile_); }
  mutable int depth_ = 0;
};

}  // namespace

void describeBy(Describe describe) { describer = describe; }

void informExpressions(VnInstance& vantile) { vantile.state.set<LayoutInfo>(std::make_shared<WindowInfo>(vantile)); }

}  // namespace vn
