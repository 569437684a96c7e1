#pragma once

#include "platform/draw/geometry.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/look.h"

namespace vn {

class Places {  // of the objects of a band on one row, each worked out once
 public:
  Places(Looks& looks, Evaluation& at);
  Rect of(const VnObject& object);
  int heightNeeded();
};

}  // namespace vn
