#pragma once
// The common start of the exported functions that take a window and return an int.

#include <utility>

#include "include/kqvne80.h"
#include "vantile/window/entervantile.h"

namespace vn {

// Calls `function` with the window's Vantile and returns its result, or VN_OK if it returns void. Returns VNE_BADWINDOW if the window holds
// no Vantile, and VNE_FAILED if the window is destroyed during the call.
template <class Function>
int withVantile(VnWindow window, Function function) {
  return int(enterVantile(Window(window), std::move(function)));
}

}  // namespace vn
