#pragma once
// Settings: lines of key=value below [section]; ";" begins a comment. Sections and keys in any letter case, the first match counts.
// Without a file the user's own settings are read. A file name without a folder is looked up beside them and nowhere else.
// Every call sees the file as it is now.

#include <string>
#include <string_view>
#include <vector>

namespace platform {

std::string getProfileString(std::string_view section, std::string_view key, std::string_view missing, std::string_view file = {});
int getProfileInt(std::string_view section, std::string_view key, int missing, std::string_view file = {});  // 0 when it is no number
std::vector<std::string> getProfileKeys(std::string_view section, std::string_view file = {});               // in the order of the file

}  // namespace platform
