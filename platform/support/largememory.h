#pragma once
// Memory that is filled once from start to end, such as a long text.

#include <cstddef>

namespace platform {

// Asks the system to provide a block of allocated memory in large pages, which takes a fraction of the time when it is first written to.
// This is only a hint: it changes nothing for small blocks, or where the system has no large pages.
void preferLargePages(const void* block, std::size_t size);

}  // namespace platform
