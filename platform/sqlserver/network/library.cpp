#include "platform/sqlserver/network/library.h"

#include <dlfcn.h>

#include <cassert>
#include <optional>

namespace platform::sqlserver {
namespace {

constexpr const char* libraryFile = "libsybdb.so.5";
constexpr int maxConnections = 4096;

std::optional<SybDb> load() {
  void* const library = dlopen(libraryFile, RTLD_NOW | RTLD_LOCAL);
  if (!library) return std::nullopt;

  const SybDb functions{library};
  if (functions.dbinit() != SUCCEED) return std::nullopt;
  functions.dbsetmaxprocs(maxConnections);
  return functions;
}

}  // namespace

void* findSybDbFunction(void* library, const char* name) {
  void* const function = dlsym(library, name);
  assert(function);
  return function;
}

const SybDb* loadSybDb() {
  static const std::optional<SybDb> functions = load();
  return functions ? &*functions : nullptr;
}

const SybDb& sybDb() {
  const SybDb* const functions = loadSybDb();
  assert(functions);
  return *functions;
}

}  // namespace platform::sqlserver
