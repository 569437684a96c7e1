#pragma once
// Where the bands and rows that can be seen stand on the device.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/layout.h"
#include "vantile/render/target.h"

namespace vn {

struct Viewport {           // which part of a layout appears where
  Rect deviceRect{};        // on the device, header and footer bands included
  long scrollY = 0;         // of the layout, below the header bands
  int scrollX = 0;          // pixels of the device that are scrolled away
  int newspaperColumn = 0;  // of newspaper columns: some objects appear in the first one only
};

class PageGeometry {
 public:
  PageGeometry(const VnInstance& vantile, const Target& target, const Layout& layout, const Viewport& sight);
  const Layout& layout() const { return layout_; }
  const Viewport& viewport() const { return viewport_; }
  Rect rowsArea() const { return rowsArea_; }  // where they appear: between header and footer bands
  int footerTop() const { return footerTop_; }
  long firstRow() const { return firstRow_; }  // of the rows that appear; -1: there are none
  long endRow() const { return endRow_; }

  int deviceY(long y) const { return rowsArea_.top + zoomed(y) - zoomed(viewport_.scrollY); }  // of a place in the layout
  int detailTop(long row) const { return deviceY(layout_.detailTop(row)); }
  int detailBottom(long row) const { return deviceY(layout_.detailTop(row) + layout_.rowHeight(row)); }
  int heightFrom(std::size_t level, VnBand VnGroup::*band) const;  // of the headers or trailers of a group and all inner ones

 private:
  int zoomed(long y) const;
  const VnInstance& vantile_;
  const Target& target_;
  const Layout& layout_;
  const Viewport& viewport_;
  Rect rowsArea_;
  int footerTop_;
  long firstRow_, endRow_;
};

}  // namespace vn
