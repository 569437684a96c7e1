#pragma once
// Memory resources that map whole pages directly from the operating system. They are meant as the upstream of pools that hold many rows.
// Each allocation costs a system call, so ask for large blocks.

#include <cstddef>
#include <memory_resource>
#include <string>

namespace platform {

// Allocates main memory, in huge pages where the system offers them.
std::pmr::memory_resource& pageMemory();

// Backs each block with an anonymous temporary file, so that it needs no swap space. If the disk is full, main memory is used instead.
std::pmr::memory_resource& diskPageMemory();

// Reserves capacity in a string that is about to be filled. A large block gets huge pages, which saves most of its page faults.
void reserveWithHugePages(std::string& bytes, std::size_t capacity);

}  // namespace platform
