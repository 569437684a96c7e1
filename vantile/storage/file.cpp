#include "vantile/storage/file.h"

#include <utility>

#include "platform/files/bytesource.h"
#include "platform/files/file.h"
#include "platform/files/paths.h"
#include "platform/storage/compound.h"
#include "vantile/storage/single.h"

namespace vn {

namespace {

std::optional<Storage> readSingleFile(const platform::ByteSource& file) {
  const auto bytes = file.readAll();
  return bytes ? readSingle(*bytes) : std::nullopt;
}

}  // namespace

StoredFile::StoredFile(std::string_view name, Form form, Storage root)
    : name_(name), form_(form), root_(std::make_shared<Storage>(std::move(root))) {}

std::optional<StoredFile> StoredFile::open(std::string_view name) {
  // The version is taken first, so that a change during the read makes the commit fail.
  const auto version = platform::fileVersion(name);
  if (!version) return std::nullopt;

  const platform::FileSource source(name);
  const Form form = platform::isCompound(source) ? compound : single;
  auto root = form == compound ? platform::readCompound(source) : readSingleFile(source);
  if (!root) return std::nullopt;

  StoredFile file(name, form, std::move(*root));
  file.version_ = version;
  return file;
}

std::optional<StoredFile> StoredFile::create(std::string_view name, Form form) {
  if (name.empty() || !platform::FileWriter(name)) return std::nullopt;
  return StoredFile(name, form, {});
}

bool StoredFile::commit() {
  platform::FileWriter writer(name_);
  const auto write = [&](std::string_view bytes) { writer.write(bytes); };

  // The root is named without the folders, so that a file that is passed on does not reveal them.
  const std::string rootName = platform::fromPath(platform::toPath(name_).filename());
  const bool isComplete = form_ == compound ? platform::writeCompound(*root_, write) : writeSingle(*root_, rootName, RootKind::file, write);
  const bool isChangedByOthers = version_ && version_ != platform::fileVersion(name_);
  if (!isComplete || isChangedByOthers || !writer.commit()) return false;

  version_ = platform::fileVersion(name_);
  return true;
}

}  // namespace vn
