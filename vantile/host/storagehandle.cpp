// The exported KQStg functions, with which an application creates, opens and fills storages.
#include "vantile/host/storagehandle.h"

#include <cstdio>
#include <utility>

#include "platform/files/file.h"
#include "platform/files/paths.h"

namespace {

int32_t makeRootHandle(std::optional<vn::StoredFile> file, VnStorage*& handle) {
  handle = file ? new VnStorage{file->root(), file} : nullptr;
  return handle ? KQSTG_OK : KQSTG_FAILED;
}

int32_t makeTemporaryRootHandle(VnStorage*& handle) {
  const auto name = platform::createTemporaryFile("vne");
  const int32_t result = makeRootHandle(name ? vn::StoredFile::create(*name, vn::StoredFile::single) : std::nullopt, handle);
  if (handle) handle->temporaryName = *name;
  return result;
}

}  // namespace

int32_t KQStgCreateDocfile(const char* file, VnParam, VnParam, VnStorage** made) {
  if (!made) return KQSTG_BADARGUMENT;
  return file ? makeRootHandle(vn::StoredFile::create(file, vn::StoredFile::single), *made) : makeTemporaryRootHandle(*made);
}

int32_t KQStgOpenStorage(const char* file, VnParam, VnParam, VnParam, VnParam, VnStorage** opened) {
  if (opened) *opened = nullptr;
  if (!file || !opened) return KQSTG_BADARGUMENT;
  return makeRootHandle(vn::StoredFile::open(file), *opened);
}

int32_t KQStgPart(VnStorage* storage, const char* name, int create, VnStorage** part) {
  if (part) *part = nullptr;
  if (!storage || !name || !part) return KQSTG_BADARGUMENT;

  // The name may point into the stream that the new storage replaces.
  const std::string ownName = name;
  if (create) storage->storage->createStorage(ownName);
  auto child = storage->storage->sharedStorage(ownName);
  if (!child) return KQSTG_NOTFOUND;

  *part = new VnStorage{std::move(child)};
  return KQSTG_OK;
}

int32_t KQStgWrite(VnStorage* storage, const char* stream, const void* bytes, uint32_t size) {
  if (!storage || !stream || (!bytes && size > 0)) return KQSTG_BADARGUMENT;

  // The bytes are copied first, because they may be those of the stream that is replaced.
  storage->storage->add({.name = stream, .bytes = std::string(std::string_view(static_cast<const char*>(bytes), size))});
  return KQSTG_OK;
}

int32_t KQStgRead(VnStorage* storage, const char* stream, const void** bytes, uint32_t* size) {
  if (!storage || !stream || !bytes || !size) return KQSTG_BADARGUMENT;

  const std::string* const found = storage->storage->stream(stream);
  if (!found) return KQSTG_NOTFOUND;
  if (!std::in_range<uint32_t>(found->size())) return KQSTG_FAILED;

  *bytes = found->data();
  *size = uint32_t(found->size());
  return KQSTG_OK;
}

int32_t KQStgCopyTo(VnStorage* from, VnStorage* to) {
  if (!from || !to) return KQSTG_BADARGUMENT;
  return from->storage->copyTo(*to->storage) ? KQSTG_OK : KQSTG_FAILED;
}

int32_t KQStgCommit(VnStorage* root) {
  if (!root) return KQSTG_BADARGUMENT;
  return root->file && root->file->commit() ? KQSTG_OK : KQSTG_FAILED;
}

void KQStgRelease(VnStorage* storage) {
  if (storage && !storage->temporaryName.empty()) std::remove(platform::toPath(storage->temporaryName).c_str());
  delete storage;
}
