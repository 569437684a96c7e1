#include "vantile/window/windowowner.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "platform/window/messages.h"
#include "vantile/children/child.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// The argument is filled in place because its VnObjectRef points into its own text.
void copyArgument(const NotificationArg& source, WindowOwner::Argument& argument) {
  if (const auto* const number = std::get_if<Param>(&source)) {
    argument.kind = WindowOwner::Argument::isNumber;
    argument.number = *number;
  } else if (const auto* const text = std::get_if<std::string_view>(&source)) {
    argument.kind = WindowOwner::Argument::isText;
    argument.text = *text;
  } else {
    const ObjectRef& reference = std::get<ObjectRef>(source);
    argument.kind = WindowOwner::Argument::isObject;
    argument.text = reference.object;
    argument.object = {.window = reference.window.id(), .name = argument.text.c_str(), .column = reference.column};
  }
}

WindowOwner::ActiveNotification* innermostNotification(VnWindow window) {
  VnInstance* const vantile = instanceOf(Window(window));
  const WindowOwner* const owner = vantile ? windowOwnerOf(*vantile) : nullptr;
  return owner ? owner->innermost() : nullptr;
}

const WindowOwner::Argument* findEventArgument(VnWindow window, int index) {
  const WindowOwner::ActiveNotification* const notification = innermostNotification(window);
  if (!notification || index < 0 || index >= int(notification->arguments.size())) return nullptr;
  return &notification->arguments[std::size_t(index)];
}

}  // namespace

// The caller holds a reference to this owner, so it survives even if the application destroys the window.
int WindowOwner::onNotification(VnInstance& vantile, int code, std::span<const NotificationArg> arguments) {
  ActiveNotification notification{code, std::vector<Argument>(arguments.size())};
  for (std::size_t index = 0; index < arguments.size(); index++) copyArgument(arguments[index], notification.arguments[index]);

  ActiveNotification* const outer = std::exchange(innermost_, &notification);
  // The choice in a drop-down Vantile must reach its cell even if the application listens to the list.
  const bool isChoiceForParent = code == VNN_ROWCHOSEN && childLinkOf(vantile);
  if (callback_ && !isChoiceForParent) {
    callback_(window_.id(), code);
  } else {
    const int controlId = int(window_.getWindowLong(GWL_ID));
    window_.getParent().sendMessage(WM_COMMAND, makeParam(controlId, code), window_.id());
  }
  innermost_ = outer;
  return notification.reply;
}

std::shared_ptr<WindowOwner> adoptVantile(VnInstance& vantile, Window window, unsigned style) {
  setWindow(vantile, window);
  setWindowStyle(vantile, style);
  if (style & VNS_SILENT) vantile.noUserPrompt = true;
  if (vantile.host && vantile.messageTitle.empty()) vantile.messageTitle = vantile.host->title;

  const auto owner = std::make_shared<WindowOwner>(window);
  vantile.state.set<WindowOwner>(owner);
  return owner;
}

WindowOwner* windowOwnerOf(VnInstance& vantile) { return vantile.state.find<WindowOwner>(); }

ObjectRef objectReference(const VnInstance& vantile, const VnObject* object) {
  ObjectRef reference{windowOf(vantile)};
  if (object) reference.object = object->name;
  if (const auto* const column = cast<VnColumnObject>(object)) reference.column = column->column.value;
  if (const auto* const blob = cast<VnTableBlob>(object)) reference.column = blob->column.value;
  return reference;
}

}  // namespace vn

using namespace vn;

VnParam vnGetEventArg(VnWindow window, int index) {
  const WindowOwner::Argument* const argument = findEventArgument(window, index);
  if (!argument) return 0;

  if (argument->kind == WindowOwner::Argument::isText) return platform::param(argument->text.c_str());
  if (argument->kind == WindowOwner::Argument::isObject) return platform::param(&argument->object);
  return argument->number;
}

const char* vnGetEventText(VnWindow window, int index) {
  const WindowOwner::Argument* const argument = findEventArgument(window, index);
  return argument && argument->kind != WindowOwner::Argument::isNumber ? argument->text.c_str() : nullptr;
}

const char* vnGetMessageText(VnWindow window) {
  if (!instanceOf(Window(window))) return nullptr;

  const WindowOwner::ActiveNotification* const notification = innermostNotification(window);
  return notification && notification->code == VNN_STATUSTEXT ? vnGetEventText(window, 0) : "";
}

int vnSetRC(VnWindow window, int reply) {
  if (!instanceOf(Window(window))) return VNE_BADWINDOW;

  if (WindowOwner::ActiveNotification* const notification = innermostNotification(window)) notification->reply = reply;
  return VN_OK;
}

int vnSetEventFlags(VnWindow window, uint32_t firstMask, uint32_t secondMask) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) { setNotificationMasks(vantile, firstMask, secondMask); }));
}
