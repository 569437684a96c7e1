#pragma once
// Libraries of named entries, such as definitions. A library is a folder, an entry a file in it, so that people can edit and compare them.
// Case does not count in names.

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vm {

class EntryLibrary {  // platform::Library is another thing: code with its resources
 public:
  static std::optional<EntryLibrary> open(std::string_view name, bool write = false);  // write: only when entries can be written
  bool contains(std::string_view entry) const;
  std::optional<std::string> read(std::string_view entry) const;
  bool write(std::string_view entry, std::string_view bytes);  // the whole entry; the old one stays when it fails
  std::vector<std::string> entryNames() const;

 private:
  explicit EntryLibrary(std::filesystem::path folder) : folder_(std::move(folder)) {}
  std::filesystem::path folder_;
};
std::optional<EntryLibrary> findLibraryWithEntry(std::span<const std::string> libraries,
                                                 std::string_view entry);  // the first library that has it

}  // namespace vm
