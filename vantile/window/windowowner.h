#pragma once
// Tells the application what happens: its registered function, or else the parent window.

#include <string>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/rows/owner.h"

namespace vn {

class WindowOwner : public Owner {
 public:
  explicit WindowOwner(Window window) : window_(window) {}
  using Callback = void (*)(Param window, int code);
  Callback callback = nullptr;  // instead of the parent

  struct ActiveNotification {  // one that runs; those that it causes have their own
    int code;
    std::vector<NotificationArg> arguments;
    std::vector<std::string> texts{};  // of the slots, up to a zero byte
    int returnCode = 0;
  };
  ActiveNotification* innermost() { return active_.empty() ? nullptr : active_.back(); }
  int onNotification(VnInstance& vantile, int code, std::span<const NotificationArg> slots) override;

 private:
  Window window_;
  std::vector<ActiveNotification*> active_;
};
WindowOwner* windowOwnerOf(VnInstance& vantile);                               // null: somebody else is told
ObjectRef objectReference(const VnInstance& vantile, const VnObject* object);  // null: to the window itself

}  // namespace vn
