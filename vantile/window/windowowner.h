#pragma once
// Delivers a Vantile's notifications to the application: to the callback that it has registered, or else as WM_COMMAND to the parent
// window. While a notification runs, the application reads its arguments and sets its reply through vnGetEventArg, vnGetEventText and
// vnSetRC.

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "include/kqvne80.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/rows/owner.h"

namespace vn {

class WindowOwner : public Owner {
 public:
  // An argument in the form in which the application reads it.
  struct Argument {
    enum Kind { isNumber, isText, isObject };

    Kind kind = isNumber;
    Param number = 0;
    std::string text{};  // For an object, its name
    VnObjectRef object{};
  };

  struct ActiveNotification {
    int code;
    std::vector<Argument> arguments;
    int reply = 0;
  };

  explicit WindowOwner(Window window) : window_(window) {}

  // With null, notifications go to the parent window again.
  void setCallback(VnCallback callback) { callback_ = callback; }
  VnCallback callback() const { return callback_; }

  // Notifications nest when the application causes another one while it handles the first. Returns the most recent one that is still
  // running, or null.
  ActiveNotification* innermost() const { return innermost_; }

  int onNotification(VnInstance& vantile, int code, std::span<const NotificationArg> arguments) override;

 private:
  Window window_;
  VnCallback callback_ = nullptr;
  ActiveNotification* innermost_ = nullptr;
};

// Tells a Vantile its window and that window's style. Returns the owner, who is not notified until it is passed to setOwner.
std::shared_ptr<WindowOwner> adoptVantile(VnInstance& vantile, Window window, unsigned style);

// Returns null for a Vantile without a window.
WindowOwner* windowOwnerOf(VnInstance& vantile);

// Returns the notification argument that names an object, or the whole Vantile if `object` is null.
ObjectRef objectReference(const VnInstance& vantile, const VnObject* object);

}  // namespace vn
