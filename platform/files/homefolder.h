#pragma once

#include <filesystem>

namespace platform {

// Returns the folder that HOME names, or else the home folder of the operating system's user, as services have no HOME.
std::filesystem::path homeFolder();

}  // namespace platform
