#include "vantile/storage/single.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "platform/files/bytes.h"

namespace vn {

namespace {

constexpr std::string_view singleHeaderText = "Vantile storage in a single file, written by the engine kqvne80.\n";
static_assert(singleHeaderText.size() == 65);

enum class RecordType : std::uint32_t { storage = 1, stream = 2, memoryRoot = 3, endMarker = 0xE100F17E };

bool fitsSingleForm(const Storage& storage, int depth) {
  return depth <= Storage::maxDepth && std::ranges::all_of(storage.elements(), [&](const Storage::Element& element) {
           return element.storage ? fitsSingleForm(*element.storage, depth + 1)
                                  : element.bytes.size() <= std::numeric_limits<std::uint32_t>::max();
         });
}

// `count` is the number of a storage's child storages or of a stream's bytes.
std::string recordStart(RecordType type, std::string_view name, std::size_t count) {
  std::string bytes;
  platform::ByteWriter out(bytes);
  out.put(type);
  out.put<std::uint32_t>(name.size() + 1);
  out.putBytes(name);
  out.put('\0');
  out.put<std::uint32_t>(count);
  return bytes;
}

void writeStorageRecord(const Storage& storage, RecordType type, std::string_view name, const platform::ByteSink& sink) {
  const auto isStorage = [](const Storage::Element& element) { return element.storage != nullptr; };
  sink(recordStart(type, name, std::size_t(std::ranges::count_if(storage.elements(), isStorage))));

  for (const Storage::Element& element : storage.elements()) {
    if (isStorage(element)) continue;
    sink(recordStart(RecordType::stream, element.name, element.bytes.size()));
    sink(element.bytes);
  }
  for (const Storage::Element& element : storage.elements())
    if (isStorage(element)) writeStorageRecord(*element.storage, RecordType::storage, element.name, sink);
}

// Consumes the type of the next record only if it is the expected one.
bool takeRecordType(platform::ByteReader& in, RecordType expected) {
  platform::ByteReader ahead = in;
  if (ahead.take<RecordType>() != expected) return false;
  in = ahead;
  return true;
}

// Fails the reader if the name is malformed or is already used in `parent`.
std::string_view takeRecordName(platform::ByteReader& in, const Storage& parent) {
  const std::string_view terminated = in.take(in.take<std::uint32_t>());
  const std::string_view name = terminated.substr(0, terminated.find('\0'));
  if (name.size() + 1 != terminated.size() || parent.contains(name)) in.fail();
  return name;
}

// Reads what follows the name in a storage record.
void takeStorageContents(platform::ByteReader& in, Storage& storage, int depth) {
  if (depth > Storage::maxDepth) in.fail();
  const auto childCount = in.take<std::uint32_t>();

  while (takeRecordType(in, RecordType::stream)) {
    std::string& stream = storage.createStream(takeRecordName(in, storage));
    stream = in.take(in.take<std::uint32_t>());
  }
  for (std::uint32_t i = 0; i < childCount && in; i++) {
    if (!takeRecordType(in, RecordType::storage)) return in.fail();
    takeStorageContents(in, storage.createStorage(takeRecordName(in, storage)), depth + 1);
  }
}

}  // namespace

bool writeSingle(const Storage& root, std::string_view name, RootKind kind, const platform::ByteSink& sink) {
  if (!fitsSingleForm(root, 0)) return false;

  const auto writeNumber = [&](auto number) {
    std::string bytes;
    platform::ByteWriter(bytes).put(std::uint32_t(number));
    sink(bytes);
  };
  writeNumber(singleHeaderText.size());
  sink(singleHeaderText);
  writeStorageRecord(root, kind == RootKind::file ? RecordType::storage : RecordType::memoryRoot, name, sink);
  writeNumber(RecordType::endMarker);
  return true;
}

std::optional<std::string> writeSingle(const Storage& root, std::string_view name, RootKind kind) {
  std::string block;
  if (!writeSingle(root, name, kind, [&](std::string_view bytes) { block += bytes; })) return std::nullopt;
  return block;
}

std::optional<Storage> readSingle(std::string_view bytes) {
  platform::ByteReader in(bytes);
  if (in.take(in.take<std::uint32_t>()) != singleHeaderText) return std::nullopt;
  if (!takeRecordType(in, RecordType::storage) && !takeRecordType(in, RecordType::memoryRoot)) return std::nullopt;

  Storage root;
  takeRecordName(in, root);
  takeStorageContents(in, root, 0);
  if (!takeRecordType(in, RecordType::endMarker) || in.left() > 0) return std::nullopt;
  return root;
}

}  // namespace vn
