#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vm {

class EntryLibrary {  // platform::Library is another thing: code with its resources
 public:
  static std::optional<EntryLibrary> open(std::string_view name, bool write = false);
  bool has(std::string_view entry) const;
  std::optional<std::string> read(std::string_view entry) const;
  bool write(std::string_view entry, std::string_view bytes);
  std::vector<std::string> entries() const;
};
std::optional<std::string> findEntry(std::span<const std::string> libraries, std::string_view entry);  // the first library that has it

}  // namespace vm
