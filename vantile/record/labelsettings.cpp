#include "vantile/record/labelsettings.h"

#include <algorithm>

namespace vn {

void applyLabelSettings(VnInstance& vantile) {
  if (vantile.processing != labelStyle) return;

  const VnLabel& label = vantile.label;
  for (VnBand* band : vantile.bands()) band->height = 0;
  vantile.detail.height = int(std::clamp<long>(labelSheetHeight(label), 0, std::numeric_limits<int>::max()));
  vantile.rowsPerDetail = int(std::min(labelsAcross(label) * labelsDown(label), maxLabelSheetValue));
}

}  // namespace vn
