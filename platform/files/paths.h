#pragma once
// Converts between file names as users and definitions write them, which are in the active code page and may follow Windows conventions,
// and the paths of this machine's file system.

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform {

// Treats a backslash like a slash and drops a leading drive letter, so "C:\data\list.txt" becomes /data/list.txt.
std::filesystem::path toPath(std::string_view name);

// A character that the code page lacks becomes "?".
std::string fromPath(const std::filesystem::path& path);

// Returns whether the name ends with an extension of letters. What else stands behind a period belongs to the name itself, as in
// "Sales 31.12.2026" and "List for St. Gallen".
bool endsWithExtension(const std::filesystem::path& path);

// Returns a name that leads to this absolute path. It is relative to the working folder if the code page can express only that, and
// nullopt if the code page can express neither.
std::optional<std::string> nameOfPath(const std::filesystem::path& path);

// Looks for a regular file, first under `name` itself and then in each folder of `searchPath`, and returns what nameOfPath returns for it.
// If there is no exact match in any of these places, they are searched again ignoring case.
std::optional<std::string> findFile(std::string_view name, std::span<const std::string> searchPath = {});

}  // namespace platform
