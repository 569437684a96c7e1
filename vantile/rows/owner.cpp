#include "vantile/rows/owner.h"

#include <utility>

#include "vantile/record/columns.h"
#include "vantile/rows/errordialog.h"

namespace vn {

namespace {

struct OwnerState {
  std::shared_ptr<Owner> owner;
  NotificationMask enabled{~0u, ~0u};
  Window window{};

  // The number of notifications that the owner is handling. They share it because they may outlive the Vantile.
  std::shared_ptr<int> notificationCount = std::make_shared<int>(0);
};

class HandledNotification {
 public:
  explicit HandledNotification(const OwnerState& state) : count_(state.notificationCount) { ++*count_; }
  ~HandledNotification() { --*count_; }
  HandledNotification(const HandledNotification&) = delete;

 private:
  const std::shared_ptr<int> count_;
};

thread_local int unattendedScopes = 0;
thread_local std::function<void()> actionBeforeMessageBox;

}  // namespace

void setOwner(VnInstance& vantile, std::shared_ptr<Owner> owner) { vantile.state.get<OwnerState>().owner = std::move(owner); }

void setNotificationMasks(VnInstance& vantile, unsigned first, unsigned second) {
  vantile.state.get<OwnerState>().enabled = {first, second};
}

void copyNotificationMasks(VnInstance& from, VnInstance& to) { to.state.get<OwnerState>().enabled = from.state.get<OwnerState>().enabled; }

void setWindow(VnInstance& vantile, Window window) { vantile.state.get<OwnerState>().window = window; }

Window windowOf(const VnInstance& vantile) {
  const auto* state = vantile.state.find<OwnerState>();
  return state ? state->window : Window();
}

ObjectRef columnReference(const VnInstance& vantile, int column) {
  const VnColumn* const definition = columnAt(vantile, column);
  if (!definition) return {windowOf(vantile)};
  return {windowOf(vantile), definition->name, column};
}

bool isNotificationEnabled(const VnInstance& vantile, NotificationMask mask) {
  const auto* state = vantile.state.find<OwnerState>();
  return !state || ((state->enabled.first & mask.first) == mask.first && (state->enabled.second & mask.second) == mask.second);
}

int notify(VnInstance& vantile, int code, NotificationMask mask, std::span<const NotificationArg> arguments) {
  // The copy keeps the owner alive even if its handler replaces it or destroys the Vantile.
  const OwnerState& state = vantile.state.get<OwnerState>();
  const std::shared_ptr<Owner> owner = state.owner;
  if (!owner || !isNotificationEnabled(vantile, mask)) return 0;

  const HandledNotification handled(state);
  return callForeign(vantile, [&] { return owner->onNotification(vantile, code, arguments); });
}

bool mayShowMessageBox(const VnInstance& vantile) {
  return windowOf(vantile) && unattendedScopes == 0 && !vantile.noUserPrompt && !(vantile.host && vantile.host->noMessages);
}

UnattendedScope::UnattendedScope() { unattendedScopes++; }
UnattendedScope::~UnattendedScope() { unattendedScopes--; }

BeforeMessageBox::BeforeMessageBox(std::function<void()> action) : outerAction_(std::exchange(actionBeforeMessageBox, std::move(action))) {}
BeforeMessageBox::~BeforeMessageBox() { actionBeforeMessageBox = std::move(outerAction_); }

int showMessageBox(VnInstance& vantile, std::string_view text, unsigned style, Message title) {
  if (!mayShowMessageBox(vantile)) return 0;

  // The action must not run again for what the application does while the box is open.
  if (const auto action = std::exchange(actionBeforeMessageBox, nullptr)) callForeign(vantile, action);

  const std::string caption = vantile.messageTitle.empty() ? message(title) : vantile.messageTitle;
  const bool isQuestion = (style & platform::MB_TYPEMASK) != platform::MB_OK;
  if (isQuestion) return callForeign(vantile, [&] { return platform::messageBox(windowOf(vantile), text, caption, style); });

  callForeign(vantile, [&] { showErrorDialog(windowOf(vantile), text, caption); });
  return platform::IDOK;
}

}  // namespace vn
