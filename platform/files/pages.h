#pragma once

#include <memory_resource>

namespace platform {

std::pmr::memory_resource& pages(
    bool onDisk = false);  // whole pages for pools of rows: memory, in large pages where there are any, or a nameless file

}  // namespace platform
