#include "vantile/rows/query/criterion.h"

#include <algorithm>
#include <utility>

#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/quoting.h"
#include "hostapi/text.h"
#include "hostapi/tokenizer.h"
#include "vantile/record/columns.h"

namespace vn {

namespace {

using vm::Token;
using vm::Tokenizer;
using vm::TokenKind;

bool isAtEnd(Tokenizer& tokens) { return tokens.peek().kind == TokenKind::end; }

std::string takeConnector(Tokenizer& tokens) {
  const std::string word(tokens.peek().text);
  return tokens.take(TokenKind::word, "and") || tokens.take(TokenKind::word, "or") ? word : "";
}

// Returns an empty text, and consumes nothing, if no comparison comes next.
std::string takeComparison(Tokenizer& tokens) {
  for (const char* const symbol : {"=", "<>", "<", "<=", ">", ">="})
    if (tokens.take(TokenKind::symbol, symbol)) return symbol;
  for (const char* const word : {"like", "in"})
    if (tokens.take(TokenKind::word, word)) return word;

  const Token first = tokens.peek();
  if (tokens.take(TokenKind::word, "not") && tokens.take(TokenKind::word, "like")) return "not like";
  tokens.rewindTo(first);
  return {};
}

// All digits are kept, because a double could not hold those of a decimal. Where a point separates thousands, "1.000" is a thousand. A
// program may set a criterion in its own notation, and in a list only a point can separate the decimals.
std::optional<std::string> toNumber(std::string_view text) {
  if (std::optional<std::string> literal = vm::toNumberLiteral(vm::UserText(text))) return literal;

  std::string withDecimalPoint(text);
  std::ranges::replace(withDecimalPoint, '.', vm::localeSettings().decimalSeparator);
  return vm::toNumberLiteral(vm::UserText(withDecimalPoint));
}

// Takes the source text up to the next comma or the end of the list. A negative amount may have parentheses of its own.
std::string_view takeItemText(Tokenizer& tokens) {
  const std::size_t begin = tokens.position();
  std::size_t end = begin;
  int openParens = 0;
  while (!isAtEnd(tokens)) {
    const Token& token = tokens.peek();
    const bool isSeparator = token.kind == TokenKind::symbol && token.text == ",";
    if (openParens == 0 && (isSeparator || token.kind == TokenKind::closeParen)) break;

    openParens += token.kind == TokenKind::openParen ? 1 : token.kind == TokenKind::closeParen ? -1 : 0;
    end = tokens.next().end;
  }
  return tokens.slice(begin, end);
}

// Takes a text in quotes, without them. Inside of it, a doubled quote stands for one, as in SQL.
std::optional<std::string> takeQuotedText(Tokenizer& tokens) {
  std::optional<Token> part = tokens.take(TokenKind::string);
  if (!part) return std::nullopt;

  std::string text(part->text);
  const char quote = tokens.slice(part->begin, part->end).front();
  while (tokens.peek().kind == TokenKind::string && tokens.peek().begin == part->end &&
         tokens.slice(part->end, part->end + 1).front() == quote) {
    part = tokens.take(TokenKind::string);
    text.append(1, quote).append(part->text);
  }
  return text;
}

// Numbers and dates need no quotes, and texts only if they are more than a word.
std::optional<std::string> takeListItem(Tokenizer& tokens, VnValueType type) {
  if (isNumericType(type)) return toNumber(takeItemText(tokens));
  if (std::optional<std::string> quoted = takeQuotedText(tokens)) return quoted;

  const std::string item(isDateTimeType(type) ? takeItemText(tokens) : tokens.take(TokenKind::word).value_or(Token()).text);
  return item.empty() ? std::nullopt : std::optional(item);
}

bool takeValueList(Tokenizer& tokens, VnValueType type, Criterion& criterion) {
  if (!tokens.take(TokenKind::openParen)) return false;
  do {
    std::optional<std::string> item = takeListItem(tokens, type);
    if (!item) return false;
    criterion.values.push_back(std::move(*item));
  } while (tokens.take(TokenKind::symbol, ","));
  return tokens.take(TokenKind::closeParen) && isAtEnd(tokens);
}

std::string inQuotes(std::string_view text) {
  return text.find_first_of("'~") == text.npos ? "'" + std::string(text) + "'" : vm::quoteWithTildes(text, vm::quoteAndTilde);
}

// Returns the name if the text is exactly ":name", otherwise an empty text.
std::string referencedName(std::string_view text) {
  if (!text.starts_with(':')) return {};

  Tokenizer tokens(text.substr(1));
  const std::optional<Token> name = tokens.take(TokenKind::word);
  const bool isPlainName = name && name->begin == 0 && name->text.find('.') == name->text.npos;
  return isPlainName && isAtEnd(tokens) ? std::string(name->text) : "";
}

// Without quotes, the whole rest of the text is the value.
bool takeSingleValue(Tokenizer& tokens, VnValueType type, Criterion& criterion) {
  std::optional<std::string> value(tokens.rest());
  criterion.reference = referencedName(*value);
  if (!criterion.reference.empty()) return true;

  if (std::optional<std::string> quoted = takeQuotedText(tokens)) {
    if (!isAtEnd(tokens)) return false;
    value = std::move(quoted);
  }

  // In a pattern, the percent sign stands for any characters.
  const bool isPattern = criterion.comparison.ends_with("like") && value->find('%') != value->npos;
  if (isNumericType(type)) value = isPattern ? std::nullopt : toNumber(*value);
  if (value) criterion.values.push_back(std::move(*value));
  return value.has_value();
}

// A text without a comparison must have a value, and must not begin with a symbol that looks like a mistyped comparison. Numbers are
// checked as a whole later, and may begin with a currency symbol.
bool beginsWithValue(Tokenizer& tokens, VnValueType type) {
  const Token& token = tokens.peek();
  if (token.kind == TokenKind::symbol && !isNumericType(type)) return token.text == "+" || token.text == "-" || token.text == ":";
  return token.kind != TokenKind::end;
}

}  // namespace

std::optional<Criterion> parseCriterion(std::string_view text, VnValueType type) {
  Tokenizer tokens(text);
  Criterion criterion{.connector = takeConnector(tokens), .comparison = takeComparison(tokens)};
  if (criterion.comparison.empty()) {
    if (!beginsWithValue(tokens, type)) return std::nullopt;
    criterion.comparison = "=";
  }

  const bool hasValue = criterion.comparison == "in" ? takeValueList(tokens, type, criterion) : takeSingleValue(tokens, type, criterion);

  // A zero byte would end the statement on its way to the database.
  const auto hasZeroByte = [](const std::string& value) { return value.find('\0') != value.npos; };
  if (!hasValue || std::ranges::any_of(criterion.values, hasZeroByte)) return std::nullopt;
  return criterion;
}

bool isCriterionKeyword(std::string_view text) {
  constexpr std::string_view keywords[] = {"and", "or", "in", "like"};
  return std::ranges::any_of(keywords, [&](std::string_view keyword) { return vm::equalsIgnoringAsciiCase(text, keyword); });
}

std::string criterionForText(std::string_view text) {
  const Criterion equality{.comparison = "=", .values = {std::string(text)}};
  return text.empty() || parseCriterion(text, VnValueType::character) == equality ? std::string(text) : inQuotes(text);
}

std::string textOfCriterion(std::string_view criterion) {
  Tokenizer tokens(criterion);
  const std::optional<Token> quoted = tokens.take(TokenKind::string);
  return std::string(quoted && criterionForText(quoted->text) == criterion ? quoted->text : criterion);
}

bool meetsRequirement(std::span<const Criterion> criteria) {
  const auto isEquality = [](const Criterion& criterion) { return criterion.comparison == "="; };
  if (std::ranges::none_of(criteria, isEquality)) return false;
  if (std::ranges::all_of(criteria, isEquality)) return true;

  const auto narrows = [](const Criterion& criterion) { return vm::equalsIgnoringAsciiCase(criterion.connector, "and"); };
  return (criteria[0].connector.empty() || narrows(criteria[0])) && std::ranges::all_of(criteria.subspan(1), narrows);
}

}  // namespace vn
