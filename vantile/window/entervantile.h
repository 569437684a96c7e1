#pragma once
// Finds the Vantile of a window handle. Window procedures and exported functions that take such a handle go through enterVantile,
// which catches VantileGone. Code inside may therefore assume that the Vantile exists.

#include <type_traits>

#include "include/kqvne80.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

// The names of the two window classes that hold a Vantile. The second is for rich text Vantiles, which a rich text control displays.
inline constexpr char vantileClassName[] = "kqvn80";
inline constexpr char documentClassName[] = "KQRTC80VN";

// Returns whether the window is of one of these classes.
bool isVantileWindow(Window window);

// Returns null if the window has been destroyed, is of another class, or holds no Vantile.
VnInstance* instanceOf(Window window);

// Makes instanceOf return this Vantile, which may be null. Nothing is created or deleted.
void storeInstance(Window window, VnInstance* vantile);

// Calls `function` with the window's Vantile and returns its result, or VN_OK if it returns void. Returns `resultWithoutVantile` if the
// window holds no Vantile, and VNE_FAILED if the window is destroyed during the call.
template <class Function>
Param enterVantile(Window window, Function function, Param resultWithoutVantile = VNE_BADWINDOW) {
  VnInstance* const vantile = instanceOf(window);
  if (!vantile) return resultWithoutVantile;

  try {
    if constexpr (std::is_void_v<decltype(function(*vantile))>) {
      function(*vantile);
      return VN_OK;
    } else {
      return Param(function(*vantile));
    }
  } catch (const VantileGone&) {
    return VNE_FAILED;
  }
}

}  // namespace vn
