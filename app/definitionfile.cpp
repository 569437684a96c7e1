#include "app/definitionfile.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>
#include <sstream>
#include <string_view>

#include "app/encoding.h"
#include "app/failure.h"

namespace app {

namespace {

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};

std::string readText(const std::string& name) {
  constexpr const char* advice = "Check its name; samples/definitions/ has some definitions to begin with.";
  const std::unique_ptr<std::FILE, CloseFile> file(std::fopen(name.c_str(), "rb"));
  std::string text;
  for (int byte = 0; file && (byte = std::fgetc(file.get())) != EOF;) text += char(byte);
  if (!file || std::ferror(file.get())) throw Failure{std::string("the file cannot be read: ") + std::strerror(errno), advice};

  constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(byteOrderMark)) text.erase(0, byteOrderMark.size());
  if (text.empty()) throw Failure{"the file is empty", advice};
  if (text.find('\0') != text.npos) throw Failure{"this is not a text file", advice};
  return text;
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

}  // namespace

VnVantile* compileDefinitionFile(const std::string& file) {
  const std::string definition = toCodePage(readText(file));
  char error[VN_ERROR_SIZE];
  VnVantile* const vantile = vnCompile(definition.c_str(), error, nullptr, 0);
  if (vantile) return vantile;

  const std::string position = markErrorPosition(definition, error);
  throw Failure{toUtf8(error) + position, position.empty() ? "Correct the definition." : "Correct the text at or just before the mark."};
}

}  // namespace app
