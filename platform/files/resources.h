#pragma once
// What the build puts into a library: the files of resources/<library>.

#include <span>
#include <string_view>

namespace platform {

struct Resource {
  std::string_view path;  // "bitmap/61.png"
  const char *begin, *end;
};
class ResourceTable {  // makes the files known for as long as the library is loaded
 public:
  ResourceTable(std::string_view library, std::span<const Resource> files);
  ~ResourceTable();
  ResourceTable(const ResourceTable&) = delete;
};

}  // namespace platform
