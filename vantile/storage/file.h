#pragma once
// A storage that belongs to a file. The file is either a compound file or has the engine's own single-file form (single.h). It is read
// completely when it is opened, and nothing reaches the disk before commit().

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/file.h"
#include "platform/storage/storage.h"

namespace vn {

using platform::Storage;

class StoredFile {
 public:
  enum Form { compound, single };

  // Opens a file of either form. Returns nullopt if it is missing, damaged or no storage.
  static std::optional<StoredFile> open(std::string_view name);

  // Returns an empty storage that commit() will write under `name`, or nullopt if no file can be written there.
  static std::optional<StoredFile> create(std::string_view name, Form form);

  // The pointer is never null, and the storage may outlive this object.
  const std::shared_ptr<Storage>& root() const { return root_; }

  // Replaces the file by the present contents of the storage, in the form that it had. Returns false, and leaves the file as it was, if
  // it cannot be written or if somebody else has changed it since it was opened or last committed.
  bool commit();

 private:
  StoredFile(std::string_view name, Form form, Storage root);

  std::string name_;
  Form form_;
  std::shared_ptr<Storage> root_;

  // The file as it was read or written last. This is nullopt while a created file has not been committed.
  std::optional<platform::FileVersion> version_;
};

}  // namespace vn
