#pragma once
// Memory resources that map whole pages directly from the operating system. They are meant as the upstream of pools that hold many rows.
// Each allocation costs a system call, so ask for large blocks.

#include <cstddef>
#include <memory_resource>
#include <string_view>

namespace platform {

// Allocates main memory, in huge pages where the system offers them.
std::pmr::memory_resource& pageMemory();

// Returns `pageMemory` for an array of many elements, and the default resource for a small one.
std::pmr::memory_resource* memoryForArray(std::size_t count);

// Backs each block with an anonymous temporary file, so that it needs no swap space. If the disk is full, main memory is used instead.
std::pmr::memory_resource& diskPageMemory();

// Copies bytes into a block of `diskPageMemory`, which is much faster than storing them there, because that costs a fault for each page.
// Other memory is allowed too.
void writeToDiskPages(std::string_view bytes, char* destination);

// Asks for huge pages in a block that has not been written to. A block that is smaller than such a page stays as it is.
void requestHugePages(const void* block, std::size_t bytes);

// Reserves capacity in a string or vector that is about to be filled. A large block gets huge pages, which saves most of its page faults.
template <class Container>
void reserveWithHugePages(Container& container, std::size_t capacity) {
  container.reserve(capacity);
  requestHugePages(container.data(), capacity * sizeof(typename Container::value_type));
}

}  // namespace platform
