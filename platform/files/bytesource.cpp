#include "platform/files/bytesource.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>

#include "platform/files/pagememory.h"
#include "platform/files/paths.h"

namespace platform {

std::optional<std::string> ByteSource::read(std::uint64_t offset, std::uint64_t count) const {
  if (!contains(offset, count)) return std::nullopt;

  std::string bytes;
  reserveWithHugePages(bytes, count);
  bytes.resize(count);
  if (!copy(offset, bytes)) return std::nullopt;
  return bytes;
}

bool MemorySource::copy(std::uint64_t offset, std::span<char> target) const {
  bytes_.copy(target.data(), target.size(), offset);
  return true;
}

// Without O_NONBLOCK, opening a named pipe would wait for a writer.
FileSource::FileSource(std::string_view name) : descriptor_(open(toPath(name).c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {
  struct stat status;
  if (descriptor_ >= 0 && fstat(descriptor_, &status) == 0 && S_ISREG(status.st_mode)) size_ = std::uint64_t(status.st_size);
}

FileSource::~FileSource() {
  if (descriptor_ >= 0) close(descriptor_);
}

bool FileSource::copy(std::uint64_t offset, std::span<char> target) const {
  while (!target.empty()) {
    const ssize_t count = pread(descriptor_, target.data(), target.size(), off_t(offset));
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;

    offset += std::uint64_t(count);
    target = target.subspan(std::size_t(count));
  }
  return true;
}

}  // namespace platform
