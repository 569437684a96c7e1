#pragma once
// Lets a test choose the user's locale settings. Each test has a settings folder of its own, so other tests are not affected.

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string_view>

#include "hostapi/formats/localesettings.h"

namespace vm {

// Makes these lines, such as "sDecimal=,\n", the section "intl" of the settings until the object is destroyed.
class ScopedUserLocale {
 public:
  explicit ScopedUserLocale(std::string_view lines) { write(lines); }
  ~ScopedUserLocale() { write(""); }
  ScopedUserLocale(const ScopedUserLocale&) = delete;
  ScopedUserLocale& operator=(const ScopedUserLocale&) = delete;

 private:
  static void write(std::string_view lines) {
    std::ofstream(std::filesystem::path(std::getenv("VANTILE_SETTINGS")) / "win.ini") << "[intl]\n" << lines;
    reloadLocaleSettings();
  }
};

}  // namespace vm
