// Delivers the messages of a control's window to the handlers in the message tables.
#include <memory>

#include "richtext/control/dispatch/creation.h"
#include "richtext/control/messagetable.h"

namespace richtext::control {
namespace {

Param createFromMessage(Window window, const platform::CreateStruct& create) {
  const auto* const params = unpack<const RtcCreateParams*>(create.parameter);
  return createControl(window, params ? *params : RtcCreateParams{}) ? 0 : failed;
}

Param controlWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  const std::shared_ptr<Control> control = controlOf(window);
  if (!control && message == platform::WM_CREATE) return createFromMessage(window, platform::object<platform::CreateStruct>(lParam));

  const Handler* const handler = findHandler(message);
  if (!control || !handler) return platform::defWindowProc(window, message, wParam, lParam);

  const Param result = handler->run(*control, wParam, lParam);
  if (!control->inVantile || control->exists()) return result;

  // The engine takes the result of some notifications for an address.
  return message == platform::WM_COMMAND ? 0 : Param(VNE_FAILED);
}

bool registerControlClass() {
  platform::registerClass(
      {.name = RTC_WINDOW_CLASS, .style = platform::CS_DBLCLKS, .proc = controlWindowProc, .background = platform::ltGrayBrush});
  return true;
}

[[maybe_unused]] const bool controlClassRegistered = registerControlClass();

}  // namespace
}  // namespace richtext::control

VnParam RTC_WndProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam) {
  return richtext::control::controlWindowProc(platform::Window(window), message, wParam, lParam);
}

void WEP(int) {}
