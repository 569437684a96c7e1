#pragma once
// Reads and writes whole files. File names are given in the active code page, in the form that toPath accepts.

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// Returns the contents of a file, or nullopt if it cannot be read.
std::optional<std::string> readFile(std::string_view name);

// Does the same for a path, which may contain characters that the code page lacks.
std::optional<std::string> readFileAtPath(const std::filesystem::path& path);

// Differs after a file has been changed or replaced.
struct FileVersion {
  std::uint64_t inode = 0;
  std::int64_t size = 0;
  std::int64_t modifiedSeconds = 0;
  std::int64_t modifiedNanoseconds = 0;

  bool operator==(const FileVersion&) const = default;
};

// Returns nullopt unless this is a regular file.
std::optional<FileVersion> fileVersion(std::string_view name);
std::optional<FileVersion> fileVersionAtPath(const std::filesystem::path& path);

// Creates an empty file whose name begins with `prefix` in the folder for temporary files, and returns its name. The caller removes it.
std::optional<std::string> createTemporaryFile(std::string_view prefix);

// Creates or replaces a file atomically. The bytes go to a temporary file, and the target is not touched before commit(). A writer that
// fails or is destroyed without a commit leaves nothing behind. After one failure all later calls fail too, so it is enough to check the
// result of commit().
class FileWriter {
 public:
  // A replaced file keeps its permissions, and its owner and group where the user may set them. A symbolic link is followed. The writer
  // fails if `name` is a folder or a device.
  explicit FileWriter(std::string_view name);

  ~FileWriter();
  FileWriter(const FileWriter&) = delete;

  // Returns false after a failure or a commit.
  explicit operator bool() const { return file_ != nullptr; }

  // Appends the bytes. Returns false if this or an earlier call has failed.
  bool write(std::string_view bytes);

  // Returns true if the target now holds exactly the bytes that were written. A write-protected file is not replaced.
  bool commit();

  // Like commit(), but an existing file is not replaced. If "list.pdf" exists, the new file becomes "list 2.pdf", and so on.
  bool commitUnderFreeName();

  // Returns the file being written. After commitUnderFreeName it is the name that was chosen.
  const std::filesystem::path& target() const { return target_; }

 private:
  void openTemporaryFile();
  bool flushToDisk();

  // Gives the temporary file an additional name. This fails with errno EEXIST if the name is taken.
  bool linkTo(const char* name) const;

  // Closes and removes the temporary file. fail() does the same and returns false.
  void close();
  bool fail();

  std::filesystem::path target_;

  // The name of the temporary file. It is empty as long as that file is anonymous.
  std::filesystem::path temporary_;

  std::FILE* file_ = nullptr;
};

}  // namespace platform
