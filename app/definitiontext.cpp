#include "app/definitiontext.h"

#include <algorithm>
#include <cctype>

namespace app {

namespace {

bool isQuote(char character) { return character == '"' || character == '\''; }
bool isBlank(char character) { return std::isspace(static_cast<unsigned char>(character)) != 0; }
bool endsName(char character) {
  return isBlank(character) || isQuote(character) || std::string_view("()=;").find(character) != std::string_view::npos;
}

bool isSameName(std::string_view first, std::string_view second) {
  const auto lower = [](char character) { return std::tolower(static_cast<unsigned char>(character)); };
  return std::ranges::equal(first, second, {}, lower, lower);
}

std::size_t skipBlanks(std::string_view text, std::size_t position) {
  while (position < text.size() && isBlank(text[position])) position++;
  return position;
}

std::size_t skipName(std::string_view text, std::size_t position) {
  while (position < text.size() && !endsName(text[position])) position++;
  return position;
}

// A tilde escapes the next character.
std::size_t skipString(std::string_view text, std::size_t position) {
  const char quote = text[position];
  for (position++; position < text.size() && text[position] != quote; position++) {
    if (text[position] == '~') position++;
  }
  return std::min(position + 1, text.size());
}

// Returns the position behind the parenthesis that closes the one at `position`.
std::size_t skipGroup(std::string_view text, std::size_t position) {
  int depth = 0;
  do {
    const char character = text[position];
    depth += (character == '(') - (character == ')');
    position = isQuote(character) ? skipString(text, position) : position + 1;
  } while (depth > 0 && position < text.size());
  return position;
}

// A value ends at a blank or at the parenthesis that closes its statement.
std::size_t skipValue(std::string_view text, std::size_t position) {
  while (position < text.size() && !isBlank(text[position]) && text[position] != ')') {
    const char character = text[position];
    position = isQuote(character) ? skipString(text, position) : character == '(' ? skipGroup(text, position) : position + 1;
  }
  return position;
}

}  // namespace

std::optional<DefinitionText::Range> DefinitionText::findStatement(std::string_view name) const {
  std::size_t position = 0;
  while (position < text_.size()) {
    const std::size_t nameEnd = skipName(text_, position);
    const std::size_t open = skipBlanks(text_, nameEnd);
    if (open == text_.size() || text_[open] != '(') {
      position = std::max(open, position + 1);
      continue;
    }

    const std::size_t end = skipGroup(text_, open);
    if (isSameName(std::string_view(text_).substr(position, nameEnd - position), name)) return Range{open + 1, end - 1};
    position = skipBlanks(text_, end);
  }
  return std::nullopt;
}

std::optional<DefinitionText::Range> DefinitionText::findValue(const Range& statement, std::string_view keyword) const {
  const std::string_view text = std::string_view(text_).substr(0, statement.end);
  for (std::size_t position = skipBlanks(text, statement.begin); position < text.size();) {
    const std::size_t nameEnd = skipName(text, position);
    const std::size_t sign = skipBlanks(text, nameEnd);
    if (sign == text.size() || text[sign] != '=') {
      position = std::max(sign, position + 1);
      continue;
    }

    const std::size_t begin = skipBlanks(text, sign + 1);
    const std::size_t end = skipValue(text, begin);
    if (isSameName(text.substr(position, nameEnd - position), keyword)) return Range{begin, end};
    position = skipBlanks(text, end);
  }
  return std::nullopt;
}

std::optional<std::string> DefinitionText::value(std::string_view statement, std::string_view keyword) const {
  const std::optional<Range> range = findStatement(statement);
  const std::optional<Range> value = range ? findValue(*range, keyword) : std::nullopt;
  return value ? std::optional(text_.substr(value->begin, value->end - value->begin)) : std::nullopt;
}

void DefinitionText::setValue(std::string_view statement, std::string_view keyword, const std::string& written) {
  if (!has(statement)) text_.insert(findStatement("vantile").value().end + 1, "\n" + std::string(statement) + "()");

  const Range range = findStatement(statement).value();
  if (const std::optional<Range> value = findValue(range, keyword)) {
    text_.replace(value->begin, value->end - value->begin, written);
  } else {
    const std::string separator = range.begin == range.end ? "" : " ";
    text_.insert(range.end, separator + std::string(keyword) + "=" + written);
  }
}

}  // namespace app
