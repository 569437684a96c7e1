#include "vantile/expr/layoutinfo.h"

#include "hostapi/formats/datetime.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

double NoWindowInfo::rowHeight(long) const { return nullNumber; }

VnDateTime NoWindowInfo::now() const { return vm::currentDateTime(); }

const LayoutInfo& layoutInfoOf(const VnInstance& vantile) {
  static const NoWindowInfo noWindow;
  const LayoutInfo* info = vantile.state.find<LayoutInfo>();
  return info ? *info : noWindow;
}

}  // namespace vn
