#pragma once
// Registers the files that the build embeds in a library, which are those under resources/<library>/. Only code that the build generates
// uses this header; all other code reads resources through Library.
//
// The file strings.txt holds the library's texts in UTF-8. Each line is an id, one blank and the text, in which \n, \r, \t and \\ are
// escape sequences. Lines that do not begin with a number are ignored.

#include <span>
#include <string_view>

namespace platform {

struct Resource {
  // The path within the library's resource folder, for example "bitmap/61.png".
  std::string_view path;

  const char* begin;
  const char* end;
};

// Makes a library's resources available for the lifetime of this object. Nothing is copied, so both arguments must live as long.
class ResourceTable {
 public:
  ResourceTable(std::string_view library, std::span<const Resource> files);
  ~ResourceTable();
  ResourceTable(const ResourceTable&) = delete;

 private:
  std::string_view library_;
};

}  // namespace platform
