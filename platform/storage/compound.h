#pragma once
// Converts between a Storage and the bytes of a compound file, the container format of OLE and of older office documents.
// Versions 3 and 4 of the format are read, and version 3 is written.

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/bytesource.h"
#include "platform/storage/storage.h"

namespace platform {

// Returns whether the file begins with the signature of a compound file.
bool isCompound(const ByteSource& file);

// These return nullopt if the bytes are no compound file or are damaged in any way that would lose an element.
std::optional<Storage> readCompound(const ByteSource& file);
std::optional<Storage> readCompound(std::string_view bytes);

// Receives the bytes of a file piece by piece.
using ByteSink = std::function<void(std::string_view bytes)>;

// Returns false, before anything is passed to `sink`, if the format cannot hold the storage. A name must have 1 to 31 characters, none of
// which is / \ : or !, and must differ from its siblings in more than case. The file must be smaller than 2 GB.
bool writeCompound(const Storage& root, const ByteSink& sink);

// Does the same in memory.
std::optional<std::string> writeCompound(const Storage& root);

}  // namespace platform
