#pragma once
// Names of files as people and definitions write them.

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform {

std::filesystem::path toPath(std::string_view name);  // "\" parts folders as "/" does; a leading drive letter is left out
std::string fromPath(const std::filesystem::path& path);
std::optional<std::string> findFile(std::string_view name, std::span<const std::string> searchPath = {});  // full name, or nothing

}  // namespace platform
