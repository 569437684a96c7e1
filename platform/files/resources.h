#pragma once
// What the build puts into a library: the files of resources/<library>.
//
// `strings.txt` is UTF-8. A line is a number, one blank and a text. In the text \n is a line feed, \r a carriage return, \t a tab and \\ a
// backslash. Lines that do not begin with a number say nothing.

#include <span>
#include <string_view>

namespace platform {

struct Resource {
  std::string_view path;  // "bitmap/61.png"
  const char *begin, *end;
};
class ResourceTable {  // makes the files known for as long as the library is loaded
  std::string_view library_;

 public:
  ResourceTable(std::string_view library, std::span<const Resource> files);
  ~ResourceTable();
  ResourceTable(const ResourceTable&) = delete;
};

}  // namespace platform
