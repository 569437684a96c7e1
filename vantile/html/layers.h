#pragma once
// The layout that gives each band and each object a position of its own, so that the page looks like the printed Vantile.

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "vantile/html/layout.h"
#include "vantile/html/placing.h"
#include "vantile/render/layout/objectplacer.h"

namespace vn::html {

class LayerLayout : public PageLayout {
 public:
  using PageLayout::PageLayout;

  void beginPage() override;
  void beginBands() override {}
  void endBands() override {}
  std::string complete(std::string written) override;
  void writeBand(const VnBand& band, RowRange line, BandUse use) override;

 private:
  bool isForMozilla() const { return page_.settings.browser == Browser::mozilla; }

  // Cuts the text of a field that does not grow, as a window does. "#" takes the place of a number or a date that is too wide.
  void fitText(const VnObject& object, const Scale& scale, Element& element);

  // Returns the element that shows an object on the current row, at its place in the band. `moving` is the result of movingObjectsOf.
  // Returns nullopt if a growing field has nothing to show.
  std::optional<Element> placeElement(const PlacedObject& placed, Color colorBehind, BandObjects* moving, const Scale& scale);

  // Returns null for a band whose objects stay where the definition places them.
  BandObjects* movingObjectsOf(const VnBand& band, const Scale& scale);

  std::map<const VnBand*, std::unique_ptr<BandObjects>> movingObjects_;
  std::map<const VnBand*, BandAppearances> appearances_;

  // The width of all bands written so far, and that of what is visible in them, in pixels of the scale.
  int width_ = 0;
  int visibleWidth_ = 0;
};

}  // namespace vn::html
