#include "app/definitionfile.h"

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <sstream>
#include <string_view>
#include <utility>

#include "app/encoding.h"
#include "app/failure.h"

namespace app {

namespace {

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};

constexpr const char* checkName = "Check its name; samples/definitions/ has some definitions to begin with.";
constexpr const char* saveAgain = "Get another copy of the file, or write it again with --save.";

std::string readBytes(const std::string& name) {
  const std::unique_ptr<std::FILE, CloseFile> file(std::fopen(name.c_str(), "rb"));
  std::string bytes;
  char buffer[BUFSIZ];
  while (const std::size_t size = file ? std::fread(buffer, 1, sizeof buffer, file.get()) : 0) bytes.append(buffer, size);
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

VnVantile* compileText(std::string text) {
  constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(byteOrderMark)) text.erase(0, byteOrderMark.size());
  if (text.empty()) throw Failure{"the file is empty", checkName};
  if (text.find('\0') != text.npos) throw Failure{"this is neither a definition nor a saved report", checkName};

  const std::string definition = toCodePage(text);
  char error[VN_ERROR_SIZE];
  VnVantile* const vantile = vnCompile(definition.c_str(), error, nullptr, 0);
  if (vantile) return vantile;

  const std::string position = markErrorPosition(definition, error);
  throw Failure{toUtf8(error) + position, position.empty() ? "Correct the definition." : "Correct the text at or just before the mark."};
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
  VnStorage* storage = nullptr;
  if (KQStgOpenStorage(toCodePage(file).c_str(), 0, 0, 0, 0, &storage) != KQSTG_OK) throw Failure{"the file is damaged", saveAgain};

  const void* rows = nullptr;
  std::uint32_t size = 0;
  const bool hasRows = KQStgRead(storage, "data", &rows, &size) == KQSTG_OK;
  KQStgRelease(storage);

  VnVantile* const vantile = vnLoadFile(toCodePage(file).c_str(), nullptr);
  if (!vantile) throw Failure{"the file holds no definition that can be loaded", saveAgain};
  return {vantile, hasRows};
}

}  // namespace

LoadedDefinition loadDefinitionFile(const std::string& file) {
  using namespace std::string_view_literals;
  constexpr auto imageStart = "KVN0800"sv;
  constexpr auto compoundFileStart = "\xD0\xCF\x11\xE0"sv;
  constexpr auto singleFileStart = "\x41\0\0\0"sv;

  if (std::string bytes = readBytes(file); !bytes.starts_with(compoundFileStart) && !bytes.starts_with(singleFileStart))
    return {bytes.starts_with(imageStart) ? loadImage(file, bytes) : compileText(std::move(bytes))};
  return loadStorageFile(file);
}

LibraryEntry libraryEntryOf(const std::string& file) {
  const std::filesystem::path path(file);
  return {toCodePage(path.has_parent_path() ? path.parent_path().string() : "."), toCodePage(path.filename().string())};
}

}  // namespace app
