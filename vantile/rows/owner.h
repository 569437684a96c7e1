#pragma once
// How the engine calls the application: notifications to the Vantile's owner, and message boxes.
//
// Both run foreign code, which may replace the rows, change the definition or destroy the Vantile. In the last case the call throws
// VantileGone. After any other call, look again at everything that was read before it.

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

#include "include/kqvne80.h"
#include "platform/controls/messagebox.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/record/value.h"

namespace vn {

// Identifies an object or a column in a notification. It holds a name instead of a pointer, so it stays safe if the object is destroyed.
struct ObjectRef {
  Window window{};

  // The object's name, and the number of the column that it displays or 0.
  std::string object{};
  int column = 0;
};

// Returns the reference to a column of the table. If there is no such column, the reference stands for the whole Vantile.
ObjectRef columnReference(const VnInstance& vantile, int column);

// One argument of a notification. A string is valid only until the owner returns.
using NotificationArg = std::variant<Param, std::string_view, ObjectRef>;

// The receiver of a Vantile's notifications: normally the application, reached through the window, or a test.
class Owner {
 public:
  virtual ~Owner() = default;

  // Handles the VnNotice `code` and returns the reply, or 0 if there is none.
  virtual int onNotification(VnInstance& vantile, int code, std::span<const NotificationArg> arguments) = 0;
};

void setOwner(VnInstance& vantile, std::shared_ptr<Owner> owner);

// Sets the two masks of vnSetEventFlags. Initially all their bits are set.
void setNotificationMasks(VnInstance& vantile, unsigned first, unsigned second);

// Gives `to` the masks that `from` has.
void copyNotificationMasks(VnInstance& from, VnInstance& to);

void setWindow(VnInstance& vantile, Window window);

// Returns the window that displays the Vantile, or the null window.
Window windowOf(const VnInstance& vantile);

// The VNF1_ or VNF2_ bit that enables a notification. A notification without a bit is always sent.
struct NotificationMask {
  std::uint32_t first = 0;
  std::uint32_t second = 0;
};

// Returns whether the owner's masks let a notification through.
bool isNotificationEnabled(const VnInstance& vantile, NotificationMask mask);

// Describes a notification; the template parameters are the types of its arguments. All notifications are listed in notifications.h.
template <class... Arguments>
struct Notification {
  int code;  // A VnNotice
  NotificationMask mask{};
};

// Sends a notification and returns the owner's reply. Returns 0 if there is no owner or the notification is masked.
int notify(VnInstance& vantile, int code, NotificationMask mask, std::span<const NotificationArg> arguments);

template <class... Arguments>
int notify(VnInstance& vantile, const Notification<Arguments...>& notification, const std::type_identity_t<Arguments>&... arguments) {
  return notify(vantile, notification.code, notification.mask, std::array<NotificationArg, sizeof...(Arguments)>{arguments...});
}

// Returns whether the Vantile has a window, and neither its definition, nor the host, nor an UnattendedScope forbids message boxes.
bool mayShowMessageBox(const VnInstance& vantile);

// While such an object exists, no Vantile of this thread shows a message box or asks the user anything. A server has nobody to answer.
class UnattendedScope {
 public:
  UnattendedScope();
  ~UnattendedScope();
  UnattendedScope(const UnattendedScope&) = delete;
};

// Runs `action` before the next message box of any Vantile of this thread opens, if that is during the lifetime of this object.
class BeforeMessageBox {
 public:
  explicit BeforeMessageBox(std::function<void()> action);
  ~BeforeMessageBox();
  BeforeMessageBox(const BeforeMessageBox&) = delete;

 private:
  std::function<void()> outerAction_;
};

// Shows a message box and returns the id of the button chosen, or 0 if no box may be shown. `title` is the caption unless the definition
// sets its own. A box that has only an OK button appears as the error dialog.
int showMessageBox(VnInstance& vantile, std::string_view text, unsigned style = platform::MB_TASKMODAL | platform::MB_ICONEXCLAMATION,
                   Message title = Message::vantileError);

}  // namespace vn
