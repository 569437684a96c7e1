#include "vantile/crosstab/words.h"

#include <algorithm>

#include "hostapi/text.h"
#include "hostapi/tokenizer.h"
#include "mbcs/mbcs.h"

namespace vn::crosstab {

namespace {

constexpr std::string_view unnamedValue = "val";

bool isNameLetter(char byte) { return vm::isAsciiLetter(byte) || !vm::isAscii(byte); }

// A plain text is short, begins with a letter and has no operators or quotes. It may have blanks.
bool isPlain(std::string_view text) {
  constexpr std::string_view operatorsAndQuotes = "(+)*-/:%='\"";
  const auto occurs = [&](char character) { return mbcs::find(text, character) != mbcs::npos; };
  return !text.empty() && text.size() <= maxNameLength && isNameLetter(text.front()) && std::ranges::none_of(operatorsAndQuotes, occurs);
}

// Returns whether the text begins with a parenthesis that closes at its end.
bool isParenthesized(std::string_view text) {
  if (!text.starts_with('(')) return false;

  vm::Tokenizer tokens(text);
  int depth = 0;
  do {
    const vm::TokenKind kind = tokens.next().kind;
    if (kind == vm::TokenKind::end) return false;
    if (kind == vm::TokenKind::openParen) depth++;
    if (kind == vm::TokenKind::closeParen) depth--;
  } while (depth > 0);
  return tokens.peek().kind == vm::TokenKind::end;
}

}  // namespace

bool isName(std::string_view text) {
  if (!isPlain(text) || vm::equalsIgnoringAsciiCase(text, "column")) return false;

  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    const char byte = text[offset];
    if (!isNameLetter(byte) && !vm::isDigit(byte) && byte != '_' && byte != '$') return false;
  }
  return true;
}

std::string_view totalFunctionOf(std::string_view value) {
  for (const std::string_view function : {"sum", "min", "max", "count", "avg"})
    if (value.starts_with(function) && isParenthesized(value.substr(function.size()))) return function;
  return {};
}

std::optional<std::string_view> aggregateArgumentOf(std::string_view value) {
  constexpr std::string_view ending = " for crosstab)";
  const std::size_t parenthesis = value.find('(');
  if (parenthesis == value.npos || value.size() <= parenthesis + ending.size()) return std::nullopt;

  const std::size_t end = value.size() - ending.size();
  if (!vm::equalsIgnoringAsciiCase(value.substr(end), ending)) return std::nullopt;
  return vm::trimSurroundingBlanks(value.substr(parenthesis + 1, end - parenthesis - 1));
}

std::string valueCaption(std::string_view value) {
  const std::size_t parenthesis = value.find('(');
  if (parenthesis == value.npos) return " ";

  const std::string_view argument = aggregateArgumentOf(value).value_or("");
  return std::string(value.substr(0, parenthesis)) + " of " + std::string(isPlain(argument) ? argument : unnamedValue);
}

std::string valueColumnName(std::string_view value) {
  const std::string_view text = aggregateArgumentOf(value).value_or(value);
  const std::string_view firstWord = text.substr(0, text.find(' '));
  return mbcs::lower(isPlain(text) && isName(firstWord) ? firstWord : unnamedValue);
}

std::string placeholderOf(std::string_view columnExpression) {
  return isName(columnExpression) ? "@" + std::string(columnExpression) : std::string(anyLevelPlaceholder);
}

}  // namespace vn::crosstab
