#include "platform/files/homefolder.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>

namespace platform {

std::filesystem::path homeFolder() {
  if (const char* const home = std::getenv("HOME"); home && *home) return home;

  const passwd* const user = getpwuid(geteuid());
  return user ? user->pw_dir : "/";
}

}  // namespace platform
