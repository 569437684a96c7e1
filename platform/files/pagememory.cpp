#include "platform/files/pagememory.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <list>
#include <new>
#include <string>
#include <string_view>
#include <system_error>
#include <unordered_map>

namespace platform {
namespace {

constexpr std::size_t hugePageSize = std::size_t(2) << 20;
constexpr int noFile = -1;

std::size_t roundUp(std::size_t value, std::size_t unit) { return (value + unit - 1) / unit * unit; }

std::size_t roundUpToPages(std::size_t bytes) {
  static const auto pageSize = std::size_t(sysconf(_SC_PAGESIZE));
  return roundUp(bytes, pageSize);
}

// Maps the file, or anonymous memory for noFile. The file may be closed afterwards, since the mapping keeps it alive.
char* mapPages(std::size_t size, int file = noFile) {
  void* const start = mmap(nullptr, size, PROT_READ | PROT_WRITE, file == noFile ? MAP_PRIVATE | MAP_ANONYMOUS : MAP_SHARED, file, 0);
  if (start == MAP_FAILED) throw std::bad_alloc();
  return static_cast<char*>(start);
}

// Huge pages must be aligned to their size. So this maps one more than needed and unmaps the surplus at both ends.
char* mapHugePages(std::size_t size) {
  char* const mapping = mapPages(size + hugePageSize);
  const auto address = reinterpret_cast<std::uintptr_t>(mapping);
  const std::size_t surplusBefore = roundUp(address, hugePageSize) - address;
  char* const block = mapping + surplusBefore;

  if (surplusBefore > 0) munmap(mapping, surplusBefore);
  munmap(block + size, hugePageSize - surplusBefore);
  madvise(block, size, MADV_HUGEPAGE);
  return block;
}

// Returns the descriptor of a new file that has this size and no name, or noFile.
int createBackingFile(std::size_t size) {
  std::error_code ignored;
  std::string name = (std::filesystem::temp_directory_path(ignored) / "vantile-XXXXXX").string();
  const int file = mkostemp(name.data(), O_CLOEXEC);
  if (file < 0) return noFile;
  unlink(name.c_str());

  // The disk space is reserved now. Otherwise a full disk would raise SIGBUS at some later write to the mapping.
  if (posix_fallocate(file, 0, off_t(size)) == 0) return file;
  close(file);
  return noFile;
}

class MappedPages : public std::pmr::memory_resource {
 protected:
  void do_deallocate(void* block, std::size_t bytes, std::size_t /*alignment*/) override { munmap(block, roundUpToPages(bytes)); }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

// Large blocks are cached when they are freed: a retrieve that frees its rows usually needs as many again, and the system is slow to
// provide new pages. MADV_FREE lets the system reclaim the pages of a cached block if memory runs short. They cost some time when they are
// used again, though, so the first blocks are cached without it.
class MemoryPages : public MappedPages {
  struct CachedBlock {
    void* start;
    bool isReclaimable;
  };

  void* do_allocate(std::size_t bytes, std::size_t /*alignment*/) override {
    const std::size_t size = roundUpToPages(bytes);
    const auto cached = cachedBlocksBySize_.find(size);
    if (cached == cachedBlocksBySize_.end()) return size >= hugePageSize ? mapHugePages(size) : mapPages(size);

    const CachedBlock block = cached->second;
    cachedBlocksBySize_.erase(cached);
    cachedBytes(block.isReclaimable) -= size;
    return block.start;
  }

  void do_deallocate(void* start, std::size_t bytes, std::size_t alignment) override {
    constexpr std::size_t minCachedSize = std::size_t(128) << 10;
    constexpr std::size_t maxUnreclaimableBytes = std::size_t(64) << 20;
    constexpr std::size_t maxReclaimableBytes = std::size_t(1) << 30;

    const std::size_t size = roundUpToPages(bytes);
    const bool isReclaimable = unreclaimableBytes_ + size > maxUnreclaimableBytes;
    const bool isWorthCaching = size >= minCachedSize && (!isReclaimable || reclaimableBytes_ + size <= maxReclaimableBytes);
    if (!isWorthCaching || (isReclaimable && madvise(start, size, MADV_FREE) != 0))
      return MappedPages::do_deallocate(start, bytes, alignment);

    cachedBlocksBySize_.emplace(size, CachedBlock{start, isReclaimable});
    cachedBytes(isReclaimable) += size;
  }

