#pragma once
// Without a file: the user's own settings

#include <string>
#include <string_view>

namespace platform {

std::string getProfileString(std::string_view section, std::string_view key, std::string_view missing, std::string_view file = {});
int getProfileInt(std::string_view section, std::string_view key, int missing, std::string_view file = {});

}  // namespace platform
