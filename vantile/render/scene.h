#pragma once
// Where the bands and rows that can be seen stand on the device.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/layout.h"
#include "vantile/render/target.h"

namespace vn {

struct Sight {     // which part of a layout appears where
  Rect window{};   // on the device, header and footer bands included
  long top = 0;    // of the layout, below the header bands
  int left = 0;    // pixels of the device that are scrolled away
  int column = 0;  // of newspaper columns: some objects appear in the first one only
};

class Scene {
 public:
  Scene(const VnInstance& vantile, const Target& target, const Layout& layout, const Sight& sight);
  const Layout& layout() const { return layout_; }
  const Sight& sight() const { return sight_; }
  Rect rows() const { return rows_; }  // where they appear: between header and footer bands
  int footerTop() const { return footerTop_; }
  long first() const { return first_; }  // of the rows that appear; -1: there are none
  long end() const { return end_; }

  int yOf(long y) const { return rows_.top + onDevice(y) - onDevice(sight_.top); }  // of a place in the layout
  int top(long row) const { return yOf(layout_.top(row)); }
  int bottom(long row) const { return yOf(layout_.top(row) + layout_.rowHeight(row)); }
  int heightFrom(std::size_t level, VnBand VnGroup::*band) const;  // of the headers or trailers of a group and all inner ones

 private:
  int onDevice(long y) const;
  const VnInstance& vantile_;
  const Target& target_;
  const Layout& layout_;
  const Sight& sight_;
  Rect rows_;
  int footerTop_;
  long first_, end_;
};

}  // namespace vn
