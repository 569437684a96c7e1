#include "app/definitionfile.h"

#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <optional>
#include <sstream>
#include <string_view>
#include <system_error>
#include <utility>

#include "app/encoding.h"
#include "app/failure.h"
#include "include/kqvne80info.h"

namespace app {

namespace {

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};

constexpr const char* checkName = "Check its name; samples/definitions/ has some definitions to begin with.";
constexpr const char* saveAgain = "Get another copy of the file, or write it again with --save.";

bool isStorageFileStart(std::string_view bytes) {
  using namespace std::string_view_literals;
  constexpr auto compoundFileStart = "\xD0\xCF\x11\xE0"sv;
  constexpr auto singleFileStart = "\x41\0\0\0"sv;
  return bytes.starts_with(compoundFileStart) || bytes.starts_with(singleFileStart);
}

// Returns nullopt for a storage file, which may be large and is read by the library.
std::optional<std::string> readUnlessStorageFile(const std::string& name) {
  const std::unique_ptr<std::FILE, CloseFile> file(std::fopen(name.c_str(), "rb"));
  std::string bytes;
  char buffer[BUFSIZ];
  while (const std::size_t size = file ? std::fread(buffer, 1, sizeof buffer, file.get()) : 0) {
    bytes.append(buffer, size);
    if (isStorageFileStart(bytes)) return std::nullopt;
  }
  if (!file || std::ferror(file.get())) throw Failure{std::string("the file cannot be read: ") + std::strerror(errno), checkName};
  return bytes;
}

// Quotes the line that a syntax error names, with a caret below the position. Other errors give an empty string.
std::string markErrorPosition(const std::string& definition, const char* error) {
  std::size_t lineNumber = 0;
  std::size_t column = 0;
  if (std::sscanf(error, "Line %zu Column %zu", &lineNumber, &column) != 2 || column == 0) return {};

  std::istringstream lines(definition);
  std::string line;
  for (std::size_t i = 0; i < lineNumber; i++) std::getline(lines, line);
  if (line.ends_with('\r')) line.pop_back();

  // The column counts bytes of the code page, while the terminal gives each character one position.
  std::string indent;
  for (const char byte : toUtf8(line.substr(0, column - 1).c_str())) {
    if (!isContinuationByte(byte)) indent += byte == '\t' ? '\t' : ' ';
  }
  return "\n" + toUtf8(line.c_str()) + "\n" + indent + "^";
}

// A definition compiles in spite of such mistakes, so nobody else would tell the user about them.
void warnOfIgnoredValues(VnVantile* vantile) {
  VnInfoList* const lines = vnInfoIgnoredValues(vantile);
  for (int i = 0; lines && i < lines->count; i++) std::fprintf(stderr, "kqrun: ignored: %s\n", toUtf8(lines->texts[i]).c_str());
  vnInfoFreeList(lines);
}

VnVantile* compileText(std::string text) {
  if (text.starts_with(byteOrderMark)) text.erase(0, byteOrderMark.size());
  if (text.empty()) throw Failure{"the file is empty", checkName};
  if (text.find('\0') != text.npos) throw Failure{"this is neither a definition nor a saved report", checkName};

  const std::string definition = toCodePage(text);
  char error[VN_ERROR_SIZE];
  if (VnVantile* const vantile = vnCompile(definition.c_str(), error, nullptr, 0)) return vantile;

  char mistake[VN_ERROR_SIZE];
  vnInfoSyntaxMistake(definition.c_str(), mistake);
  throw Failure{toUtf8(error) + markErrorPosition(definition, error),
                *mistake ? "The mistake: " + toUtf8(mistake) + "." : "Correct the text at or just before the mark."};
}

// As a library entry the image finds the pictures and the other files beside it, but an entry's name needs an extension.
VnVantile* loadImage(const std::string& file, std::string_view bytes) {
  const LibraryEntry entry = libraryEntryOf(file);
  const char* const libraries[] = {entry.library.c_str()};
  VnVantile* const vantile = std::filesystem::path(file).has_extension() ? vnLoadLibrary(libraries, 1, entry.name.c_str(), nullptr)
                                                                         : vnLoadMemory(bytes.data(), std::uint32_t(bytes.size()));
  if (!vantile) throw Failure{"the compiled definition is damaged", saveAgain};
  return vantile;
}

LoadedDefinition loadStorageFile(const std::string& file) {
  std::error_code ignored;
  if (!std::filesystem::is_regular_file(file, ignored))
    throw Failure{"a saved report cannot be read from a pipe or a device", "Copy it to an ordinary file first."};

  // Unlike vnLoadStorage, vnLoadFile gives the Vantile its name.
  const std::string name = toFileName(file);
  VnVantile* const vantile = vnLoadFile(name.c_str(), nullptr);
  VnStorage* opened = nullptr;
  KQStgOpenStorage(name.c_str(), 0, 0, 0, 0, &opened);
  OwnedStorage storage(opened);
  if (!vantile || !storage) {
    vnFree(vantile);
    throw Failure{storage ? "the file holds no definition that can be loaded" : "the file is damaged", saveAgain};
  }

  const void* rows = nullptr;
  std::uint32_t size = 0;
  if (KQStgRead(storage.get(), "data", &rows, &size) != KQSTG_OK) return {vantile};
  return {vantile, std::move(storage)};
}

}  // namespace

LoadedDefinition loadDefinitionFile(const std::string& file) {
  constexpr std::string_view imageStart = "KVN0800";
  const std::string folder = libraryEntryOf(file).library;
  auto bytes = readUnlessStorageFile(file);
  const bool isText = bytes && !bytes->starts_with(imageStart);
  LoadedDefinition loaded =
      bytes ? LoadedDefinition{isText ? compileText(std::move(*bytes)) : loadImage(file, *bytes)} : loadStorageFile(file);

  const char* const libraries[] = {folder.c_str()};
  vnSetLibrary(loaded.vantile, libraries, 1);
  if (isText) warnOfIgnoredValues(loaded.vantile);
  return loaded;
}

LibraryEntry libraryEntryOf(const std::string& file) {
  const std::filesystem::path path(file);
  return {toFileName(path.has_parent_path() ? path.parent_path().string() : "."), toCodePage(path.filename().string())};
}

}  // namespace app
