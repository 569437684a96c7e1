#pragma once
// All ways out of the engine. Whatever can run foreign code may end with the Vantile gone or its rows replaced.

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

#include "platform/controls/messagebox.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/record/value.h"

namespace vn {

struct ObjectRef {
  Window window{};
  std::string object{};
  int column = 0;
};                                                                 // what an owner gets for an object; names nothing when that is gone
ObjectRef columnReference(const VnInstance& vantile, int column);  // of the table; 0: the whole Vantile
using NotificationArg = std::variant<Param, std::string_view, ObjectRef>;
class Owner {  // who is told what happens: an application, a dialog, the parent of a drop-down, a test
 public:
  virtual ~Owner() = default;
  virtual int onNotification(VnInstance& vantile, int code, std::span<const NotificationArg> slots) = 0;  // its answer; 0 when it has none
};
void setOwner(VnInstance& vantile, std::shared_ptr<Owner> owner);
void setNotificationMasks(VnInstance& vantile, unsigned first, unsigned second);  // until then every notification is sent
void setWindow(VnInstance& vantile, Window window);
Window windowOf(const VnInstance& vantile);  // none: it is shown nowhere, and no box appears

struct NotificationMask {
  int word = 0, bit = 0;
};  // word 0: always sent
template <class... Slots>
struct Notification {
  int code;
  NotificationMask mask{};
};
int notify(VnInstance& vantile, int code, NotificationMask mask, std::span<const NotificationArg> slots);
template <class... T>
int notify(VnInstance& vantile, const Notification<T...>& notice, const std::type_identity_t<T>&... slots) {  // masked: 0
  return notify(vantile, notice.code, notice.mask, std::array<NotificationArg, sizeof...(T)>{slots...});
}

bool mayShowMessageBox(const VnInstance& vantile);  // it stands in a window, and nobody has forbidden boxes
int showMessageBox(VnInstance& vantile, std::string_view text, unsigned style = platform::MB_TASKMODAL | platform::MB_ICONEXCLAMATION,
                   Message title = Message::vantileError);  // the title of the definition, or else this one; 0 when no box may appear

}  // namespace vn
