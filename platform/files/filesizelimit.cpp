// Makes a limit on the size of files (`ulimit -f`) an error like a full disk: the write that would exceed it fails with EFBIG.
#include <csignal>

namespace platform {
namespace {

// By default the system ends a program at such a write, together with everything that its user has typed. Any part of the libraries can
// write a file, so this is settled when they are loaded. A host that handles the signal itself keeps its handler, whenever it sets that.
[[maybe_unused]] const bool isFileSizeSignalSettled = [] {
  struct sigaction inherited {};
  if (sigaction(SIGXFSZ, nullptr, &inherited) == 0 && inherited.sa_handler == SIG_DFL) std::signal(SIGXFSZ, SIG_IGN);
  return true;
}();

}  // namespace
}  // namespace platform
