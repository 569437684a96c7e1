#include "app/scriptbatches.h"

#include <algorithm>
#include <cctype>
#include <cstddef>
#include <cstring>
#include <string_view>

#include "app/failure.h"

namespace app {

namespace {

constexpr std::string_view whiteSpace = " \t\r\n";

// Returns where the comment at `offset` ends. Comments nest, as they do on the server.
std::size_t skipComment(std::string_view script, std::size_t offset) {
  int depth = 0;
  do {
    const std::string_view rest = script.substr(offset);
    const int depthChange = rest.starts_with("/*") ? 1 : rest.starts_with("*/") ? -1 : 0;
    depth += depthChange;
    offset += depthChange == 0 ? 1 : 2;
  } while (depth > 0 && offset < script.size());
  return std::min(offset, script.size());
}

// If a quoted text, a quoted name or a comment begins at `offset`, returns where it ends, and otherwise the offset of the next byte. A
// doubled quote or bracket ends one text and begins another.
std::size_t skipText(std::string_view script, std::size_t offset) {
  const std::string_view rest = script.substr(offset);
  if (rest.starts_with("--")) return std::min(script.find('\n', offset), script.size());
  if (rest.starts_with("/*")) return skipComment(script, offset);

  const char first = rest.front();
  if (std::string_view("'\"[]").find(first) == std::string_view::npos) return offset + 1;
  const std::size_t end = script.find(first == '[' ? ']' : first, offset + 1);
  return end == script.npos ? script.size() : end + 1;
}

// Returns the offset of the next line that does not begin within a quoted text or a comment.
std::size_t nextLine(std::string_view script, std::size_t offset) {
  while (offset < script.size() && script[offset] != '\n') offset = skipText(script, offset);
  return std::min(offset + 1, script.size());
}

std::string_view trimmed(std::string_view text) {
  const std::size_t begin = std::min(text.find_first_not_of(whiteSpace), text.size());
  return text.substr(begin, text.find_last_not_of(whiteSpace) + 1 - begin);
}

// Returns the length of the word with which the text begins.
std::size_t wordLength(std::string_view text) {
  const auto isInWord = [](char byte) {
    const auto code = static_cast<unsigned char>(byte);
    return std::isalnum(code) || code >= 0x80 || std::strchr("_@#$", byte);
  };
  return std::size_t(std::ranges::find_if_not(text, isInWord) - text.begin());
}

bool beginsWithGo(std::string_view text) { return wordLength(text) == 2 && std::tolower(text[0]) == 'g' && std::tolower(text[1]) == 'o'; }

}  // namespace

std::vector<SqlBatch> splitIntoBatches(const std::string& script) {
  // Each offset must be behind the one before it.
  std::size_t lastOffset = 0;
  long lineNumber = 1;
  const auto lineNumberAt = [&](std::size_t offset) {
    lineNumber += std::ranges::count(std::string_view(script).substr(lastOffset, offset - lastOffset), '\n');
    lastOffset = offset;
    return lineNumber;
  };

  std::vector<SqlBatch> batches;
  const auto addBatch = [&](std::size_t begin, std::size_t end) {
    const std::size_t text = script.find_first_not_of(whiteSpace, begin);
    if (text < end) batches.push_back({script.substr(text, end - text), lineNumberAt(text)});
  };

  std::size_t batch = 0;
  for (std::size_t line = 0; line < script.size(); line = nextLine(script, line)) {
    const std::size_t end = std::min(script.find('\n', line), script.size());
    const std::string_view text = trimmed(std::string_view(script).substr(line, end - line));
    if (!beginsWithGo(text)) continue;
    if (wordLength(text) < text.size())
      throw Failure{
          "line " + std::to_string(lineNumberAt(line)) + ": a line that begins with the word \"go\" ends a batch and can have nothing else",
          "Nothing was run. Put brackets around a name: [go]."};

    addBatch(batch, line);
    batch = end;
  }
  addBatch(batch, script.size());
  return batches;
}

}  // namespace app
