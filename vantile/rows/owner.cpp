#include "vantile/rows/owner.h"

namespace vn {

using namespace platform;

namespace {

struct Contact {
  std::shared_ptr<Owner> owner;
  std::array<unsigned, 2> masks{~0u, ~0u};
  Window window{};
};

bool isWanted(const Contact& contact, NotificationMask mask) {
  return !mask.word || (contact.masks[std::size_t(mask.word - 1)] >> mask.bit & 1);
}

}  // namespace

void setOwner(VnInstance& vantile, std::shared_ptr<Owner> owner) { vantile.state.get<Contact>().owner = std::move(owner); }

void setNotificationMasks(VnInstance& vantile, unsigned first, unsigned second) { vantile.state.get<Contact>().masks = {first, second}; }

void setWindow(VnInstance& vantile, Window window) { vantile.state.get<Contact>().window = window; }

Window windowOf(const VnInstance& vantile) {
  const auto* contact = vantile.state.find<Contact>();
  return contact ? contact->window : Window();
}

ObjectRef columnReference(const VnInstance& vantile, int column) {
  const bool isKnown = vantile.table && column >= 1 && column <= int(vantile.table->columns.size());
  return {windowOf(vantile), isKnown ? vantile.table->columns[std::size_t(column) - 1].name : "", isKnown ? column : 0};
}

int notify(VnInstance& vantile, int code, NotificationMask mask, std::span<const NotificationArg> slots) {
  const Contact& contact = vantile.state.get<Contact>();
  const std::shared_ptr<Owner> owner = contact.owner;  // it may be replaced, or go with the Vantile, while it answers
  if (!owner || !isWanted(contact, mask)) return 0;
  return callForeign(vantile, [&] { return owner->onNotification(vantile, code, slots); });
}

bool mayShowMessageBox(const VnInstance& vantile) {
  return windowOf(vantile) && !vantile.noUserPrompt && !(vantile.host && vantile.host->noMessages);
}

int showMessageBox(VnInstance& vantile, std::string_view text, unsigned style, Message title) {
  if (!mayShowMessageBox(vantile)) return 0;
  const std::string caption = vantile.messageTitle.empty() ? message(title) : vantile.messageTitle;
  return callForeign(vantile, [&] { return messageBox(windowOf(vantile), text, caption, style); });
}

}  // namespace vn
