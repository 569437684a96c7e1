#pragma once
// What the exported handle VnStorage points to. Copy `storage` before calling foreign code, which may release the handle.

#include <memory>
#include <optional>
#include <string>

#include "include/kqvne80.h"
#include "vantile/storage/file.h"

struct VnStorage {
  // This pointer is never null.
  std::shared_ptr<vn::Storage> storage;

  // Only a root has a file.
  std::optional<vn::StoredFile> file{};

  // The name of the file if it is removed with the handle. Otherwise it is empty.
  std::string temporaryName{};
};
