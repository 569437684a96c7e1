#pragma once
// Libraries of named entries, such as definitions and pictures. A library is a folder and each entry is a file in it, so that users can
// edit and compare entries with ordinary tools. Names of libraries and entries are not case-sensitive. (platform::Library is something
// else: a shared library with its resources.)

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

namespace vm {

class EntryLibrary {
 public:
  enum class Access { read, readWrite };

  // Returns nullopt if the folder does not exist or does not permit the access.
  static std::optional<EntryLibrary> open(std::string_view path, Access access = Access::read);

  // A name that could lead out of the folder, or that begins with a period, never names an entry.
  bool contains(std::string_view entry) const;

  // Returns the name of the file that holds the entry, or nullopt if the entry does not exist.
  std::optional<std::string> fileOf(std::string_view entry) const;

  // Returns nullopt if the entry does not exist or cannot be read.
  std::optional<std::string> read(std::string_view entry) const;

  // Creates or replaces an entry. If that fails, it returns false and the old contents remain.
  bool write(std::string_view entry, std::string_view bytes);

 private:
  explicit EntryLibrary(std::filesystem::path folder) : folder_(std::move(folder)) {}

  std::filesystem::path folder_;
};

// Returns the first of the libraries that contains the entry. Libraries that cannot be opened are skipped.
std::optional<EntryLibrary> findLibraryWithEntry(std::span<const std::string> libraries, std::string_view entry);

// Returns the name of a file on this machine, which is `name` itself or else an entry of the libraries, or an empty string.
std::string findFileOrEntry(std::string_view name, std::span<const std::string> libraries);

}  // namespace vm
