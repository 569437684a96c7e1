#pragma once
// Keeps definitions in storages and libraries. A storage holds these elements:
//
//   "object", "source"   the image of the top definition, and its text, which is compiled if the image is damaged
//   "vnstg"              the nested definitions as "object_1", "source_1" and so on, and "vnlookup", the table of their names
//   "olestg"             the contents of the OLE objects of all these definitions

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/hostcontext.h"
#include "platform/storage/storage.h"
#include "vantile/record/instance.h"
#include "vantile/storage/olebytes.h"

namespace vn {

using platform::Storage;

// Nested definitions are numbered from 1.
constexpr int topDefinition = 0;

constexpr std::string_view nestedStorageName = "vnstg";
constexpr std::string_view oleStorageName = "olestg";

// Writes the image and the text of a definition.
void putDefinition(Storage& into, std::string_view syntax, const VnInstance& vantile, int index = topDefinition);

// Writes the contents of the Vantile's OLE objects into the "olestg" of `root`. Returns false if that storage does not exist.
bool putOleBytes(Storage& root, const VnInstance& vantile, int index = topDefinition);

// Gives the OLE objects the contents that `oleStorage` holds for them. Those whose stream is missing or damaged stay as they are.
void takeOleBytes(const Storage& oleStorage, VnInstance& vantile, int index = topDefinition);

// Writes the definitions and OLE contents of all descendants of the Vantile (see rows/transfer/attached.h), each name once, into a new
// "vnstg". Returns false if `root` has no "olestg", or if the file cannot hold one of the definitions. This may call foreign code.
bool putNestedDefinitions(Storage& root, VnInstance& vantile);

// Loads the top definition with its OLE contents, or returns null. The nested definitions stay in memory with it for loadNamed.
std::unique_ptr<VnInstance> takeDefinition(const std::shared_ptr<Storage>& root, const vm::HostReference& host);

// Loads a nested definition of the storage that `parent`, or one of its ancestors, was loaded from. Returns null if there is none.
std::unique_ptr<VnInstance> loadStored(const VnInstance& parent, std::string_view name);

// Names the file in which loadStored looks if the Vantile was not loaded with nested definitions. Only the first call has an effect.
void setReportFile(VnInstance& vantile, std::string_view name);

// Loads an image, or a definition text in UTF-8, from the first library that has the entry. A name without an extension gets ".vno",
// or else ".vn". The result searches the same libraries for its own pictures and children. Returns null if the entry is missing or damaged.
std::unique_ptr<VnInstance> loadEntry(std::span<const std::string> libraries, std::string_view name, const vm::HostReference& host);

// Loads the definition of a child from the storage of its parent, or else from the parent's libraries. Returns null if neither has it.
std::unique_ptr<VnInstance> loadNamed(const VnInstance& parent, std::string_view name);

// Returns the definition of a running Vantile with all its modifications, but without rows or any other run-time state. Returns null if
// that does not compile.
std::unique_ptr<VnInstance> copyOfDefinition(const VnInstance& vantile);

// Writes the image into a library under exactly this name. On failure it returns false and the old entry remains.
bool saveEntry(const VnInstance& vantile, std::string_view library, std::string_view name);

}  // namespace vn
