#include "richtext/control/control.h"

#include <memory>
#include <string>
#include <string_view>

#include "platform/files/library.h"

namespace richtext::control {
namespace {

// The value of this window property is the address of a shared_ptr<Control>, which the window owns.
constexpr std::string_view recordProperty = "RTC";

std::shared_ptr<Control>* recordOf(Window window) { return unpack<std::shared_ptr<Control>*>(window.getProp(recordProperty)); }

}  // namespace

std::shared_ptr<Control> controlOf(Window window) {
  const std::shared_ptr<Control>* const record = recordOf(window);
  return record ? *record : nullptr;
}

void attachControl(const std::shared_ptr<Control>& control) {
  control->window.setProp(recordProperty, platform::param(new std::shared_ptr<Control>(control)));
}

void detachControl(Window window) {
  const std::unique_ptr<std::shared_ptr<Control>> record(recordOf(window));
  window.setProp(recordProperty, 0);

  // The window of a Vantile may live on with another Vantile, which an operation that is still running must not reach.
  if (record) (*record)->window = {};
}

Margins marginsFrom(const PaperMargins& set, const Margins& otherwise) {
  return {.left = set.left.value_or(otherwise.left),
          .right = set.right.value_or(otherwise.right),
          .top = set.top.value_or(otherwise.top),
          .bottom = set.bottom.value_or(otherwise.bottom)};
}

std::string loadText(unsigned id) { return platform::Library::loadLibrary("kqrtc80")->loadString(id); }

}  // namespace richtext::control
