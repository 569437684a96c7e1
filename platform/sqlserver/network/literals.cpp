#include "platform/sqlserver/network/literals.h"

#include <cstddef>

#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// Appends the inside of a constant. A backslash before a line break continues the constant on the next line, and both disappear. What is
// left of the doubled backslash and the doubled line break is one of each.
void appendProtected(std::string& sql, std::string_view inside) {
  for (std::size_t i = 0; i < inside.size(); i++) {
    sql += inside[i];
    if (inside[i] != '\\') continue;

    const std::string_view rest = inside.substr(i + 1);
    const std::string_view lineBreak = rest.starts_with("\r\n") ? rest.substr(0, 2) : rest.starts_with('\n') ? rest.substr(0, 1) : "";
    if (!lineBreak.empty()) sql.append("\\").append(lineBreak);
  }
}

// Returns the offset behind the constant, name or comment that begins at `begin`, or `begin` if there is none.
std::size_t endOfQuoted(std::string_view sql, std::size_t begin) {
  const std::string_view rest = sql.substr(begin);
  const auto endAfter = [&](std::string_view text) {
    const std::size_t end = sql.find(text, begin + 2);
    return end == sql.npos ? sql.size() : end + text.size();
  };
  if (rest.starts_with("--")) return endAfter("\n");
  if (rest.starts_with("/*")) return endAfter("*/");
  if (rest.empty() || std::string_view("'\"[").find(rest[0]) == std::string_view::npos) return begin;

  // A doubled quote stands for itself.
  const char closingQuote = rest[0] == '[' ? ']' : rest[0];
  std::size_t end = sql.find(closingQuote, begin + 1);
  while (end != sql.npos && sql.substr(end + 1).starts_with(closingQuote)) end = sql.find(closingQuote, end + 2);
  return end == sql.npos ? sql.size() : end + 1;
}

}  // namespace

std::string textLiteral(std::string_view text, bool knowsUnicode) {
  std::string quoted;
  for (const char c : text) quoted.append(c == '\'' ? 2 : 1, c);

  std::string literal = knowsUnicode && !isAscii(text) ? "N'" : "'";
  appendProtected(literal, quoted);
  return literal + "'";
}

std::string binaryLiteral(std::string_view bytes) { return "0x" + toHexadecimal(bytes); }

std::string protectLiterals(std::string_view sql, bool knowsUnicode) {
  const bool hasLineContinuation = sql.find("\\\n") != sql.npos || sql.find("\\\r") != sql.npos;
  if (!hasLineContinuation && (isAscii(sql) || !knowsUnicode)) return std::string(sql);

  std::string result;
  for (std::size_t position = 0; position < sql.size();) {
    const std::size_t end = endOfQuoted(sql, position);
    if (end == position) {
      result += sql[position++];
      continue;
    }

    const std::string_view quoted = sql.substr(position, end - position);
    const bool isConstant = quoted[0] == '\'';
    const bool hasPrefix = !result.empty() && (result.back() == 'N' || result.back() == 'n');
    if (isConstant && knowsUnicode && !hasPrefix && !isAscii(quoted)) result += 'N';
    if (isConstant || quoted[0] == '"') {
      appendProtected(result, quoted);
    } else {
      result += quoted;
    }
    position = end;
  }
  return result;
}

std::string quotedName(const std::string& name, bool knowsBrackets) { return knowsBrackets ? inBrackets(name) : bracketedIfNeeded(name); }

}  // namespace platform::sqlserver
