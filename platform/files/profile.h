#pragma once
// Reads settings from INI files, which consist of key=value lines under [section] headings; a line that begins with ";" is a comment.
// Sections and keys ignore case, and the first match counts. Every call sees the file's current contents.
//
// By default the user's own settings are read: win.ini in the folder $VANTILE_SETTINGS, or else in ~/.config/vantile. A `file` without a
// folder is looked up in that same folder and nowhere else.

#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Returns the value without the blanks and the one pair of quotes that may surround it, or `defaultValue` if the key is missing.
std::string getProfileString(std::string_view section, std::string_view key, std::string_view defaultValue, std::string_view file = {});

// Returns the number with which the value begins, 0 if it does not begin with one, or `defaultValue` if the key is missing.
int getProfileInt(std::string_view section, std::string_view key, int defaultValue, std::string_view file = {});

// Returns the keys of a section in the order of the file.
std::vector<std::string> getProfileKeys(std::string_view section, std::string_view file = {});

}  // namespace platform
