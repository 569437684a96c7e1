#include "hostapi/database/sqltext.h"

#include <algorithm>
#include <span>
#include <utility>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {
namespace {

using mbcs::npos;

// ---- Characters and comments ----

bool isSqlNameChar(char c) {
  constexpr unsigned char firstNonAscii = 0x80;
  const bool isLetter = (asciiLower(c) >= 'a' && asciiLower(c) <= 'z') || static_cast<unsigned char>(c) >= firstNonAscii;
  return isLetter || isDigit(c) || c == '_' || c == '@' || c == '#' || c == '$';
}

bool isSqlSpace(char c) { return static_cast<unsigned char>(c) <= ' '; }

bool isOpeningQuote(char c) { return c == '\'' || c == '"' || c == '['; }

char closingQuoteFor(char openingQuote) { return openingQuote == '[' ? ']' : openingQuote; }

// Returns the offset just after the comment that begins at `offset`, or `offset` if none begins there.
std::size_t skipComment(std::string_view sql, std::size_t offset) {
  const auto nextIs = [&](std::string_view delimiter) { return sql.substr(offset).starts_with(delimiter); };
  if (nextIs("--")) return std::min(sql.find('\n', offset), sql.size());
  if (!nextIs("/*")) return offset;

  // Block comments nest, as they do on the server. If the two disagreed, an argument could be placed inside a comment and end it.
  int depth = 0;
  do {
    const int depthChange = nextIs("/*") ? 1 : nextIs("*/") ? -1 : 0;
    depth += depthChange;
    offset += depthChange == 0 ? 1 : 2;
  } while (depth > 0 && offset < sql.size());
  return offset;
}

std::size_t skipSpaceAndComments(std::string_view sql, std::size_t offset) {
  while (offset < sql.size()) {
    const std::size_t next = isSqlSpace(sql[offset]) ? offset + 1 : skipComment(sql, offset);
    if (next == offset) break;
    offset = next;
  }
  return offset;
}

// Returns `text` with each occurrence of the character `quote` doubled.
std::string withDoubledQuotes(std::string_view text, char quote) {
  std::string result;
  result.reserve(text.size() + 2);

  std::size_t begin = 0;
  for (std::size_t found = mbcs::find(text, quote); found != npos; found = mbcs::find(text, quote, begin)) {
    result.append(text, begin, found + 1 - begin);
    result += quote;
    begin = found + 1;
  }
  result.append(text, begin);
  return result;
}

// ---- Tokens ----

struct SqlToken {
  enum Kind { word, quotedName, stringLiteral, punctuation, end };

  Kind kind = end;

  // A view into the statement, including any quotes.
  std::string_view text;

  std::size_t offset = 0;

  // The number of parentheses around the token. A parenthesis itself counts as outside its pair.
  int depth = 0;

  std::size_t endOffset() const { return offset + text.size(); }
  bool is(char symbol) const { return kind == punctuation && text[0] == symbol; }
  bool is(std::string_view keyword) const { return kind == word && equalsIgnoringAsciiCase(text, keyword); }
  bool isOneOf(std::span<const std::string_view> keywords) const {
    return std::ranges::any_of(keywords, [this](std::string_view keyword) { return is(keyword); });
  }
};

// Reads a statement token by token, skipping white space and comments. After the last token it keeps returning SqlToken::end.
class SqlScanner {
 public:
  explicit SqlScanner(std::string_view sql) : sql_(sql) { advance(); }

  const SqlToken& peek() const { return current_; }
  bool atEnd() const { return current_.kind == SqlToken::end; }

  SqlToken take() {
    const SqlToken token = current_;
    advance();
    return token;
  }

  // Consumes the next token if it is this symbol or keyword.
  template <typename SymbolOrKeyword>
  bool accept(SymbolOrKeyword expected) {
    if (!current_.is(expected)) return false;
    advance();
    return true;
  }

