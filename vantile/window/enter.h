#pragma once

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

template <class F>
Param enter(Window window, F call, Param missing = -5);  // call(VnInstance&); missing: without a Vantile; -1: it went meanwhile

}  // namespace vn
