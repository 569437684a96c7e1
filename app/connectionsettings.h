#pragma once
// Checks the text after --dbparm. The driver ignores what it does not know, because hosts pass it settings of other databases too.

#include <string>
#include <string_view>

namespace app {

// Returns what is wrong with the settings, such as "there is no connection setting \"Asynch\"", or an empty text.
std::string findWrongSetting(std::string_view settings);

constexpr const char* settingsAdvice =
    "Write --dbparm \"Async=1,DBGetTime=60\", with a comma between two settings and quotes around a text with commas.";

}  // namespace app
