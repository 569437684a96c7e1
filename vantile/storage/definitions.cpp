#include "vantile/storage/definitions.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "hostapi/entrylibrary.h"
#include "mbcs/mbcs.h"
#include "platform/files/bytes.h"
#include "platform/text/codepage.h"
#include "vantile/crosstab/crosstab.h"
#include "vantile/record/livedocument.h"
#include "vantile/rows/transfer/attached.h"
#include "vantile/storage/file.h"
#include "vantile/storage/image/image.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/writer.h"

namespace vn {

namespace {

constexpr std::string_view imageStreamName = "object";
constexpr std::string_view sourceStreamName = "source";
constexpr std::string_view lookupStreamName = "vnlookup";

// The lookup table is a 32-bit count followed by the entries. Each is a name, filled up with zeros, and the 16-bit index of its definition.
constexpr std::size_t lookupNameSize = 42;
constexpr std::size_t maxNestedDefinitions = INT16_MAX;

// The parts of a storage that a Vantile and all its descendants load their children from.
struct NestedDefinitions {
  std::shared_ptr<const Storage> definitions;

  // This may be null.
  std::shared_ptr<const Storage> oleStorage;
};

// The file that holds the nested definitions of a Vantile that was not loaded with them.
struct ReportFile {
  std::string name;
};

NestedDefinitions nestedDefinitionsIn(const std::shared_ptr<Storage>& root) {
  return {root->sharedStorage(nestedStorageName), root->sharedStorage(oleStorageName)};
}

// The definitions of the result are null if there are none.
NestedDefinitions nestedDefinitionsOf(const VnInstance& vantile) {
  if (const auto* nested = vantile.state.find<NestedDefinitions>()) return *nested;

  const auto* const reportFile = vantile.state.find<ReportFile>();
  const auto file = reportFile ? StoredFile::open(reportFile->name) : std::nullopt;
  return file ? nestedDefinitionsIn(file->root()) : NestedDefinitions();
}

std::string indexedName(std::string_view name, int index) {
  return index == topDefinition ? std::string(name) : std::string(name) + "_" + std::to_string(index);
}

std::string oleStreamName(const VnOle& ole, int index) { return indexedName("ole_" + std::to_string(ole.binaryIndex), index); }

std::string_view lookupNameOf(std::string_view name) {
  return name.size() < lookupNameSize ? name : name.substr(0, mbcs::charStart(name, lookupNameSize - 1));
}

bool haveSameLookupName(std::string_view a, std::string_view b) { return mbcs::compareNoCase(lookupNameOf(a), lookupNameOf(b)) == 0; }

// Returns the index of a nested definition, or nullopt if the table is missing, is damaged or does not have the name.
std::optional<int> lookUpDefinition(const Storage& definitions, std::string_view name) {
  const std::string* const table = definitions.stream(lookupStreamName);
  if (!table) return std::nullopt;

  platform::ByteReader in(*table);
  for (auto count = in.take<std::uint32_t>(); count > 0 && in; --count) {
    const std::string_view field = in.take(lookupNameSize);
    const int index = in.take<std::int16_t>();
    if (in && haveSameLookupName(field.substr(0, field.find('\0')), name)) return index;
  }
  return std::nullopt;
}

std::unique_ptr<VnInstance> withHostSettings(std::unique_ptr<VnInstance> vantile) {
  if (vantile && vantile->host && vantile->host->noPrompts) vantile->noUserPrompt = true;
  return vantile;
}

std::unique_ptr<VnInstance> readDefinition(const Storage& storage, int index, const vm::HostReference& host) {
  const std::string* const image = storage.stream(indexedName(imageStreamName, index));
  if (!image) return nullptr;

  auto vantile = readImage(*image, host);
  const std::string* const source = storage.stream(indexedName(sourceStreamName, index));
  if (!vantile && source) vantile = compileSyntax(*source, host).vantile;
  return withHostSettings(std::move(vantile));
}

void inheritFromParent(VnInstance& child, const VnInstance& parent) {
  if (const auto* nested = parent.state.find<NestedDefinitions>()) child.state.get<NestedDefinitions>() = *nested;
  if (const auto* file = parent.state.find<ReportFile>()) setReportFile(child, file->name);
}

class NestedDefinitionWriter {
 public:
  // The OLE contents go directly into `root`.
  explicit NestedDefinitionWriter(Storage& root) : root_(root) {}

  // Each row of a nested report has its own children, so the walk goes on below a definition that has been added before.
  bool addDescendants(VnInstance& parent, View& view) {
    bool isComplete = true;
    forEachAttached(parent, view, [&](const Attached& child) {
      isComplete = isComplete && add(child.name, child.vantile) && addDescendants(child.vantile, child.view);
    });
    return isComplete;
  }

  // Returns the storage of the definitions, with their lookup table.
  Storage finish() {
    platform::ByteWriter out(definitions_.createStream(lookupStreamName));
    out.put(std::uint32_t(names_.size()));
    for (std::size_t index = 1; index <= names_.size(); ++index) {
      const std::string_view name = lookupNameOf(names_[index - 1]);
      out.putBytes(name);
      out.putZeros(lookupNameSize - name.size());
      out.put(std::uint16_t(index));
    }
    return std::move(definitions_);
  }

 private:
  bool add(std::string_view name, const VnInstance& child) {
    // Two long names may be cut to the same entry, which would give one of them the definition of the other.
    for (const std::string& known : names_)
      if (haveSameLookupName(known, name)) return mbcs::compareNoCase(known, name) == 0;

    const std::string syntax = writeSyntax(crosstab::definitionToWrite(child));
    const auto copy = copyOfDefinition(child);
    if (!copy || names_.size() == maxNestedDefinitions) return false;

    names_.emplace_back(name);
    const int index = int(names_.size());
    putDefinition(definitions_, syntax, *copy, index);
    return putOleBytes(root_, child, index);
  }