 private:
  void advance() {
    const std::size_t begin = offset_ = skipSpaceAndComments(sql_, offset_);
    const SqlToken::Kind kind = scanToken();
    current_ = {kind, sql_.substr(begin, offset_ - begin), begin, depth_};

    if (current_.is('(')) depth_++;
    if (current_.is(')') && depth_ > 0) current_.depth = --depth_;
  }

  SqlToken::Kind scanToken() {
    if (offset_ == sql_.size()) return SqlToken::end;

    const char first = sql_[offset_];
    if (isOpeningQuote(first)) {
      offset_ = skipQuoted(sql_, offset_);
      return first == '\'' ? SqlToken::stringLiteral : SqlToken::quotedName;
    }
    if (isSqlNameChar(first)) {
      while (offset_ < sql_.size() && isSqlNameChar(sql_[offset_])) offset_ += mbcs::charSize(sql_, offset_);
      return SqlToken::word;
    }
    offset_++;
    return SqlToken::punctuation;
  }

  std::string_view sql_;
  std::size_t offset_ = 0;
  int depth_ = 0;
  SqlToken current_;
};

// Returns the offset of the first word at or after `from` with which one of the keywords begins, or npos.
std::size_t findAnyKeyword(std::string_view sql, std::span<const std::string_view> keywords, std::size_t from, KeywordScope scope) {
  for (SqlScanner scanner(sql); !scanner.atEnd();) {
    const SqlToken token = scanner.take();
    if (token.kind != SqlToken::word || token.offset < from) continue;
    if (token.depth > 0 && scope == KeywordScope::outermostLevel) continue;

    const auto beginsHere = [&](std::string_view keyword) { return isKeywordAt(sql, token.offset, keyword); };
    if (std::ranges::any_of(keywords, beginsHere)) return token.offset;
  }
  return npos;
}

// Consumes a name such as "sales..emp" and returns its parts without quotes. An omitted part is empty.
std::vector<std::string> parseQualifiedName(SqlScanner& scanner) {
  std::vector<std::string> parts;
  do {
    const bool hasPart = scanner.peek().kind == SqlToken::word || scanner.peek().kind == SqlToken::quotedName;
    parts.push_back(hasPart ? unquote(scanner.take().text) : std::string());
  } while (scanner.accept('.'));
  return parts;
}

// ---- The select list ----

// Advances to the first item of the outermost select list, or to the end if the statement has none.
void skipToSelectList(SqlScanner& scanner) {
  while (!scanner.atEnd()) {
    const SqlToken token = scanner.take();
    if (token.depth == 0 && token.is("select")) break;
  }
  if (!scanner.accept("distinct")) scanner.accept("all");
  if (!scanner.accept("top")) return;

  // The limit is a number or an expression in parentheses.
  if (scanner.accept('(')) {
    while (!scanner.atEnd() && scanner.peek().depth > 0) scanner.take();
  }
  scanner.take();
  scanner.accept("percent");
}

// Consumes the tokens of one item of a select list, up to the comma or keyword that ends it.
std::vector<SqlToken> takeSelectItem(SqlScanner& scanner) {
  static constexpr std::string_view listEnds[] = {"from", "into", "union", "where", "order"};
  const auto endsItem = [](const SqlToken& token) { return token.depth == 0 && (token.is(',') || token.isOneOf(listEnds)); };

  std::vector<SqlToken> item;
  while (!scanner.atEnd() && !endsItem(scanner.peek())) item.push_back(scanner.take());
  return item;
}

// Returns whether the item is "*" or "table.*".
bool isWildcard(std::span<const SqlToken> item) { return item.back().is('*') && (item.size() == 1 || item[item.size() - 2].is('.')); }

// An alias is written "alias = expression", "expression AS alias" or "expression alias".
std::span<const SqlToken> withoutAlias(std::span<const SqlToken> item) {
  if (item.size() > 2 && item[0].kind != SqlToken::punctuation && item[1].is('=')) return item.subspan(2);
  if (item.size() < 2 || item.back().kind == SqlToken::punctuation) return item;

  const SqlToken& last = item.back();
  const SqlToken& previous = item[item.size() - 2];
  if (previous.is("as")) return item.first(item.size() - 2);

  // Without AS, the last token is an alias only if a complete expression precedes it.
  static constexpr std::string_view keywordsWithOperand[] = {"collate", "zone"};
  const bool followsOperator = (previous.kind == SqlToken::punctuation && !previous.is(')')) || previous.isOneOf(keywordsWithOperand);
  const bool isPrefixedLiteral =
      last.kind == SqlToken::stringLiteral && previous.kind == SqlToken::word && previous.endOffset() == last.offset;
  if (followsOperator || isPrefixedLiteral || last.is("end")) return item;
  return item.first(item.size() - 1);
}

// ---- FROM clauses ----

constexpr std::string_view keywordsWithinFrom[] = {"join", "inner", "left", "right", "full", "cross", "outer", "on", "with", "as"};
constexpr std::string_view keywordsEndingFrom[] = {"where",  "group",  "having", "order",  "union",  "compute",  "for",
                                                   "option", "select", "set",    "values", "except", "intersect"};

bool canNameTable(const SqlToken& token) {
  if (token.kind == SqlToken::quotedName) return true;
  return token.kind == SqlToken::word && !token.isOneOf(keywordsWithinFrom) && !token.isOneOf(keywordsEndingFrom);
}

// Consumes "owner.table AS alias", of which only the table's name is required.
TableRef parseTableRef(SqlScanner& scanner) {
  const std::vector<std::string> parts = parseQualifiedName(scanner);
  TableRef table;
  table.name = parts.back();
  for (std::size_t i = 0; i + 1 < parts.size(); i++) table.owner += (i > 0 ? "." : "") + parts[i];

  scanner.accept("as");
  if (canNameTable(scanner.peek())) table.alias = unquote(scanner.take().text);
  return table;
}

void addTableOnce(std::vector<TableRef>& tables, TableRef table) {
  const auto isSameTable = [&](const TableRef& other) {
    return mbcs::compareNoCase(other.owner, table.owner) == 0 && mbcs::compareNoCase(other.name, table.name) == 0;
  };
  const auto known = std::ranges::find_if(tables, isSameTable);
  if (known == tables.end()) {
    tables.push_back(std::move(table));
  } else {
    known->isRepeated = true;
  }
}

}  // namespace

