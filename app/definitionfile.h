#pragma once
// Loads the file that the user has named: a definition text, its compiled image, or a storage file such as a saved report. The first bytes
// of the file tell which it is.

#include <memory>
#include <string>

#include "include/kqvne80.h"

namespace app {

struct ReleaseStorage {
  void operator()(VnStorage* storage) const { KQStgRelease(storage); }
};
using OwnedStorage = std::unique_ptr<VnStorage, ReleaseStorage>;

struct LoadedDefinition {
  // The caller owns the Vantile.
  VnVantile* vantile;

  // The storage of a file that also holds rows, for vnLoadDataStorage. Otherwise it is null.
  OwnedStorage savedRows{};
};

// The file's folder becomes the library in which the Vantile finds its children and pictures.
// Throws Failure if the file cannot be read, is damaged or does not compile; a syntax error quotes the line and marks the position.
LoadedDefinition loadDefinitionFile(const std::string& file);

// An image is an entry of a library, which is the folder that it is in. Both names are in the active code page.
struct LibraryEntry {
  std::string library;
  std::string name;
};
LibraryEntry libraryEntryOf(const std::string& file);

}  // namespace app
