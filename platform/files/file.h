#pragma once
// Files read and written whole.

#include <cstdio>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

std::optional<std::string> readFile(std::string_view name);                    // nothing when it cannot be read
std::optional<std::string> readFileAtPath(const std::filesystem::path& path);  // a path may hold characters that the code page lacks

class FileWriter {  // the target stays as it was until commit; without one nothing is left behind
 public:
  explicit FileWriter(std::string_view name);  // an existing file is replaced
  ~FileWriter();
  FileWriter(const FileWriter&) = delete;
  explicit operator bool() const { return file_ != nullptr; }  // false from the first failure on
  bool write(std::string_view bytes);
  bool commit();               // true: the target now holds exactly what was written. Also false after any failed write
  bool commitUnderFreeName();  // as commit, but an existing file stays and this one takes the next free name: "list 2.pdf"

  // The file being written. After commitUnderFreeName it is the name that was chosen.
  const std::filesystem::path& target() const { return target_; }

 private:
  std::filesystem::path target_;
  std::filesystem::path temporary_;  // where the bytes lie until then; empty while they have no name
  std::FILE* file_ = nullptr;

  void open();
  bool complete();
  bool linkTo(const char* name) const;
  void close();
  bool fail();
};

}  // namespace platform
