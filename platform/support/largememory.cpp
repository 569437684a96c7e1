#include "platform/support/largememory.h"

#include <sys/mman.h>

#include <cstdint>

namespace platform {

void preferLargePages(const void* block, std::size_t size) {
  constexpr std::uintptr_t largePageSize = 2 << 20;
  const std::uintptr_t start = reinterpret_cast<std::uintptr_t>(block);
  const std::uintptr_t first = (start + largePageSize - 1) / largePageSize * largePageSize;
  const std::uintptr_t end = (start + size) / largePageSize * largePageSize;
  if (first < end) madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}

}  // namespace platform
