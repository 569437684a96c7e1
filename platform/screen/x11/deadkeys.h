#pragma once
// Dead keys, such as the one for the caron of "ň" on a Czech keyboard. Xlib learns from the locale which letters they give.

#include <optional>
#include <string>

namespace platform {

// SDL takes the locale for Xlib from the environment, where it may be missing, not installed, or without most letters. As long as this
// object exists, the environment names the user's locale if all dead keys work in it, and otherwise a general one.
class DeadKeyLocale {
 public:
  DeadKeyLocale();
  ~DeadKeyLocale();
  DeadKeyLocale(const DeadKeyLocale&) = delete;
  DeadKeyLocale& operator=(const DeadKeyLocale&) = delete;

 private:
  std::optional<std::string> previousValue_;
};

}  // namespace platform
