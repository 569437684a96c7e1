#pragma once
// The engine's own format for a storage, which serves both for files and for blocks in memory. All numbers have 32 bits.
//
//   file      the size of the header text, that text, the root's storage record, an end marker
//   storage   type, name, number of child storages, a record for each stream, a record for each child storage
//   stream    type, name, size, bytes
//   name      its size with the terminating zero, and those bytes

#include <optional>
#include <string>
#include <string_view>

#include "platform/storage/compound.h"
#include "platform/storage/storage.h"

namespace vn {

using platform::Storage;

// The type in the root's record says where the storage was made. Readers accept both.
enum class RootKind { file, memory };

// `name` is stored as the name of the root. Returns false, before anything is passed to `sink`, if a stream is too large for the format or
// the storages are nested too deeply.
bool writeSingle(const Storage& root, std::string_view name, RootKind kind, const platform::ByteSink& sink);

// Does the same in memory.
std::optional<std::string> writeSingle(const Storage& root, std::string_view name, RootKind kind);

// Returns nullopt if the bytes have another format or are damaged.
std::optional<Storage> readSingle(std::string_view bytes);

}  // namespace vn