// ---- Quoting ----

// A lead byte at the end of `text` is harmless here, because no code page allows a single quote as a trail byte.
std::string quoteLiteral(std::string_view text) { return withDoubledQuotes(text, '\''); }

std::string bracketName(std::string_view name) {
  std::string quoted = "[" + withDoubledQuotes(name, ']');

  // A closing bracket is a valid trail byte. Directly after a lone lead byte it would become half of a character and not end the name.
  if (mbcs::endsWithLoneLeadByte(name)) quoted += ' ';
  return quoted + "]";
}

std::string unquote(std::string_view token) {
  if (token.empty() || !isOpeningQuote(token[0])) return std::string(token);

  const char closingQuote = closingQuoteFor(token[0]);
  const std::size_t end = std::min(findClosingQuote(token, 0), token.size());
  std::string content;
  for (std::size_t offset = 1; offset < end;) {
    const std::size_t size = mbcs::charSize(token, offset);
    content += token.substr(offset, size);
    offset += token[offset] == closingQuote ? 2 : size;
  }
  return content;
}

std::size_t findClosingQuote(std::string_view sql, std::size_t offset) {
  const char closingQuote = closingQuoteFor(sql[offset]);
  const auto isDoubled = [&](std::size_t quote) { return quote + 1 < sql.size() && sql[quote + 1] == closingQuote; };

  std::size_t found = mbcs::find(sql, closingQuote, offset + 1);
  while (found != npos && isDoubled(found)) found = mbcs::find(sql, closingQuote, found + 2);
  return found;
}

std::size_t skipQuoted(std::string_view sql, std::size_t offset) {
  if (offset >= sql.size()) return offset;
  if (!isOpeningQuote(sql[offset])) return skipComment(sql, offset);

  const std::size_t closingQuote = findClosingQuote(sql, offset);
  return closingQuote == npos ? sql.size() : closingQuote + 1;
}

