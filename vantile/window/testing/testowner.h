#pragma once
// An owner for tests. It logs every notification and replies with the handlers that the test has installed.

#include <cstddef>
#include <functional>
#include <map>
#include <span>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>
#include <variant>

#include "vantile/record/instance.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/testing/notificationname.h"

namespace vn {

class TestOwner : public Owner {
 public:
  // Each notification is logged as its name followed by its arguments, for example "KEYDOWN (9, 0) ITEMCHANGED (1, qty, 7)".
  std::string log;

  // Returns the log and clears it.
  std::string takeLog() { return std::exchange(log, {}); }

  // Sets the handler of one VnNotice. The handler returns the reply, and may do anything that an application may do.
  void on(int code, std::function<int()> handler) { handlers_[code] = std::move(handler); }

  // Like `on`, for a handler that runs only the first time and leaves the reply at 0.
  void once(int code, std::function<void()> action) {
    on(code, [this, code, action] {
      handlers_.erase(code);
      action();
      return 0;
    });
  }

  // Sets the handler of all notifications that have none of their own. It receives the VnNotice.
  void onAny(std::function<int(int code)> handler) { defaultHandler_ = std::move(handler); }

  void removeHandlers() {
    handlers_.clear();
    defaultHandler_ = nullptr;
  }

  int onNotification(VnInstance&, int code, std::span<const NotificationArg> arguments) override {
    log += (log.empty() ? "" : " ") + formatNotification(code, arguments);

    // A handler may replace itself, so a copy is called.
    if (const auto handler = handlers_.find(code); handler != handlers_.end()) return std::function(handler->second)();
    return defaultHandler_ ? std::function(defaultHandler_)(code) : 0;
  }

 private:
  static std::string formatArgument(const NotificationArg& argument) {
    if (const auto* const number = std::get_if<Param>(&argument)) return std::to_string(*number);
    if (const auto* const text = std::get_if<std::string_view>(&argument)) return std::string(*text);
    return std::get<ObjectRef>(argument).object;
  }

  static std::string formatNotification(int code, std::span<const NotificationArg> arguments) {
    std::ostringstream text;
    text << notificationName(code);
    for (std::size_t index = 0; index < arguments.size(); index++) text << (index == 0 ? " (" : ", ") << formatArgument(arguments[index]);
    if (!arguments.empty()) text << ")";
    return text.str();
  }

  std::map<int, std::function<int()>> handlers_;
  std::function<int(int code)> defaultHandler_;
};

}  // namespace vn
