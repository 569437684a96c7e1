#include "platform/files/pagememory.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <new>

namespace platform {
namespace {

constexpr std::size_t largePage = 2 << 20;
std::size_t roundUp(std::size_t bytes, std::size_t unit) { return (bytes + unit - 1) / unit * unit; }
std::size_t wholePages(std::size_t bytes) {
  static const std::size_t page = std::size_t(sysconf(_SC_PAGESIZE));
  return roundUp(bytes, page);
}

class Pages : public std::pmr::memory_resource {
 protected:
  void do_deallocate(void* start, std::size_t bytes, std::size_t) override { munmap(start, wholePages(bytes)); }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

class MemoryPages : public Pages {
  // Whoever gives back many pages usually wants as many again soon, and the system takes long to clear them. So they stay at hand; when
  // memory is short the system takes them all the same.
  std::unordered_multimap<std::size_t, void*> spare_;  // by size
  std::size_t spareSize_ = 0;

  void do_deallocate(void* start, std::size_t bytes, std::size_t alignment) override {
    constexpr std::size_t mostSpare = std::size_t(1) << 30;
    const std::size_t size = wholePages(bytes);
    if (size < largePage || spareSize_ + size > mostSpare || madvise(start, size, MADV_FREE) != 0)
      return Pages::do_deallocate(start, bytes, alignment);
    spare_.emplace(size, start);
    spareSize_ += size;
  }

  void* do_allocate(std::size_t bytes, std::size_t) override {
    if (const auto found = spare_.find(wholePages(bytes)); found != spare_.end()) {
      void* const start = found->second;
      spareSize_ -= found->first;
      spare_.erase(found);
      return start;
    }
    // Large pages begin at multiples of their size: take more than is needed and give back both ends.
    const std::size_t size = wholePages(bytes), spare = size >= largePage ? largePage : 0;
    void* start = mmap(nullptr, size + spare, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (start == MAP_FAILED) throw std::bad_alloc();
    if (spare == 0) return start;
    char* const from = static_cast<char*>(start);
    char* const aligned = reinterpret_cast<char*>(roundUp(reinterpret_cast<std::uintptr_t>(start), largePage));
    if (aligned != from) munmap(from, std::size_t(aligned - from));
    if (aligned != from + spare) munmap(aligned + size, std::size_t(from + spare - aligned));
    madvise(aligned, size, MADV_HUGEPAGE);
    return aligned;
  }
};

class FilePages : public Pages {
  void* do_allocate(std::size_t bytes, std::size_t) override {
    const std::size_t size = wholePages(bytes);
    const int file = newFile(size);
    void* const start = mmap(nullptr, size, PROT_READ | PROT_WRITE, file < 0 ? MAP_PRIVATE | MAP_ANONYMOUS : MAP_SHARED, file, 0);
    if (file >= 0) close(file);
    if (start == MAP_FAILED) throw std::bad_alloc();
    return start;
  }

  static int newFile(std::size_t size) {  // -1: there is no room for it
    std::error_code ignored;
    std::string name = (std::filesystem::temp_directory_path(ignored) / "vantile-XXXXXX").string();
    const int file = mkostemp(name.data(), O_CLOEXEC);
    if (file < 0) return -1;
    unlink(name.c_str());
    // The room on disk is taken now: a full disk must be an answer here, not a signal at some later write.
    if (posix_fallocate(file, 0, off_t(size)) == 0) return file;
    close(file);
    return -1;
  }
};

}  // namespace

std::pmr::memory_resource& pageMemory(bool onDisk) {
  static MemoryPages memory;
  static FilePages disk;
  return onDisk ? static_cast<Pages&>(disk) : memory;
}

}  // namespace platform
