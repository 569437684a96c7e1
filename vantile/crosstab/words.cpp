#include "vantile/crosstab/words.h"

#include <algorithm>
#include <cstddef>
#include <vector>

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

// Returns the parts of the value that are added or subtracted. A sign behind another operator belongs to its part.
std::vector<std::string_view> termsOf(std::string_view value) {
  std::vector<std::string_view> terms;
  vm::Tokenizer tokens(value);
  std::size_t begin = 0;
  int depth = 0;
  bool followsOperand = false;
  for (vm::Token token = tokens.next(); token.kind != vm::TokenKind::end; token = tokens.next()) {
    if (token.kind == vm::TokenKind::openParen) depth++;
    if (token.kind == vm::TokenKind::closeParen) depth--;

    const bool isSymbol = token.kind == vm::TokenKind::symbol;
    if (isSymbol && depth == 0 && followsOperand && (token.text == "+" || token.text == "-")) {
      terms.push_back(vm::trimSurroundingBlanks(value.substr(begin, token.begin - begin)));
      begin = token.begin + token.text.size();
    }
    followsOperand = !isSymbol;
  }
  terms.push_back(vm::trimSurroundingBlanks(value.substr(begin)));
  return terms;
}

// Whether a term that begins with `function` is a single aggregate or a multiple of one. The ratios of a row do not add up to the ratio of
// its sums, nor do products and powers, and a distinct value counts only once although it is in several cells.
bool isMultipleOfAggregate(std::string_view term, std::string_view function) {
  const bool isExtreme = function == "min" || function == "max";
  vm::Tokenizer tokens(term);
  int depth = 0;
  int aggregateCount = 0;
  bool followsOperand = false;
  for (vm::Token token = tokens.next(); token.kind != vm::TokenKind::end; token = tokens.next()) {
    if (token.kind == vm::TokenKind::openParen) depth++;
    if (token.kind == vm::TokenKind::closeParen) depth--;

    // A column can have the name of a keyword, but keywords stand behind an operand.
    const bool isKeyword = token.kind == vm::TokenKind::word && followsOperand;
    if (isKeyword && vm::equalsIgnoringAsciiCase(token.text, "for")) aggregateCount++;
    if (isKeyword && vm::equalsIgnoringAsciiCase(token.text, "distinct") && !isExtreme) return false;
    followsOperand = token.kind != vm::TokenKind::symbol && token.kind != vm::TokenKind::openParen;

    // The negative of a maximum is a minimum.
    const bool isSign = (token.text == "-" || token.text == "+") && !isExtreme;
    if (token.kind == vm::TokenKind::symbol && depth == 0 && token.text != "*" && token.text != "/" && !isSign) return false;
  }
  return aggregateCount <= 1;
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

std::string_view leadingFunctionOf(std::string_view value) {
  for (const std::string_view function : {"sum", "min", "max", "count", "avg"})
    if (value.starts_with(function) && value.substr(function.size()).starts_with('(')) return function;
  return {};
}

std::string_view totalFunctionOf(std::string_view value) {
  const std::vector<std::string_view> terms = termsOf(value);
  const bool hasTotal = std::ranges::all_of(terms, [&](std::string_view term) {
    const std::string_view function = leadingFunctionOf(term);
    const bool addsUp = function == "sum" || function == "count";
    return !function.empty() && (addsUp || terms.size() == 1) && isMultipleOfAggregate(term, function);
  });
  return hasTotal ? leadingFunctionOf(value) : std::string_view();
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
