#include "platform/sqlserver/syntax/lexer.h"

#include <algorithm>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

constexpr std::string_view reservedWords[] = {"add",        "all",
                                              "alter",      "and",
                                              "any",        "as",
                                              "asc",        "backup",
                                              "begin",      "between",
                                              "break",      "bulk",
                                              "by",         "case",
                                              "check",      "checkpoint",
                                              "close",      "clustered",
                                              "commit",     "compute",
                                              "constraint", "continue",
                                              "create",     "cross",
                                              "current",    "current_timestamp",
                                              "cursor",     "database",
                                              "dbcc",       "deallocate",
                                              "declare",    "default",
                                              "delete",     "deny",
                                              "desc",       "disk",
                                              "distinct",   "drop",
                                              "dump",       "else",
                                              "end",        "exec",
                                              "execute",    "exists",
                                              "fetch",      "for",
                                              "foreign",    "from",
                                              "full",       "goto",
                                              "grant",      "group",
                                              "having",     "holdlock",
                                              "identity",   "identitycol",
                                              "if",         "in",
                                              "index",      "inner",
                                              "insert",     "into",
                                              "is",         "join",
                                              "key",        "kill",
                                              "left",       "like",
                                              "load",       "nonclustered",
                                              "not",        "null",
                                              "on",         "open",
                                              "or",         "order",
                                              "outer",      "primary",
                                              "print",      "proc",
                                              "procedure",  "raiserror",
                                              "readtext",   "reconfigure",
                                              "references", "restore",
                                              "return",     "revoke",
                                              "right",      "rollback",
                                              "save",       "select",
                                              "set",        "setuser",
                                              "shutdown",   "table",
                                              "then",       "to",
                                              "tran",       "transaction",
                                              "trigger",    "truncate",
                                              "union",      "unique",
                                              "update",     "updatetext",
                                              "use",        "user",
                                              "values",     "view",
                                              "waitfor",    "when",
                                              "where",      "while",
                                              "with",       "writetext"};
static_assert(std::ranges::is_sorted(reservedWords));

constexpr std::string_view twoCharacterSymbols[] = {"*=", "=*", "!=", "!<", "!>", "<=", ">=", "<>"};
constexpr std::string_view oneCharacterSymbols = "()+-*/%,.=<>&|^~;:{}!?\\`";

// The error for an unclosed quote shows this many characters of the text.
constexpr int quoteExcerptLength = 30;

bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isLetter(char c) { return asciiLower(c) >= 'a' && asciiLower(c) <= 'z'; }
bool isWhitespace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool startsWord(char c) { return isLetter(c) || c == '_' || c == '#' || c == '@' || !isAscii({&c, 1}); }
bool continuesWord(char c) { return startsWord(c) || isDigit(c) || c == '$'; }
bool isHexDigit(char c) { return isDigit(c) || (asciiLower(c) >= 'a' && asciiLower(c) <= 'f'); }
int hexDigitValue(char c) { return isDigit(c) ? c - '0' : asciiLower(c) - 'a' + 10; }

class Lexer {
 public:
  explicit Lexer(std::string_view batch) : batch_(batch) {}

  Token next() {
    skipWhitespaceAndComments();
    const int line = line_;
    const std::size_t begin = position_;

    Token token = scanToken();
    token.line = line;
    token.begin = begin;
    token.end = position_;
    return token;
  }

 private:
  bool atEnd() const { return position_ >= batch_.size(); }
  char peek(std::size_t ahead = 0) const { return position_ + ahead < batch_.size() ? batch_[position_ + ahead] : '\0'; }

  char take() {
    if (batch_[position_] == '\n') line_++;
    return batch_[position_++];
  }

  // `text` must not contain a line break.
  bool accept(std::string_view text) {
    if (!batch_.substr(position_).starts_with(text)) return false;
    position_ += text.size();
    return true;
  }

  std::string takeWhile(bool (*belongs)(char)) {
    std::string text;
    while (belongs(peek())) text += take();
    return text;
  }

  void skipWhitespaceAndComments() {
    while (true) {
      if (accept("--")) {
        while (!atEnd() && peek() != '\n') take();
      } else if (accept("/*")) {
        skipBlockComment();
      } else if (isWhitespace(peek())) {
        take();
      } else {
        return;
      }
    }
  }

