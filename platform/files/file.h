#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

std::optional<std::string> readFile(std::string_view name);  // the whole contents; nothing when it cannot be read
class FileWriter {                                           // the target stays as it was until commit
 public:
  explicit FileWriter(std::string_view name);  // existing file is replaced
  explicit operator bool() const;              // false from the first failure on
  bool write(std::string_view bytes);
  bool commit();  // true: the target now holds exactly what was written
};

}  // namespace platform
