#include "vantile/render/scene.h"

namespace vn {

Scene::Scene(const VnInstance& vantile, const Target& target, const Layout& layout, const Sight& sight)
    : vantile_(vantile), target_(target), layout_(layout), sight_(sight), rows_(sight.window) {
  rows_.top += headersHeight(vantile, target.scale);
  footerTop_ = std::max(sight.window.bottom - target.scale.pixelsDown(vantile.footer.height), rows_.top);
  const int shown = target.mode == Target::screen ? layout.pageHeight() : layout.shownFrom(sight.top);
  rows_.bottom = layout.pageHeight() ? std::min(rows_.top + onDevice(shown), sight.window.bottom) : footerTop_;

  end_ = first_ = layout.rowAt(sight.top);
  while (end_ >= 0 && end_ < layout.rowCount() && yOf(layout.blockTop(end_)) < rows_.bottom) end_ = layout.nextLine(end_);
}

int Scene::onDevice(long y) const {  // a preview shows the layout of the paper
  const Scale& scale = target_.scale;
  if (target_.mode != Target::preview) return int(y);
  const long onScreen = y * scale.screenY / scale.deviceY;
  return int(scale.previewZoom ? onScreen * scale.previewZoom / 100 : onScreen);
}

int Scene::heightFrom(std::size_t level, VnBand VnGroup::*band) const {
  int units = 0;
  for (; level < vantile_.groups.size(); level++) units += ((*vantile_.groups[level]).*band).height;
  return target_.scale.pixelsDown(units);
}

}  // namespace vn