  // Block comments nest.
  void skipBlockComment() {
    const int firstLine = line_;
    for (int depth = 1; depth > 0;) {
      if (atEnd()) throw ServerError(ErrorCode::syntaxError, {std::to_string(firstLine), "/*"});
      if (accept("/*")) {
        depth++;
      } else if (accept("*/")) {
        depth--;
      } else {
        take();
      }
    }
  }

  Token scanToken() {
    if (atEnd()) return {Token::Kind::end};

    // The prefix N of a text in Unicode makes no difference, since all texts are.
    if (accept("'") || accept("N'") || accept("n'")) return {Token::Kind::string, scanQuoted('\'')};
    if (accept("\"")) return {Token::Kind::string, scanQuoted('"'), /*hasDoubleQuotes=*/true};
    if (accept("[")) return {Token::Kind::bracketedName, scanQuoted(']')};
    if (accept("0x") || accept("0X")) return {Token::Kind::binary, scanHexBytes()};
    if (accept("$")) return {Token::Kind::money, scanNumber().value};

    const char first = peek();
    if (isDigit(first) || (first == '.' && isDigit(peek(1)))) return scanNumber();
    if (startsWord(first)) return {first == '@' ? Token::Kind::variable : Token::Kind::word, takeWhile(continuesWord)};
    return {Token::Kind::symbol, scanSymbol()};
  }

  // A doubled closing quote stands for itself.
  std::string scanQuoted(char closingQuote) {
    std::string text;
    while (!atEnd()) {
      const char c = take();
      if (c == closingQuote && !accept({&closingQuote, 1})) return text;
      text += c;
    }
    throw ServerError(ErrorCode::unclosedQuote, {substring(text, 1, quoteExcerptLength)});
  }

  std::string scanHexBytes() {
    std::string digits = takeWhile(isHexDigit);
    if (digits.size() % 2 != 0) digits.insert(digits.begin(), '0');

    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2) bytes += char(hexDigitValue(digits[i]) * 16 + hexDigitValue(digits[i + 1]));
    return bytes;
  }

  Token scanNumber() {
    Token token{Token::Kind::integer, takeWhile(isDigit)};
    if (accept(".")) {
      token.kind = Token::Kind::decimal;
      token.value += "." + takeWhile(isDigit);
    }

    const std::size_t exponentPrefix = peek(1) == '-' || peek(1) == '+' ? 2 : 1;
    if (asciiLower(peek()) == 'e' && isDigit(peek(exponentPrefix))) {
      token.kind = Token::Kind::floating;
      for (std::size_t i = 0; i < exponentPrefix; i++) token.value += take();
      token.value += takeWhile(isDigit);
    }
    return token;
  }

  std::string scanSymbol() {
    for (const std::string_view symbol : twoCharacterSymbols) {
      if (accept(symbol)) return std::string(symbol);
    }

    const std::string symbol(1, take());
    if (oneCharacterSymbols.find(symbol) == std::string_view::npos)
      throw ServerError(ErrorCode::syntaxError, {std::to_string(line_), symbol});
    return symbol;
  }

  std::string_view batch_;
  std::size_t position_ = 0;
  int line_ = 1;
};

}  // namespace

bool Token::is(std::string_view wordOrSymbol) const {
  return (kind == Kind::word || kind == Kind::symbol) && sameName(value, wordOrSymbol);
}

std::vector<Token> tokenize(std::string_view batch) {
  Lexer lexer(batch);
  std::vector<Token> tokens;
  do {
    tokens.push_back(lexer.next());
  } while (tokens.back().kind != Token::Kind::end);
  return tokens;
}

bool isReserved(std::string_view word) { return std::binary_search(std::begin(reservedWords), std::end(reservedWords), lowerCase(word)); }

std::string bracketedIfNeeded(const std::string& name) {
  constexpr std::string_view nameCharacters = "abcdefghijklmnopqrstuvwxyz_0123456789";
  const bool isWord = lowerCase(name).find_first_not_of(nameCharacters) == name.npos && tokenize(name)[0].kind == Token::Kind::word;
  const bool isFunction = std::ranges::count(functionsWithoutParentheses, lowerCase(name)) > 0;
  return isWord && !isFunction && !isReserved(name) ? name : inBrackets(name);
}

}  // namespace platform::sqlserver
