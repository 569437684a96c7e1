#include "vantile/render/pagegeometry.h"

namespace vn {

PageGeometry::PageGeometry(const VnInstance& vantile, const Target& target, const Layout& layout, const Viewport& sight)
    : vantile_(vantile), target_(target), layout_(layout), viewport_(sight), rowsArea_(sight.deviceRect) {
  rowsArea_.top += headersHeight(vantile, target.scale);
  footerTop_ = std::max(sight.deviceRect.bottom - target.scale.toPixelsY(vantile.footer.height), rowsArea_.top);
  const int shown = target.mode == Target::screen ? layout.pageHeight() : layout.usedHeightOfPageAt(sight.scrollY);
  rowsArea_.bottom = layout.pageHeight() ? std::min(rowsArea_.top + zoomed(shown), sight.deviceRect.bottom) : footerTop_;

  endRow_ = firstRow_ = layout.rowAt(sight.scrollY);
  while (endRow_ >= 0 && endRow_ < layout.rowCount() && deviceY(layout.blockTop(endRow_)) < rowsArea_.bottom)
    endRow_ = layout.firstRowOfNextLine(endRow_);
}

int PageGeometry::zoomed(long y) const {  // a preview shows the layout of the paper
  const Scale& scale = target_.scale;
  if (target_.mode != Target::preview) return int(y);
  const long onScreen = y * scale.screenDpiY / scale.deviceDpiY;
  return int(scale.previewZoom ? onScreen * scale.previewZoom / 100 : onScreen);
}

int PageGeometry::heightFrom(std::size_t level, VnBand VnGroup::*band) const {
  int units = 0;
  for (; level < vantile_.groups.size(); level++) units += ((*vantile_.groups[level]).*band).height;
  return target_.scale.toPixelsY(units);
}

}  // namespace vn
