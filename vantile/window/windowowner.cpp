#include "vantile/window/windowowner.h"

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/entervantile.h"

namespace vn {

using namespace platform;

namespace {

std::string textOf(const NotificationArg& slot) {
  if (const auto* object = std::get_if<ObjectRef>(&slot)) return object->object;
  const auto* text = std::get_if<std::string_view>(&slot);
  return text ? std::string(*text) : "";
}

}  // namespace

int WindowOwner::onNotification(VnInstance&, int code, std::span<const NotificationArg> slots) {
  ActiveNotification notification{code, {slots.begin(), slots.end()}};
  for (const NotificationArg& slot : slots) notification.texts.push_back(textOf(slot));
  active_.push_back(&notification);
  if (callback) {
    callback(window_.id(), code);
  } else {
    const Param id = window_.getWindowLong(GWL_ID);
    window_.getParent().sendMessage(WM_COMMAND, makeParam(int(id), code), window_.id());
  }
  active_.pop_back();
  return notification.returnCode;
}

WindowOwner* windowOwnerOf(VnInstance& vantile) { return vantile.state.find<WindowOwner>(); }

ObjectRef objectReference(const VnInstance& vantile, const VnObject* object) {
  if (!object) return {windowOf(vantile)};
  const auto* const column = cast<VnColumnObject>(object);
  const auto* const blob = cast<VnTableBlob>(object);
  return {windowOf(vantile), object->name, column ? column->column.value : blob ? blob->column.value : 0};
}

namespace {

WindowOwner::ActiveNotification* newestOf(Window window) {
  VnInstance* const vantile = instanceOf(window);
  WindowOwner* const owner = vantile ? windowOwnerOf(*vantile) : nullptr;
  return owner ? owner->innermost() : nullptr;
}

const NotificationArg* slotOf(const WindowOwner::ActiveNotification* from, int slot) {
  return from && slot >= 0 && slot < int(from->arguments.size()) ? &from->arguments[std::size_t(slot)] : nullptr;
}

}  // namespace

}  // namespace vn

using namespace vn;

VnParam vnGetEventArg(VnWindow window, int slot) {
  const NotificationArg* const from = slotOf(newestOf(Window(window)), slot);
  if (!from || std::holds_alternative<ObjectRef>(*from)) return 0;
  const Param* const number = std::get_if<Param>(from);
  return number ? *number : platform::param(vnGetEventText(window, slot));
}

const char* vnGetEventText(VnWindow window, int slot) {
  const auto* const newest = newestOf(Window(window));
  const NotificationArg* const from = slotOf(newest, slot);
  return from && !std::holds_alternative<Param>(*from) ? newest->texts[std::size_t(slot)].c_str() : nullptr;
}

const char* vnGetMessageText(VnWindow window) {
  if (!instanceOf(Window(window))) return nullptr;
  const auto* const newest = newestOf(Window(window));
  return newest && newest->code == statusText.code ? newest->texts[0].c_str() : "";
}

int vnSetRC(VnWindow window, int answer) {
  if (auto* const newest = newestOf(Window(window))) newest->returnCode = answer;
  return instanceOf(Window(window)) ? 0 : -5;
}

int vnSetEventFlags(VnWindow window, uint32_t first, uint32_t second) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) { setNotificationMasks(vantile, first, second); }));
}
