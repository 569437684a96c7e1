#pragma once
// Whole pages for pools of rows.

#include <memory_resource>

namespace platform {

// Memory, in large pages where there are any, or a nameless file; memory again when the disk is full. Each block costs a call of the
// system: ask for many pages at once.
std::pmr::memory_resource& pageMemory(bool onDisk = false);

}  // namespace platform
