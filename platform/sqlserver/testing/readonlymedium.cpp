#include "platform/sqlserver/testing/readonlymedium.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

#include "platform/sqlserver/storage/server.h"

namespace platform::sqlserver {
namespace {

// Mounts the server's folder once more, read-only and for this process alone. That is not allowed everywhere.
bool makeServerReadOnly() {
  const std::string folder = Server::folderOf("");
  const bool hasOwnMounts = unshare(geteuid() == 0 ? CLONE_NEWNS : CLONE_NEWNS | CLONE_NEWUSER) == 0;
  return hasOwnMounts && mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
         mount(folder.c_str(), folder.c_str(), nullptr, MS_BIND, nullptr) == 0 &&
         mount("none", folder.c_str(), nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr) == 0;
}

}  // namespace

void runOnReadOnlyMedium(const std::function<void()>& work) {
  constexpr int passed = 0;
  constexpr int failed = 1;
  constexpr int skipped = 2;
  const pid_t child = fork();
  if (child == 0) {
    if (!makeServerReadOnly()) _exit(skipped);
    work();
    _exit(testing::Test::HasFailure() ? failed : passed);
  }
  int status = 0;
  waitpid(child, &status, 0);
  if (WIFEXITED(status) && WEXITSTATUS(status) == skipped) GTEST_SKIP() << "This system does not let a program mount folders.";
  EXPECT_EQ(status, passed);
}

}  // namespace platform::sqlserver