std::vector<std::string_view> tokensOf(std::string_view sql) {
  std::vector<std::string_view> tokens;
  for (SqlScanner scanner(sql); !scanner.atEnd();) tokens.push_back(scanner.take().text);
  return tokens;
}

// ---- Keywords ----

bool isKeywordAt(std::string_view sql, std::size_t offset, std::string_view keyword) {
  if (offset > sql.size()) return false;
  if (offset > 0 && isSqlNameChar(sql[mbcs::charStart(sql, offset - 1)])) return false;

  for (const char expected : keyword) {
    if (offset == sql.size()) return false;

    if (expected == ' ') {
      const std::size_t nextWord = skipSpaceAndComments(sql, offset);
      if (nextWord == offset) return false;
      offset = nextWord;
    } else {
      if (asciiLower(sql[offset]) != asciiLower(expected)) return false;
      offset++;
    }
  }
  return offset == sql.size() || !isSqlNameChar(sql[offset]);
}

std::size_t findKeyword(std::string_view sql, std::string_view keyword, std::size_t from, KeywordScope scope) {
  return findAnyKeyword(sql, {&keyword, 1}, from, scope);
}

std::size_t whereInsertPoint(std::string_view sql) {
  static constexpr std::string_view clausesAfterWhere[] = {"group by", "having", "union", "order by", "compute", "for"};
  return findAnyKeyword(sql, clausesAfterWhere, 0, KeywordScope::outermostLevel);
}

// ---- Columns and tables ----

std::string selectColumnExpr(std::string_view sql, int column) {
  SqlScanner scanner(sql);
  skipToSelectList(scanner);

  for (int number = 1;; number++) {
    // A wildcard stands for an unknown number of columns, so the items after it cannot be numbered.
    const std::vector<SqlToken> item = takeSelectItem(scanner);
    if (item.empty() || isWildcard(item)) return {};

    if (number >= column) {
      const std::span<const SqlToken> expression = withoutAlias(item);
      if (expression.empty()) return {};
      return std::string(sql.substr(expression.front().offset, expression.back().endOffset() - expression.front().offset));
    }
    if (!scanner.accept(',')) return {};
  }
}

std::vector<TableRef> referencedTables(std::string_view sql) {
  std::vector<TableRef> tables;
  bool expectsTable = false;

  // For each level of parentheses, this records whether the scanner is in a FROM clause, where a comma is followed by a table.
  std::vector<bool> inFromClause{false};

  for (SqlScanner scanner(sql); !scanner.atEnd();) {
    if (expectsTable && canNameTable(scanner.peek())) {
      addTableOnce(tables, parseTableRef(scanner));
      expectsTable = false;
      continue;
    }

    const SqlToken token = scanner.take();
    if (token.is('(')) {
      inFromClause.push_back(expectsTable);
    } else if (token.is(')')) {
      if (inFromClause.size() > 1) inFromClause.pop_back();
      expectsTable = false;
    } else if (token.is(',')) {
      expectsTable = inFromClause.back();
    } else if (token.is("join")) {
      expectsTable = true;
    } else if (token.is("from") || token.isOneOf(keywordsEndingFrom)) {
      expectsTable = token.is("from");
      inFromClause.back() = expectsTable;
    }
  }
  return tables;
}

ColumnNameParts splitColumnName(std::string_view text) {
  // A number such as 1.5 would otherwise pass for a qualified name.
  for (SqlScanner scanner(text); !scanner.atEnd();) {
    if (isDigit(scanner.take().text[0])) return {};
  }

  constexpr std::size_t maxParts = 3;
  SqlScanner scanner(text);
  std::vector<std::string> parts = parseQualifiedName(scanner);
  if (!scanner.atEnd() || parts.size() > maxParts || parts.back().empty()) return {};

  parts.insert(parts.begin(), maxParts - parts.size(), "");
  return {.owner = parts[0], .table = parts[1], .column = parts[2], .isPlain = true};
}

}  // namespace vm
