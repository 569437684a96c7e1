#include "platform/sqlserver/testing/disks.h"

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <string>

#include "platform/sqlserver/storage/server.h"

namespace platform::sqlserver {
namespace {

// What this process mounts afterwards is visible to itself alone. That is not allowed everywhere.
bool beginOwnMounts() {
  const uid_t user = geteuid();
  const gid_t group = getegid();
  if (unshare(user == 0 ? CLONE_NEWNS : CLONE_NEWNS | CLONE_NEWUSER) != 0) return false;

  // A user whose ID is unknown in the new namespace cannot create files in what he mounts.
  if (user != 0) {
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/uid_map") << user << ' ' << user << " 1";
    std::ofstream("/proc/self/gid_map") << group << ' ' << group << " 1";
  }
  return mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}

bool makeServerReadOnly() {
  const std::string folder = Server::folderOf("");
  return beginOwnMounts() && mount(folder.c_str(), folder.c_str(), nullptr, MS_BIND, nullptr) == 0 &&
         mount("none", folder.c_str(), nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr) == 0;
}

// No write protection stops root, except without these privileges.
bool giveUpPrivileges() {
  __user_cap_header_struct header{.version = _LINUX_CAPABILITY_VERSION_3, .pid = 0};
  const __user_cap_data_struct none[_LINUX_CAPABILITY_U32S_3]{};
  return syscall(SYS_capset, &header, none) == 0;
}

// Runs `work` in a new process if `prepare` succeeds there.
void runInProcess(const std::function<bool()>& prepare, const std::function<void()>& work) {
  constexpr int passed = 0;
  constexpr int failed = 1;
  constexpr int skipped = 2;
  const pid_t child = fork();
  if (child == 0) {
    if (!prepare()) _exit(skipped);
    work();
    _exit(testing::Test::HasFailure() ? failed : passed);
  }
  int status = 0;
  waitpid(child, &status, 0);
  if (WIFEXITED(status) && WEXITSTATUS(status) == skipped) GTEST_SKIP() << "This system does not let a program prepare the disk.";
  EXPECT_EQ(status, passed);
}

}  // namespace

void runOnReadOnlyMedium(const std::function<void()>& work) { runInProcess(makeServerReadOnly, work); }

void runWithSmallDisk(const std::filesystem::path& folder, int kilobytes, const std::function<void()>& work) {
  const std::string size = "size=" + std::to_string(kilobytes) + "k";
  std::filesystem::create_directories(folder);
  runInProcess([&] { return beginOwnMounts() && mount("none", folder.c_str(), "tmpfs", 0, size.c_str()) == 0; }, work);
}

void runAsOrdinaryUser(const std::function<void()>& work) { runInProcess(giveUpPrivileges, work); }

}  // namespace platform::sqlserver
