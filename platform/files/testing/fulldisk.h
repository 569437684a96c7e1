#pragma once
// Lets a test see what happens when the disk is full.

#include <sys/resource.h>

namespace platform {

// For the lifetime of this object, every write that would make a file larger than `maxFileSize` bytes fails.
class ScopedFullDisk {
 public:
  explicit ScopedFullDisk(rlim_t maxFileSize) {
    getrlimit(RLIMIT_FSIZE, &previousLimit_);
    const rlimit limit{maxFileSize, previousLimit_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~ScopedFullDisk() { setrlimit(RLIMIT_FSIZE, &previousLimit_); }
  ScopedFullDisk(const ScopedFullDisk&) = delete;

 private:
  rlimit previousLimit_{};
};

}  // namespace platform
