#include "platform/sqlserver/syntax/lexer.h"

#include "platform/sqlserver/errors.h"

namespace platform::sqlserver {
namespace {

constexpr std::string_view reserved[] = {
    "add",       "all",         "alter",      "and",          "any",      "as",          "asc",        "backup",
    "begin",     "between",     "bulk",       "by",           "case",     "check",       "checkpoint", "close",
    "clustered", "commit",      "compute",    "constraint",   "create",   "cross",       "current",    "current_timestamp",
    "cursor",    "database",    "dbcc",       "deallocate",   "declare",  "default",     "delete",     "deny",
    "desc",      "disk",        "distinct",   "drop",         "dump",     "else",        "end",        "exec",
    "execute",   "exists",      "fetch",      "for",          "foreign",  "from",        "full",       "goto",
    "grant",     "group",       "having",     "holdlock",     "identity", "identitycol", "if",         "in",
    "index",     "inner",       "insert",     "into",         "is",       "join",        "key",        "kill",
    "left",      "like",        "load",       "nonclustered", "not",      "null",        "on",         "open",
    "or",        "order",       "outer",      "primary",      "print",    "proc",        "procedure",  "raiserror",
    "readtext",  "reconfigure", "references", "restore",      "return",   "revoke",      "right",      "rollback",
    "save",      "select",      "set",        "setuser",      "shutdown", "table",       "then",       "to",
    "tran",      "transaction", "trigger",    "truncate",     "union",    "unique",      "update",     "updatetext",
    "use",       "user",        "values",     "view",         "waitfor",  "when",        "where",      "while",
    "with",      "writetext"};

constexpr std::string_view longSigns[] = {"*=", "=*", "!=", "!<", "!>", "<=", ">=", "<>"};

char lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }
bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool beginsName(char c) { return (lower(c) >= 'a' && lower(c) <= 'z') || c == '_' || c == '#' || c == '@' || (c & 0x80); }
bool isInName(char c) { return beginsName(c) || isDigit(c) || c == '$'; }
int hexDigit(char c) { return isDigit(c) ? c - '0' : lower(c) >= 'a' && lower(c) <= 'f' ? lower(c) - 'a' + 10 : -1; }

class Lexer {
 public:
  explicit Lexer(std::string_view batch) : batch_(batch) {}

  std::vector<Token> tokens() {
    std::vector<Token> all;
    do {
      skipBlanks();
      Token token;
      token.line = line_;
      token.from = at_;
      read(token);
      token.to = at_;
      all.push_back(std::move(token));
    } while (all.back().kind != Token::end);
    return all;
  }

 private:
  char peek(std::size_t ahead = 0) const { return at_ + ahead < batch_.size() ? batch_[at_ + ahead] : '\0'; }
  bool atEnd() const { return at_ >= batch_.size(); }
  char take() {
    if (batch_[at_] == '\n') line_++;
    return batch_[at_++];
  }
  bool startsWith(std::string_view text) const { return batch_.substr(at_).starts_with(text); }

  void skipBlanks() {
    while (!atEnd()) {
      if (startsWith("--")) {
        while (!atEnd() && peek() != '\n') take();
      } else if (startsWith("/*")) {
        skipComment();
      } else if (peek() == ' ' || (peek() >= '\t' && peek() <= '\r')) {
        take();
      } else {
        return;
      }
    }
  }
  void skipComment() {
    const int line = line_;
    int depth = 0;
    do {
      if (atEnd()) throw ServerError(170, {std::to_string(line), "/*"});
      const int step = startsWith("/*") ? 1 : startsWith("*/") ? -1 : 0;
      depth += step;
      if (step != 0) take();
      take();
    } while (depth > 0);
  }

  void read(Token& token) {
    const char c = peek();
    if (atEnd()) return;
    if (c == '\'' || c == '"') return quoted(token, Token::text, c);
    if (c == '[') return quoted(token, Token::quotedName, ']');
    if (c == '0' && lower(peek(1)) == 'x') return readBytes(token);
    if (isDigit(c) || (c == '.' && isDigit(peek(1)))) return number(token);
    if (c == '$') {
      take();
      number(token);
      token.kind = Token::money;
      return;
    }
    if (beginsName(c)) {
      token.kind = c == '@' ? Token::variable : Token::name;
      while (isInName(peek()) && !atEnd()) token.value += take();
      return;
    }
    sign(token);
  }

  void quoted(Token& token, Token::Kind kind, char close) {
    token.kind = kind;
    take();
    for (;;) {
      if (atEnd()) throw ServerError(105, {token.value.substr(0, 30)});
      const char c = take();
      if (c == close && peek() != close) return;
      if (c == close) take();
      token.value += c;
    }
  }

  void readBytes(Token& token) {
    token.kind = Token::bytes;
    at_ += 2;
    std::vector<int> digits;
    while (hexDigit(peek()) >= 0) digits.push_back(hexDigit(take()));
    if (digits.size() % 2 != 0) digits.insert(digits.begin(), 0);
    for (std::size_t i = 0; i < digits.size(); i += 2) token.value += char(digits[i] * 16 + digits[i + 1]);
  }

  void number(Token& token) {
    const auto digits = [&] {
      while (isDigit(peek())) token.value += take();
    };
    token.kind = Token::whole;
    digits();
    if (peek() == '.') {
      token.kind = Token::decimal;
      token.value += take();
      digits();
    }
    const std::size_t afterSign = peek(1) == '-' || peek(1) == '+' ? 2 : 1;
    if (lower(peek()) == 'e' && isDigit(peek(afterSign))) {
      token.kind = Token::floating;
      for (std::size_t i = 0; i < afterSign; i++) token.value += take();
      digits();
    }
  }

  void sign(Token& token) {
    token.kind = Token::sign;
    for (const std::string_view candidate : longSigns) {
      if (startsWith(candidate)) token.value = candidate;
    }
    if (token.value.empty()) token.value = peek();
    if (std::string_view("()+-*/%,.=<>&|^~;:{}!?\\`").find(token.value[0]) == std::string_view::npos) {
      throw ServerError(170, {std::to_string(line_), token.value});
    }
    at_ += token.value.size();
  }

  std::string_view batch_;
  std::size_t at_ = 0;
  int line_ = 1;
};

}  // namespace

bool sameName(std::string_view a, std::string_view b) {
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) { return lower(x) == lower(y); });
}

bool Token::is(std::string_view wordOrSign) const { return (kind == name || kind == sign) && sameName(value, wordOrSign); }

std::string lowerCase(std::string_view name) {
  std::string small(name);
  std::transform(small.begin(), small.end(), small.begin(), lower);
  return small;
}

bool isReserved(std::string_view word) { return std::binary_search(std::begin(reserved), std::end(reserved), lowerCase(word)); }

std::vector<Token> tokenize(std::string_view batch) { return Lexer(batch).tokens(); }

}  // namespace platform::sqlserver
