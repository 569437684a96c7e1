#include "hostapi/template.h"

#include <algorithm>

namespace vm {

namespace {

constexpr std::string_view sectionStart = "#s ";
constexpr std::string_view sectionEnd = "#es";

bool removePrefix(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;

  text.remove_prefix(prefix.size());
  return true;
}

// Removes and returns the word at the beginning of the text. The blank or line end behind the word is removed too.
std::string_view takeWord(std::string_view& text) {
  const std::string_view word = text.substr(0, text.find_first_of(" \r\n"));
  text.remove_prefix(word.size());
  if (!removePrefix(text, " ") && !removePrefix(text, "\r\n")) removePrefix(text, "\n");
  return word;
}

// Removes everything up to and including `end`.
void skipBehind(std::string_view& text, std::string_view end) {
  const std::size_t position = text.find(end);
  text.remove_prefix(position == text.npos ? text.size() : position + end.size());
}

void skipLinesBehind(std::string_view& text, std::string_view lastLine) {
  while (!text.empty() && !text.starts_with(lastLine)) skipBehind(text, "\n");
  skipBehind(text, "\n");
}

void appendArgument(std::string_view& text, const TemplateArguments& arguments, std::string& out) {
  if (text.empty()) return;

  const char letter = text.front();
  text.remove_prefix(1);
  if (letter == '$' || letter == '#') {
    out += letter;
  } else {
    out += arguments.argument(letter);
  }
}

}  // namespace

Template::Template(std::string text) : text_(std::move(text)) {
  std::string_view rest = text_;
  while (!rest.empty()) {
    if (!removePrefix(rest, sectionStart)) {
      skipBehind(rest, "\n");
      continue;
    }
    const std::string name(takeWord(rest));
    const std::size_t size = std::min(rest.find(sectionEnd), rest.size());
    sections_.emplace(name, Extent{text_.size() - rest.size(), size});
    rest.remove_prefix(size);
  }
}

bool Template::expand(std::string_view section, const TemplateArguments& arguments, std::string& out) const {
  const auto found = sections_.find(std::string(section));
  if (found == sections_.end()) return false;

  std::string_view rest = std::string_view(text_).substr(found->second.offset, found->second.size);
  bool isLineStart = true;
  while (!rest.empty()) {
    if (isLineStart && removePrefix(rest, "#ifdef ")) {
      if (!arguments.flag(takeWord(rest))) skipLinesBehind(rest, "#endif");
    } else if (isLineStart && removePrefix(rest, "#endif")) {
      skipBehind(rest, "\n");
    } else if (removePrefix(rest, "#if ")) {
      if (!arguments.flag(takeWord(rest))) skipBehind(rest, "#eif");
      isLineStart = false;
    } else if (removePrefix(rest, "#eif")) {
      isLineStart = false;
    } else if (removePrefix(rest, "$")) {
      appendArgument(rest, arguments, out);
      isLineStart = false;
    } else {
      // Plain text ends where a line does, or where the next directive or argument may begin.
      const std::size_t size = std::min(rest.find_first_of("$#\n", 1), rest.size());
      const std::size_t copied = size < rest.size() && rest[size] == '\n' ? size + 1 : size;
      out += rest.substr(0, copied);
      isLineStart = rest[copied - 1] == '\n';
      rest.remove_prefix(copied);
    }
  }
  return true;
}

}  // namespace vm
