#include "tests/tdslistener/sqltext.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <map>
#include <regex>
#include <variant>

#include "platform/text/codepage.h"

namespace tds {
namespace {

using platform::CodePage;
using namespace platform::sqlserver;

bool isNameCharacter(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '@' || c == '#' || c == '$'; }

std::string lowerCase(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = char(std::tolower(static_cast<unsigned char>(c)));
  return result;
}

std::string hexLiteral(const std::string& bytes) {
  constexpr char digits[] = "0123456789abcdef";
  std::string literal = "0x";
  literal.reserve(2 + 2 * bytes.size());
  for (const char byte : bytes) {
    literal += digits[static_cast<unsigned char>(byte) >> 4];
    literal += digits[byte & 15];
  }
  return literal;
}

// A quote that is the second half of a character is no quote.
std::string textLiteral(const std::string& text) {
  const CodePage& page = CodePage::active();
  std::string literal = "'";
  for (std::size_t offset = 0; offset < text.size(); offset += page.charSize(text, offset)) {
    if (text[offset] == '\'') literal += '\'';
    literal.append(text, offset, page.charSize(text, offset));
  }
  return literal + "'";
}

std::string literalOf(const CallArgument& argument) {
  if (const auto* const text = std::get_if<std::string>(&argument.value)) {
    if (argument.token == imageToken) return hexLiteral(*text);
    return argument.token == decimalToken ? *text : textLiteral(*text);
  }
  if (const auto* const number = std::get_if<std::int64_t>(&argument.value)) return std::to_string(*number);
  if (const auto* const real = std::get_if<double>(&argument.value)) {
    char digits[32];
    return {digits, std::to_chars(digits, std::end(digits), *real, std::chars_format::scientific).ptr};
  }
  return "null";
}

// The names in a declaration such as "@a int, @b decimal(9, 2)".
std::vector<std::string> declaredNames(const std::string& declaration) {
  std::vector<std::string> names;
  for (std::size_t start = declaration.find('@'); start != std::string::npos; start = declaration.find('@', start + 1)) {
    std::size_t end = start;
    while (end < declaration.size() && isNameCharacter(declaration[end])) end++;
    names.push_back(lowerCase(std::string_view(declaration).substr(start, end - start)));
  }
  return names;
}

std::map<std::string, std::string> literalsByName(const std::vector<NamedArgument>& arguments) {
  constexpr std::size_t firstValue = 2;
  std::map<std::string, std::string> literals;
  if (arguments.size() <= firstValue) return literals;

  const auto* const declaration = std::get_if<std::string>(&arguments[1].argument.value);
  const std::vector<std::string> names = declaredNames(declaration ? *declaration : "");
  for (std::size_t index = firstValue; index < arguments.size(); index++) {
    const std::string& name = arguments[index].name;
    if (name.empty() && index - firstValue >= names.size()) break;
    literals[name.empty() ? names[index - firstValue] : lowerCase(name)] = literalOf(arguments[index].argument);
  }
  return literals;
}

// Returns the end of the text, quoted name or comment that begins at `start`, or `start` if there is none.
std::size_t endOfQuoted(std::string_view sql, std::size_t start) {
  constexpr std::pair<std::string_view, std::string_view> quotes[] = {{"'", "'"}, {"\"", "\""}, {"[", "]"}, {"--", "\n"}, {"/*", "*/"}};
  for (const auto& [opening, closing] : quotes) {
    if (!sql.substr(start).starts_with(opening)) continue;
    const CodePage& page = CodePage::active();
    std::size_t offset = start + opening.size();
    while (offset < sql.size() && !sql.substr(offset).starts_with(closing)) offset += page.charSize(sql, offset);
    return std::min(offset + closing.size(), sql.size());
  }
  return start;
}

// Puts literals in the place of variables, whose names are in lower case.
std::string withVariables(std::string_view sql, const std::map<std::string, std::string>& literals) {
  std::string result;
  for (std::size_t offset = 0; offset < sql.size();) {
    std::size_t end = endOfQuoted(sql, offset);
    if (end == offset) {
      while (end < sql.size() && isNameCharacter(sql[end])) end++;
      if (end == offset) end += CodePage::active().charSize(sql, offset);
    }
    const auto literal = literals.find(lowerCase(sql.substr(offset, end - offset)));
    result += literal != literals.end() ? literal->second : sql.substr(offset, end - offset);
    offset = end;
  }
  return result;
}

}  // namespace

std::string joinContinuedLines(std::string_view sql) {
  const CodePage& page = CodePage::active();
  std::string result;
  for (std::size_t offset = 0; offset < sql.size();) {
    const std::string_view rest = sql.substr(offset);
    const std::size_t continuation = rest.starts_with("\\\r\n") ? 3 : rest.starts_with("\\\n") ? 2 : 0;
    const std::size_t size = page.charSize(sql, offset);
    if (continuation == 0) result += rest.substr(0, size);
    offset += std::max(continuation, size);
  }
  return result;
}

std::string withParameters(std::string_view sql, const std::vector<NamedArgument>& arguments) {
  return withVariables(sql, literalsByName(arguments));
}

std::string_view takeOptions(std::string_view sql, bool& hasQuotedNames) {
  static const std::regex statement(
      R"(^\s*set ((ansi_nulls|ansi_warnings|ansi_padding|concat_null_yields_null|arithabort|quoted_identifier|, )+) (on|off)\b)");
  std::match_results<std::string_view::const_iterator> match;
  if (!std::regex_search(sql.begin(), sql.end(), match, statement)) return sql;
  if (match.str(1).ends_with("quoted_identifier")) hasQuotedNames = match.str(3) == "on";
  return sql.substr(std::size_t(match.length()));
}

std::string withBracketedNames(std::string_view sql) {
  std::string result;
  for (std::size_t offset = 0; offset < sql.size();) {
    const std::size_t end = std::max(endOfQuoted(sql, offset), offset + CodePage::active().charSize(sql, offset));
    std::string part(sql.substr(offset, end - offset));
    if (part.size() > 1 && part[0] == '"') {
      part.front() = '[';
      part.back() = ']';
    }
    result += part;
    offset = end;
  }
  return result;
}

std::string withoutUnicode(const std::string& sql) {
  if (sql.find("(nvarchar(4000), ") == std::string::npos) return sql;
  static const std::regex variant(R"(convert\(nvarchar\(4000\), (.*?) \[\w+:sql_variant\]\))");
  static const std::regex comparedText(R"(CONVERT\(nvarchar\(4000\), (RTRIM\(.*?\))\) COLLATE \w+)");
  return std::regex_replace(std::regex_replace(sql, variant, "convert(varchar(255), $1)"), comparedText, "$1");
}

std::string withNumbersOfProcedures(const std::string& sql) {
  if (sql.find("syscomments where") == std::string::npos) return sql;
  return withVariable(sql, "number", "(select case type when 'P' then 1 else 0 end from sysobjects where id = syscomments.id)");
}

std::string withVariable(std::string_view sql, const std::string& name, const std::string& literal) {
  return withVariables(sql, {{name, literal}});
}

}  // namespace tds
