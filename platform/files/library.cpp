#include "platform/files/library.h"

#include <dlfcn.h>

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <span>
#include <system_error>
#include <vector>

#include "platform/files/resources.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

std::map<std::string_view, std::span<const Resource>>& resourcesByLibrary() {
  static std::map<std::string_view, std::span<const Resource>> resources;
  return resources;
}

// Returns the name in lower case and without ".dll", or an empty string if it is not a valid name for a library.
std::string normalizeLibraryName(std::string_view name) {
  std::string normalized;
  for (const unsigned char byte : name) normalized += char(CodePage::active().charLower(byte));

  constexpr std::string_view extension = ".dll";
  if (normalized.ends_with(extension)) normalized.resize(normalized.size() - extension.size());

  const auto isAllowed = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
  return std::ranges::all_of(normalized, isAllowed) ? normalized : "";
}

// Returns the file of the shared library that contains this code.
std::filesystem::path runtimeLibraryPath() {
  Dl_info info{};
  dladdr(reinterpret_cast<void*>(&runtimeLibraryPath), &info);
  return info.dli_fname ? info.dli_fname : "";
}

std::filesystem::path programPath() {
  std::error_code ignored;
  return std::filesystem::read_symlink("/proc/self/exe", ignored);
}

// Returns the file names that the library can have. Those of this project end with their version, as in "libkqvne80.so.8", which is also
// that of the runtime library. The libraries of an application need not have one.
std::vector<std::string> fileNames(const std::string& name) {
  const std::string unversioned = "lib" + name + ".so";
  const std::string runtime = runtimeLibraryPath().filename();
  const std::size_t extension = runtime.find(".so.");
  if (extension == std::string::npos) return {unversioned};
  return {"lib" + name + runtime.substr(extension), unversioned};
}

void* openSharedObject(const std::string& name) {
  const std::vector<std::string> files = fileNames(name);
  for (const std::string& file : files) {
    if (void* const alreadyLoaded = dlopen(file.c_str(), RTLD_NOW | RTLD_NOLOAD)) return alreadyLoaded;
  }

  // If the resources are registered although no such file is loaded, the library has been linked into the program itself.
  if (resourcesByLibrary().contains(name)) return dlopen(nullptr, RTLD_NOW);

  for (const std::filesystem::path& neighbor : {runtimeLibraryPath(), programPath()}) {
    if (!neighbor.has_parent_path()) continue;
    for (const std::string& file : files) {
      if (void* const handle = dlopen((neighbor.parent_path() / file).c_str(), RTLD_NOW)) return handle;
    }
  }
  return nullptr;
}

// Replaces the escape sequences of strings.txt. Any other backslash stays as it is.
std::string unescape(std::string_view text) {
  constexpr std::string_view escapeLetters = "nrt\\";
  constexpr std::string_view replacements = "\n\r\t\\";

  std::string result;
  for (std::size_t i = 0; i < text.size(); i++) {
    const bool mayBeEscape = text[i] == '\\' && i + 1 < text.size();
    const std::size_t escape = mayBeEscape ? escapeLetters.find(text[i + 1]) : std::string_view::npos;
    if (escape == std::string_view::npos) {
      result += text[i];
    } else {
      result += replacements[escape];
      i++;
    }
  }
  return result;
}

}  // namespace

ResourceTable::ResourceTable(std::string_view library, std::span<const Resource> files) : library_(library) {
  resourcesByLibrary()[library] = files;
}

ResourceTable::~ResourceTable() { resourcesByLibrary().erase(library_); }

const Library* Library::loadLibrary(std::string_view name) {
  static std::map<std::string, Library> loaded;

  const std::string normalized = normalizeLibraryName(name);
  if (normalized.empty()) return nullptr;
  if (const auto found = loaded.find(normalized); found != loaded.end()) return &found->second;

  void* const handle = openSharedObject(normalized);
  if (!handle) return nullptr;

  Library& library = loaded[normalized];
  library.name_ = normalized;
  library.handle_ = handle;
  library.parseStringTable();
  return &library;
}

void Library::parseStringTable() {
  std::string_view remaining = findResource("strings", "");
  while (!remaining.empty()) {
    const std::string_view line = remaining.substr(0, remaining.find('\n'));
    remaining.remove_prefix(std::min(line.size() + 1, remaining.size()));

    unsigned id = 0;
    const auto idLength = std::size_t(std::from_chars(line.data(), line.data() + line.size(), id).ptr - line.data());
    if (idLength > 0 && idLength < line.size()) strings_[id] = CodePage::active().fromUtf8(unescape(line.substr(idLength + 1)));
  }
}

std::string Library::loadString(unsigned id) const {
  const auto found = strings_.find(id);
  return found == strings_.end() ? std::string() : found->second;
}

std::string_view Library::findResource(std::string_view type, std::string_view name) const {
  const auto resources = resourcesByLibrary().find(name_);
  if (resources == resourcesByLibrary().end()) return {};

  std::string wanted(type);
  if (!name.empty()) wanted.append("/").append(name);

  for (const Resource& resource : resources->second) {
    const std::string_view pathWithoutExtension = resource.path.substr(0, resource.path.rfind('.'));
    if (CodePage::active().compareNoCase(pathWithoutExtension, wanted) == 0) return {resource.begin, resource.end};
  }
  return {};
}

void* Library::getProcAddress(std::string_view name) const { return dlsym(handle_, std::string(name).c_str()); }

}  // namespace platform
