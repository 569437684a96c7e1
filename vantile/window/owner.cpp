#include "vantile/window/owner.h"

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/rows/notices.h"
#include "vantile/window/enter.h"

namespace vn {

namespace {

std::string textOf(const Slot& slot) {
  if (const auto* object = std::get_if<ObjectRef>(&slot)) return object->object;
  const auto* text = std::get_if<std::string_view>(&slot);
  return text ? std::string(*text) : "";
}

}  // namespace

int WindowOwner::tell(VnInstance&, int code, std::span<const Slot> slots) {
  Notification notification{code, {slots.begin(), slots.end()}};
  for (const Slot& slot : slots) notification.texts.push_back(textOf(slot));
  running_.push_back(&notification);
  if (callback) {
    callback(window_.id(), code);
  } else {
    const Param id = window_.getWindowLong(GWL_ID);
    window_.getParent().sendMessage(WM_COMMAND, makeParam(int(id), code), window_.id());
  }
  running_.pop_back();
  return notification.answer;
}

WindowOwner* windowOwnerOf(VnInstance& vantile) { return vantile.state.find<WindowOwner>(); }

ObjectRef referenceTo(const VnInstance& vantile, const VnObject* object) {
  if (!object) return {windowOf(vantile)};
  const auto* const column = cast<VnColumnObject>(object);
  const auto* const blob = cast<VnTableBlob>(object);
  return {windowOf(vantile), object->name, column ? column->column.value : blob ? blob->column.value : 0};
}

namespace {

WindowOwner::Notification* newestOf(Window window) {
  VnInstance* const vantile = instanceOf(window);
  WindowOwner* const owner = vantile ? windowOwnerOf(*vantile) : nullptr;
  return owner ? owner->newest() : nullptr;
}

const Slot* slotOf(const WindowOwner::Notification* from, int slot) {
  return from && slot >= 0 && slot < int(from->slots.size()) ? &from->slots[std::size_t(slot)] : nullptr;
}

}  // namespace

}  // namespace vn

using namespace vn;

VnParam vnGetEventArg(VnWindow window, int slot) {
  const Slot* const from = slotOf(newestOf(Window(window)), slot);
  if (!from || std::holds_alternative<ObjectRef>(*from)) return 0;
  const Param* const number = std::get_if<Param>(from);
  return number ? *number : platform::param(vnGetEventText(window, slot));
}

const char* vnGetEventText(VnWindow window, int slot) {
  const auto* const newest = newestOf(Window(window));
  const Slot* const from = slotOf(newest, slot);
  return from && !std::holds_alternative<Param>(*from) ? newest->texts[std::size_t(slot)].c_str() : nullptr;
}

const char* vnGetMessageText(VnWindow window) {
  if (!instanceOf(Window(window))) return nullptr;
  const auto* const newest = newestOf(Window(window));
  return newest && newest->code == statusText.code ? newest->texts[0].c_str() : "";
}

int vnSetRC(VnWindow window, int answer) {
  if (auto* const newest = newestOf(Window(window))) newest->answer = answer;
  return instanceOf(Window(window)) ? 0 : -5;
}

int vnSetEventFlags(VnWindow window, uint32_t first, uint32_t second) {
  return int(enter(Window(window), [&](VnInstance& vantile) { setMasks(vantile, first, second); }));
}