  std::size_t& cachedBytes(bool isReclaimable) { return isReclaimable ? reclaimableBytes_ : unreclaimableBytes_; }

  std::unordered_multimap<std::size_t, CachedBlock> cachedBlocksBySize_;
  std::size_t reclaimableBytes_ = 0;
  std::size_t unreclaimableBytes_ = 0;
};

class BackingFile {
 public:
  explicit BackingFile(std::size_t size) : descriptor_(createBackingFile(size)) {}
  ~BackingFile() {
    if (descriptor_ != noFile) close(descriptor_);
  }
  BackingFile(const BackingFile&) = delete;
  int descriptor() const { return descriptor_; }

 private:
  const int descriptor_;
};

// A block that is mapped from its own file, or from main memory if the disk is full. The mapping outlives this object.
struct OpenBlock {
  explicit OpenBlock(std::size_t size) : size(size), file(size), start(mapPages(size, file.descriptor())) {}

  const std::size_t size;
  const BackingFile file;
  char* const start;
};

// The files of the latest blocks stay open for `write`. A pool that holds pieces of different sizes fills several blocks by turns.
class DiskPages : public MappedPages {
 public:
  void write(std::string_view bytes, char* destination) const {
    const auto isInside = [&](const OpenBlock& block) { return destination >= block.start && destination < block.start + block.size; };
    const auto block = std::ranges::find_if(latestBlocks_, isInside);
    const bool isWritten = block != latestBlocks_.end() && pwrite(block->file.descriptor(), bytes.data(), bytes.size(),
                                                                  destination - block->start) == ssize_t(bytes.size());
    if (!isWritten) std::ranges::copy(bytes, destination);
  }

 private:
  void* do_allocate(std::size_t bytes, std::size_t /*alignment*/) override {
    constexpr std::size_t maxOpenFiles = 16;
    if (latestBlocks_.size() == maxOpenFiles) latestBlocks_.pop_front();
    return latestBlocks_.emplace_back(roundUpToPages(bytes)).start;
  }

  void do_deallocate(void* block, std::size_t bytes, std::size_t alignment) override {
    latestBlocks_.remove_if([&](const OpenBlock& open) { return open.start == block; });
    MappedPages::do_deallocate(block, bytes, alignment);
  }

  std::list<OpenBlock> latestBlocks_;
};

// It is never destroyed, because static objects of an application may free their rows after the static objects of this library are gone.
DiskPages& diskPages() {
  static DiskPages& resource = *new DiskPages;
  return resource;
}

}  // namespace

std::pmr::memory_resource& pageMemory() {
  static MemoryPages resource;
  return resource;
}

std::pmr::memory_resource* memoryForArray(std::size_t count) {
  constexpr std::size_t manyElements = 50000;
  return count > manyElements ? &pageMemory() : std::pmr::get_default_resource();
}

std::pmr::memory_resource& diskPageMemory() { return diskPages(); }

void writeToDiskPages(std::string_view bytes, char* destination) { diskPages().write(bytes, destination); }

void requestHugePages(const void* block, std::size_t bytes) {
  if (bytes < hugePageSize) return;

  // The system aligns large blocks to huge pages, and the heap puts a header in front of them.
  const auto address = reinterpret_cast<std::uintptr_t>(block);
  const std::uintptr_t start = address - address % roundUpToPages(1);
  madvise(reinterpret_cast<void*>(start), roundUpToPages(address + bytes - start), MADV_HUGEPAGE);
}

}  // namespace platform
