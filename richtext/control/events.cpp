#include "richtext/control/events.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace richtext::control {
namespace {

struct EventHandler {
  RtcEventHandler function = nullptr;
  void* context = nullptr;
};

Param deliverEvent(Control& control, RtcEventCode event) {
  const Window window = control.window;
  if (const EventHandler handler = control.state<EventHandler>(); handler.function)
    return handler.function(window.id(), event, control.eventArguments.data(), handler.context);

  const int id = int(window.getWindowLong(platform::GWL_ID));
  return window.getParent().sendMessage(platform::WM_COMMAND, platform::makeParam(id, event), window.id());
}

}  // namespace

Param sendEvent(Control& control, RtcEventCode event, std::initializer_list<Param> arguments) {
  // The owner may cause another event while it handles this one, and read the arguments afterwards.
  const auto outerArguments = std::exchange(control.eventArguments, {});
  std::ranges::copy(arguments, control.eventArguments.begin());

  const Param result = deliverEvent(control, event);
  control.eventArguments = outerArguments;
  return result;
}

}  // namespace richtext::control

using namespace richtext::control;

int rtcSetEventHandler(VnWindow window, RtcEventHandler handler, void* context) {
  const auto control = controlOf(platform::Window(window));
  if (!control) return 0;

  control->state<EventHandler>() = {handler, context};
  return 1;
}
