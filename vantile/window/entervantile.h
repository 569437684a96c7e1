#pragma once
// The one way into a Vantile that a window shows

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

VnInstance* instanceOf(Window window);  // null: it shows none

template <class F>
Param enterVantile(Window window, F call, Param missing = -5) {  // call(VnInstance&); missing: without a Vantile; -1: it went meanwhile
  VnInstance* const vantile = instanceOf(window);
  if (!vantile) return missing;
  try {
    if constexpr (std::is_void_v<decltype(call(*vantile))>) {
      call(*vantile);
      return 0;
    } else {
      return Param(call(*vantile));
    }
  } catch (const VantileGone&) {
    return -1;
  }
}

}  // namespace vn
