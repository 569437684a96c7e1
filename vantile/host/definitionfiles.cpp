// The exported functions that save and load definitions and the contents of their OLE objects.
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "include/kqvne80.h"
#include "vantile/host/storagehandle.h"
#include "vantile/host/withvantile.h"
#include "vantile/storage/definitions.h"
#include "vantile/storage/file.h"
#include "vantile/storage/image/image.h"

using namespace vn;

namespace {

VnVantile* releaseAsHandle(std::unique_ptr<VnInstance> vantile) { return reinterpret_cast<VnVantile*>(vantile.release()); }

VnInstance& instanceOfHandle(VnVantile* vantile) { return *reinterpret_cast<VnInstance*>(vantile); }

// Opens a storage file, calls `put(Storage&, VnInstance&)`, and commits the file if that returns true.
template <class Put>
int addToDefinitionFile(const char* name, VnWindow window, Put put) {
  if (!name) return VNE_BADARGUMENT;

  return withVantile(window, [&](VnInstance& vantile) -> int {
    auto file = StoredFile::open(name);
    return file && put(*file->root(), vantile) && file->commit() ? VN_OK : VNE_STORAGE;
  });
}

}  // namespace

VnVantile* vnLoadMemory(const void* image, uint32_t size) {
  return image ? releaseAsHandle(readImage({static_cast<const char*>(image), size}, nullptr)) : nullptr;
}

VnVantile* vnLoadLibrary(const char* const* libraries, int count, const char* entry, void* host) {
  if (!libraries || count <= 0 || !entry || std::count(libraries, libraries + count, nullptr) > 0) return nullptr;

  const std::vector<std::string> names(libraries, libraries + count);
  return releaseAsHandle(loadEntry(names, entry, static_cast<vm::HostContext*>(host)));
}

VnVantile* vnLoadStorage(VnStorage* storage, void* host) {
  if (!storage) return nullptr;

  const std::shared_ptr<Storage> root = storage->storage;
  return releaseAsHandle(takeDefinition(root, static_cast<vm::HostContext*>(host)));
}

VnVantile* vnLoadFile(const char* file, void* host) {
  const auto opened = file ? StoredFile::open(file) : std::nullopt;
  auto vantile = opened ? takeDefinition(opened->root(), static_cast<vm::HostContext*>(host)) : nullptr;
  if (vantile) vantile->loadedName = file;
  return releaseAsHandle(std::move(vantile));
}

VnVantile* vnLoadVN(VnVantile* parent, const char* name) {
  return parent && name ? releaseAsHandle(loadStored(instanceOfHandle(parent), name)) : nullptr;
}

int vnSaveLibrary(VnVantile* vantile, const char* library, const char* entry) {
  return vantile && library && entry && saveEntry(instanceOfHandle(vantile), library, entry);
}

int vnSaveWindow(VnWindow window, const char* library, const char* entry) {
  if (!library || !entry) return 0;
  const int result = withVantile(window, [&](VnInstance& vantile) {
    const auto definition = copyOfDefinition(vantile);
    return int(definition && saveEntry(*definition, library, entry));
  });
  return int(result == VN_DONE);
}

int vnSaveFile(const char* file, const char* syntax, VnVantile* vantile, VnParam, VnParam) {
  auto created = file && syntax && vantile ? StoredFile::create(file, StoredFile::compound) : std::nullopt;
  if (!created) return 0;

  created->root()->createStorage(oleStorageName);
  putDefinition(*created->root(), syntax, instanceOfHandle(vantile));
  return created->commit();
}

int vnSaveStorage(VnStorage* storage, const char* syntax, VnVantile* vantile, VnParam, VnParam) {
  if (!storage || !syntax || !vantile) return 0;

  putDefinition(*storage->storage, syntax, instanceOfHandle(vantile));
  return 1;
}

int vnSaveObjects(const char* file, VnWindow window) { return addToDefinitionFile(file, window, putNestedDefinitions); }

int vnSaveOle(const char* file, VnWindow window) {
  return addToDefinitionFile(file, window, [](Storage& root, const VnInstance& vantile) { return putOleBytes(root, vantile); });
}

void vnLoadDataOle(const char* file, VnVantile* vantile) {
  const auto opened = file && vantile ? StoredFile::open(file) : std::nullopt;
  if (const Storage* oleStorage = opened ? opened->root()->storage(oleStorageName) : nullptr)
    takeOleBytes(*oleStorage, instanceOfHandle(vantile));
}
