#include "platform/screen/x11/deadkeys.h"

#include <X11/Xlib.h>

#include <algorithm>
#include <clocale>
#include <cstdlib>

namespace platform {
namespace {

// This variable takes precedence over all others for the locale.
constexpr const char* localeVariable = "LC_ALL";

// Changes the locale of the process. Those with one byte for each character have too few letters.
bool trySetDeadKeyLocale(const char* locale) { return std::setlocale(LC_CTYPE, locale) && MB_CUR_MAX > 1 && XSupportsLocale(); }

// Returns an empty text if there is no such locale.
std::string findDeadKeyLocale() {
  // The first is that of the environment. The second is always installed, but some versions of Xlib only know the third.
  constexpr const char* candidates[] = {"", "C.UTF-8", "en_US.UTF-8"};
  const std::string previousLocale = std::setlocale(LC_CTYPE, nullptr);
  const std::string found = std::ranges::any_of(candidates, trySetDeadKeyLocale) ? std::setlocale(LC_CTYPE, nullptr) : "";
  std::setlocale(LC_CTYPE, previousLocale.c_str());
  return found;
}

}  // namespace

DeadKeyLocale::DeadKeyLocale() {
  if (const char* const value = std::getenv(localeVariable)) previousValue_ = value;
  if (const std::string locale = findDeadKeyLocale(); !locale.empty()) setenv(localeVariable, locale.c_str(), /*overwrite=*/1);
}

DeadKeyLocale::~DeadKeyLocale() {
  previousValue_ ? setenv(localeVariable, previousValue_->c_str(), /*overwrite=*/1) : unsetenv(localeVariable);
}

}  // namespace platform
