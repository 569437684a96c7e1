#include "platform/files/library.h"

#include <dlfcn.h>

#include <charconv>

#include "platform/files/resources.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

std::map<std::string_view, std::span<const Resource>>& tables() {
  static std::map<std::string_view, std::span<const Resource>> all;
  return all;
}

std::string plainName(std::string_view name) {  // empty when it is none of a library
  std::string plain;
  for (const char character : name) plain += char(CodePage::active().charLower(static_cast<unsigned char>(character)));
  if (plain.ends_with(".dll")) plain.resize(plain.size() - 4);
  const auto allowed = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
  return std::all_of(plain.begin(), plain.end(), allowed) ? plain : "";
}

void* open(const std::string& name) {
  const std::string file = "lib" + name + ".so";
  if (void* handle = dlopen(file.c_str(), RTLD_NOW | RTLD_NOLOAD)) return handle;
  if (tables().contains(name)) return dlopen(nullptr, RTLD_NOW);  // part of the program itself

  std::error_code ignored;
  Dl_info self{};
  dladdr(reinterpret_cast<void*>(&plainName), &self);
  for (const std::filesystem::path& neighbour :
       {std::filesystem::path(self.dli_fname ? self.dli_fname : ""), std::filesystem::read_symlink("/proc/self/exe", ignored)}) {
    if (!neighbour.has_parent_path()) continue;
    if (void* handle = dlopen((neighbour.parent_path() / file).c_str(), RTLD_NOW)) return handle;
  }
  return nullptr;
}

std::string withoutEscapes(std::string_view text) {
  constexpr std::string_view letters = "nrt\\", meanings = "\n\r\t\\";
  std::string plain;
  for (std::size_t i = 0; i < text.size(); i++) {
    const std::size_t letter = text[i] == '\\' && i + 1 < text.size() ? letters.find(text[i + 1]) : letters.npos;
    plain += letter == letters.npos ? text[i] : meanings[letter];
    if (letter != letters.npos) i++;
  }
  return plain;
}

}  // namespace

ResourceTable::ResourceTable(std::string_view library, std::span<const Resource> files) : library_(library) { tables()[library] = files; }
ResourceTable::~ResourceTable() { tables().erase(library_); }

const Library* Library::loadLibrary(std::string_view name) {
  static std::map<std::string, Library> loaded;
  const std::string plain = plainName(name);
  if (plain.empty()) return nullptr;
  if (const auto known = loaded.find(plain); known != loaded.end()) return &known->second;
  void* handle = open(plain);
  if (!handle) return nullptr;
  Library& library = loaded[plain];
  library.name_ = plain;
  library.handle_ = handle;
  library.readStrings();
  return &library;
}

void Library::readStrings() {
  std::string_view text = findResource("strings", "");
  while (!text.empty()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    unsigned id = 0;
    const char* const behind = std::from_chars(line.data(), line.data() + line.size(), id).ptr;
    const std::size_t digits = std::size_t(behind - line.data());
    if (digits > 0 && digits < line.size()) strings_[id] = CodePage::active().fromUtf8(withoutEscapes(line.substr(digits + 1)));
  }
}

std::string Library::loadString(unsigned id) const {
  const auto found = strings_.find(id);
  return found == strings_.end() ? std::string() : found->second;
}

std::string_view Library::findResource(std::string_view type, std::string_view name) const {
  const auto files = tables().find(name_);
  if (files == tables().end()) return {};
  std::string wanted(type);
  if (!name.empty()) wanted.append("/").append(name);
  for (const Resource& file : files->second) {
    if (CodePage::active().compareNoCase(file.path.substr(0, file.path.rfind('.')), wanted) == 0) return {file.begin, file.end};
  }
  return {};
}

void* Library::getProcAddress(std::string_view name) const { return dlsym(handle_, std::string(name).c_str()); }

}  // namespace platform
