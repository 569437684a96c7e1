#pragma once

#include <memory>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

class Drag {  // from the press that takes the mouse to its release
 public:
  virtual ~Drag() = default;  // takes its marks off the screen
  virtual void follow(Point point) = 0;
  virtual void drop(Point point) = 0;  // not called when it was broken off
  virtual void tick() {}               // every 100 ms
};
using Grip = std::unique_ptr<Drag> (*)(VnInstance& vantile, Point point);  // null: nothing to take hold of here
extern const Grip grips[8];  // button, column border, column heading, split, cells, row height, margin, object: the first that answers

}  // namespace vn