  Storage& root_;
  Storage definitions_;

  // The name of definition n is names_[n - 1].
  std::vector<std::string> names_;
};

}  // namespace

// A definition that has no image gets an empty stream, which makes the loaders compile the text.
void putDefinition(Storage& into, std::string_view syntax, const VnInstance& vantile, int index) {
  into.createStream(indexedName(sourceStreamName, index)) = syntax;
  into.createStream(indexedName(imageStreamName, index)) = writeImage(vantile).value_or("");
}

bool putOleBytes(Storage& root, const VnInstance& vantile, int index) {
  Storage* const oleStorage = root.storage(oleStorageName);
  if (!oleStorage) return false;

  forEachObject(vantile, [&](const VnObject& object) {
    const auto* const ole = cast<VnOle>(&object);
    const auto* const bytes = ole ? ole->state.find<OleBytes>() : nullptr;
    if (!bytes || !bytes->contents) return;

    platform::ByteWriter out(oleStorage->createStream(oleStreamName(*ole, index)));
    out.put(std::uint32_t(bytes->contents->size()));
    out.putBytes(*bytes->contents);
  });
  return true;
}

void takeOleBytes(const Storage& oleStorage, VnInstance& vantile, int index) {
  forEachObject(vantile, [&](VnObject& object) {
    const auto* const ole = cast<VnOle>(&object);
    const std::string* const stream = ole && ole->binaryIndex != 0 ? oleStorage.stream(oleStreamName(*ole, index)) : nullptr;
    if (!stream) return;

    platform::ByteReader in(*stream);
    const std::string_view contents = in.take(in.take<std::uint32_t>());
    if (in) object.state.get<OleBytes>() = {std::string(contents)};
  });
}

bool putNestedDefinitions(Storage& root, VnInstance& vantile) {
  if (!root.storage(oleStorageName)) return false;

  loadAttached(vantile);
  NestedDefinitionWriter writer(root);
  if (!writer.addDescendants(vantile, viewOf(vantile))) return false;

  root.createStorage(nestedStorageName) = writer.finish();
  return true;
}

std::unique_ptr<VnInstance> takeDefinition(const std::shared_ptr<Storage>& root, const vm::HostReference& host) {
  auto vantile = readDefinition(*root, topDefinition, host);
  if (!vantile) return nullptr;

  const NestedDefinitions nested = nestedDefinitionsIn(root);
  if (nested.oleStorage) takeOleBytes(*nested.oleStorage, *vantile);
  if (nested.definitions) vantile->state.get<NestedDefinitions>() = nested;
  return vantile;
}

std::unique_ptr<VnInstance> loadStored(const VnInstance& parent, std::string_view name) {
  const NestedDefinitions nested = nestedDefinitionsOf(parent);
  const auto index = nested.definitions ? lookUpDefinition(*nested.definitions, name) : std::nullopt;
  auto child = index ? readDefinition(*nested.definitions, *index, parent.host) : nullptr;
  if (!child) return nullptr;

  child->loadedName = name;
  if (nested.oleStorage) takeOleBytes(*nested.oleStorage, *child, *index);
  inheritFromParent(*child, parent);
  return child;
}

void setReportFile(VnInstance& vantile, std::string_view name) {
  if (!vantile.state.find<ReportFile>()) vantile.state.get<ReportFile>().name = name;
}

std::unique_ptr<VnInstance> loadEntry(std::span<const std::string> libraries, std::string_view name, const vm::HostReference& host) {
  const std::string stem(name.substr(0, name.find('.')));
  std::string entry = stem == name ? stem + ".vno" : std::string(name);
  if (stem == name && !vm::findLibraryWithEntry(libraries, entry)) entry = stem + ".vn";
  const auto library = vm::findLibraryWithEntry(libraries, entry);
  const auto bytes = library ? library->read(entry) : std::nullopt;
  if (!bytes) return nullptr;

  auto vantile = isImage(*bytes) ? readImage(*bytes, host, library->read(stem + ".bin").value_or(""))
                                 : compileSyntax(platform::CodePage::active().fromUtf8(*bytes), host).vantile;
  if (!vantile) return nullptr;

  vantile->loadedName = name;
  if (!host || !std::ranges::equal(host->libraries, libraries))
    detachHostContext(*vantile).libraries.assign(libraries.begin(), libraries.end());
  return withHostSettings(std::move(vantile));
}

std::unique_ptr<VnInstance> loadNamed(const VnInstance& parent, std::string_view name) {
  if (auto child = loadStored(parent, name)) return child;

  auto child = parent.host ? loadEntry(parent.host->libraries, name, parent.host) : nullptr;
  if (child) inheritFromParent(*child, parent);
  return child;
}

std::unique_ptr<VnInstance> copyOfDefinition(const VnInstance& vantile) {
  auto copy = compileSyntax(writeSyntax(crosstab::definitionToWrite(vantile), WrittenProperties::all), vantile.host).vantile;

  // The texts of a letter that is displayed already contain the document from this file, if it could be read.
  if (LiveDocument* const document = liveDocumentOf(vantile); copy && document && document->unreadDocument().empty())
    copy->richText.initialFile.clear();
  return copy;
}

// A library has no text to fall back on, so an image that the reader would refuse must not replace the entry.
bool saveEntry(const VnInstance& vantile, std::string_view library, std::string_view name) {
  const auto image = writeImage(vantile);
  auto target = vm::EntryLibrary::open(library, vm::EntryLibrary::Access::readWrite);
  return image && target && readImage(*image, nullptr) && target->write(name, *image);
}

}  // namespace vn
