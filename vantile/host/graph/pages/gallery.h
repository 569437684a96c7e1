#pragma once
// The items of the list in which the user chooses the type of a graph. Each shows a small graph of its type beside the name.

#include <map>

#include "platform/controls/controls.h"
#include "platform/draw/bitmap.h"

namespace vn::graph {

class TypeGallery {
 public:
  static constexpr int iconSide = 32;
  static constexpr int itemHeight = iconSide + 4;

  // The item's data is a BgrGraphType.
  void drawItem(const platform::DrawItem& item);

 private:
  // By BgrGraphType; an icon is made when it is first shown.
  std::map<int, platform::Bitmap> icons_;
};

}  // namespace vn::graph
