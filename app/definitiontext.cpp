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

std::string lowerCase(std::string text) {
  for (char& character : text) character = char(std::tolower(static_cast<unsigned char>(character)));
  return text;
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

void DefinitionText::visitStatements(const std::function<bool(std::string_view name, const Range& content)>& visit) const {
  std::size_t position = 0;
  while (position < text_.size()) {
    const std::size_t nameEnd = skipName(text_, position);
    const std::size_t open = skipBlanks(text_, nameEnd);
    if (open == text_.size() || text_[open] != '(') {
      position = std::max(open, position + 1);
      continue;
    }

    const std::size_t end = skipGroup(text_, open);
    if (visit(lowerCase(textOf({position, nameEnd})), {open + 1, end - 1})) return;
    position = skipBlanks(text_, end);
  }
}

void DefinitionText::visitSettings(const Range& statement, const std::function<bool(const Setting&)>& visit) const {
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
    if (visit({lowerCase(textOf({position, nameEnd})), {begin, end}, {position, end}})) return;
    position = skipBlanks(text, end);
  }
}

std::string DefinitionText::objectOf(std::string_view statement, const Range& content) const {
  const bool isColumn = statement == "column";
  if (!isColumn && statement != "compute") return "";

  const std::optional<Setting> name = findSetting(content, isColumn ? "id" : "name");
  return name ? lowerCase(textOf(name->value)) : "";
}

std::optional<DefinitionText::Range> DefinitionText::findStatement(std::string_view name, std::string_view object) const {
  std::optional<Range> found;
  visitStatements([&](std::string_view statement, const Range& content) {
    if (statement == name && objectOf(statement, content) == object) found = content;
    return found.has_value();
  });
  return found;
}

std::optional<DefinitionText::Setting> DefinitionText::findSetting(const Range& statement, std::string_view keyword) const {
  std::optional<Setting> found;
  visitSettings(statement, [&](const Setting& setting) {
    if (setting.keyword == keyword) found = setting;
    return found.has_value();
  });
  return found;
}

DefinitionSettings DefinitionText::settings() const {
  DefinitionSettings settings;
  visitStatements([&](std::string_view statement, const Range& content) {
    const std::string object = objectOf(statement, content);
    visitSettings(content, [&](const Setting& setting) {
      settings.try_emplace({std::string(statement), object, setting.keyword}, textOf(setting.value));
      return false;
    });
    return false;
  });
  return settings;
}

bool DefinitionText::set(const SettingName& name, const std::optional<std::string>& written) {
  std::optional<Range> statement = findStatement(name.statement, name.object);
  const std::optional<Setting> setting = statement ? findSetting(*statement, name.keyword) : std::nullopt;
  if (setting) {
    const Range& replaced = written ? setting->value : setting->whole;
    text_.replace(replaced.begin, replaced.end - replaced.begin, written.value_or(""));
    return true;
  }
  if (!written || (!statement && !name.object.empty())) return false;

  if (!statement) {
    text_.insert(findStatement("vantile", "").value().end + 1, "\n" + name.statement + "()");
    statement = findStatement(name.statement, "");
  }
  const std::string separator = statement->begin == statement->end ? "" : " ";
  text_.insert(statement->end, separator + name.keyword + "=" + *written);
  return true;
}

}  // namespace app
