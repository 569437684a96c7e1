#include "platform/sqlserver/syntax/parser.h"

#include <algorithm>
#include <utility>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

constexpr int maxNestingDepth = 200;

// A syntax error shows at most this many characters of the token.
constexpr int tokenExcerptLength = 60;

// Removes a name in brackets or double quotes from the front of `text`. Returns an empty string if none is there.
std::string takeQuotedName(std::string_view& text) {
  if (!text.starts_with('[') && !text.starts_with('"')) return {};
  const char closing = text[0] == '[' ? ']' : '"';

  std::string name;
  for (text.remove_prefix(1); !text.empty(); text.remove_prefix(1)) {
    if (text[0] == closing) {
      text.remove_prefix(1);
      if (!text.starts_with(closing)) break;
    }
    name += text[0];
  }
  return name;
}

bool mayContainPassword(std::string_view batch) {
  const std::string text = lowerCase(batch);
  return text.find("sp_addlogin") != std::string::npos || text.find("sp_password") != std::string::npos;
}

}  // namespace

ObjectName splitObjectName(std::string_view text) {
  ObjectName object;
  while (true) {
    object.name = takeQuotedName(text);
    const std::size_t period = text.find('.');
    object.name += text.substr(0, period);
    if (period == std::string_view::npos) return object;

    // Surplus parts stay in the name of the database, so that the text cannot name an object of another one by accident.
    object = {.database = object.database.empty() ? object.owner : object.database + "." + object.owner, .owner = object.name};
    text.remove_prefix(period + 1);
  }
}

// An error quotes the place where it occurs, which must not be a password.
Program parseBatch(std::string_view text) {
  try {
    return Parser(text).parseWholeBatch();
  } catch (ServerError& error) {
    const std::size_t quote = error.text.find('\'');
    if (quote != std::string::npos && mayContainPassword(text)) error.text.replace(quote, error.text.rfind('\'') + 1 - quote, "'...'");
    throw;
  }
}

std::vector<ProcedureParameter> parseParameters(std::string_view text) { return Parser(text).parseWholeParameterList(); }
ObjectName parseProcedureName(std::string_view text) { return Parser(text).parseWholeProcedureName(); }
Expression parseExpression(std::string_view text) { return Parser(text).parseWholeExpression(); }

Expression Parser::parseWholeExpression() {
  Expression expression = parseOr();
  if (!atEnd()) fail();
  return expression;
}

Parser::NestingGuard::NestingGuard(Parser& parser) : depth_(parser.nestingDepth_) {
  if (++depth_ > maxNestingDepth) throw tooComplex();
}

const Token& Parser::peek(std::size_t ahead) const { return tokens_[std::min(position_ + ahead, tokens_.size() - 1)]; }

const Token& Parser::take() {
  const Token& token = tokens_[position_];
  if (token.kind != Token::Kind::end) position_++;
  return token;
}

bool Parser::accept(std::string_view wordOrSymbol) {
  if (!peek().is(wordOrSymbol)) return false;
  take();
  return true;
}

void Parser::expect(std::string_view wordOrSymbol) {
  if (!accept(wordOrSymbol)) fail();
}

void Parser::fail() const {
  const Token& token = peek();
  const std::string_view spelling = source_.substr(token.begin, token.end - token.begin);
  throw ServerError(ErrorCode::syntaxError, {std::to_string(token.line), substring(spelling, 1, tokenExcerptLength)});
}

std::string Parser::sourceSince(std::size_t tokenIndex) const {
  const std::size_t begin = tokens_[tokenIndex].begin;
  return std::string(source_.substr(begin, tokens_[position_ - 1].end - begin));
}

bool Parser::atName() const {
  const Token& token = peek();
  return token.kind == Token::Kind::bracketedName || (token.kind == Token::Kind::word && !isReserved(token.value));
}

std::string Parser::parseName() {
  if (!atName()) fail();
  return take().value;
}

std::vector<std::string> Parser::parseNamesInParentheses() {
  expect("(");
  std::vector<std::string> names = parseList(&Parser::parseName);
  expect(")");
  return names;
}

std::int64_t Parser::parseInteger() {
  const bool isNegative = accept("-");
  if (peek().kind != Token::Kind::integer || peek().value.size() > maxNarrowPrecision) fail();
  const std::int64_t number = std::stoll(take().value);
  return isNegative ? -number : number;
}

std::vector<std::string> Parser::parseDottedName(std::size_t maxParts) {
  std::vector<std::string> parts{parseName()};
  while (accept(".")) {
    if (peek().is(".")) {
      parts.emplace_back();
    } else {
      parts.push_back(peek().is("identitycol") || peek().is("*") ? take().value : parseName());
    }
    if (parts.size() > maxParts) fail();
  }

  parts.insert(parts.begin(), maxParts - parts.size(), std::string());
  return parts;
}

ObjectName Parser::parseObjectName() {
  std::vector<std::string> parts = parseDottedName(3);
  if (parts.back() == "*") fail();
  return {.database = std::move(parts[0]), .owner = std::move(parts[1]), .name = std::move(parts[2])};
}

}  // namespace platform::sqlserver
