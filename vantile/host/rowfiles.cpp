// The exported functions that save rows into files and storages, load them, and copy them.
#include <filesystem>
#include <memory>
#include <string_view>
#include <system_error>
#include <utility>

#include "include/kqvne80.h"
#include "platform/files/paths.h"
#include "vantile/host/storagehandle.h"
#include "vantile/host/withvantile.h"
#include "vantile/storage/definitions.h"
#include "vantile/storage/file.h"
#include "vantile/storage/savedrows.h"

using namespace vn;

namespace {

int storageResult(bool succeeded) { return succeeded ? VN_OK : VNE_STORAGE; }

bool isMissingFile(const char* name) {
  std::error_code ignored;
  return std::filesystem::status(platform::toPath(name), ignored).type() == std::filesystem::file_type::not_found;
}

bool commitEmptyDataSet(StoredFile& file) {
  putEmptyDataSet(*file.root());
  file.root()->createStorage(oleStorageName);
  return file.commit();
}

void copyStorageIfPresent(const Storage& from, Storage& into, std::string_view name) {
  const Storage* const original = from.storage(name);
  Storage copy;
  if (original && original->copyTo(copy)) into.createStorage(name) = std::move(copy);
}

}  // namespace

int vnSaveData(const char* file, VnWindow window) {
  if (!file) return VNE_BADARGUMENT;
  if (!window) {
    auto stored = StoredFile::open(file);
    return storageResult(stored && commitEmptyDataSet(*stored));
  }

  return withVantile(window, [&](VnInstance& vantile) {
    auto stored = StoredFile::open(file);
    return storageResult(stored && putRows(*stored->root(), vantile, RowState::dropped) && stored->commit());
  });
}

int vnSaveDataStorage(VnStorage* storage, VnWindow window) {
  if (!storage) return VNE_BADARGUMENT;
  const std::shared_ptr<Storage> target = storage->storage;
  if (!window) {
    putEmptyDataSet(*target);
    return VN_OK;
  }
  return withVantile(window, [&](VnInstance& vantile) { return storageResult(putPrimaryRows(*target, vantile)); });
}

int vnLoadData(const char* file, VnWindow window) {
  if (!file) return VNE_BADARGUMENT;
  return withVantile(window, [&](VnInstance& vantile) {
    const auto stored = StoredFile::open(file);
    return storageResult(stored ? takeRows(stored->root(), vantile, RowState::dropped) : isMissingFile(file));
  });
}

int vnLoadDataStorage(VnStorage* storage, VnWindow window, int withState) {
  if (!storage) return VNE_BADARGUMENT;
  const RowState state = withState ? RowState::kept : RowState::dropped;
  return withVantile(window, [&](VnInstance& vantile) { return storageResult(takeRows(storage->storage, vantile, state)); });
}

int vnSaveDataCopy(const char* target, const char* source, VnParam, VnParam) {
  if (!target || !source) return VNE_BADARGUMENT;
  auto targetFile = StoredFile::open(target);
  if (!targetFile) return VNE_STORAGE;

  const auto sourceFile = StoredFile::open(source);
  if (sourceFile && copyPrimaryRows(*sourceFile->root(), *targetFile->root())) return storageResult(targetFile->commit());

  commitEmptyDataSet(*targetFile);
  return VNE_STORAGE;
}

int vnSaveDataCopyStorage(VnStorage* target, VnStorage* source, VnParam, VnParam) {
  if (!target || !source) return VNE_BADARGUMENT;
  if (!copyPrimaryRows(*source->storage, *target->storage)) {
    putEmptyDataSet(*target->storage);
    return VNE_STORAGE;
  }

  for (const std::string_view name : {nestedStorageName, oleStorageName}) copyStorageIfPresent(*source->storage, *target->storage, name);
  return VN_OK;
}
