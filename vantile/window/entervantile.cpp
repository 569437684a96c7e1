#include "vantile/window/entervantile.h"

#include <string>

#include "platform/window/messages.h"

namespace vn {

namespace {

// The extra window word that holds the address of the Vantile.
constexpr int instanceWord = 0;

}  // namespace

bool isVantileWindow(Window window) {
  if (!window.isWindow()) return false;

  const std::string& name = window.getClass().name;
  return name == vantileClassName || name == documentClassName;
}

VnInstance* instanceOf(Window window) {
  if (!isVantileWindow(window)) return nullptr;
  return reinterpret_cast<VnInstance*>(window.getWindowLong(instanceWord));
}

void storeInstance(Window window, VnInstance* vantile) { window.setWindowLong(instanceWord, platform::param(vantile)); }

}  // namespace vn
