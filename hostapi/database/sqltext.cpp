#include "hostapi/database/sqltext.h"

#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

constexpr std::size_t npos = std::string_view::npos;

enum class Sql { word, name, literal, sign, end };  // name: in double quotes or square brackets
struct Piece {
  Sql kind = Sql::end;
  std::size_t begin = 0, end = 0;
  int depth = 0;  // of brackets around it; a bracket counts as outside
};

bool isNameChar(char c) {
  return (asciiLower(c) >= 'a' && asciiLower(c) <= 'z') || isDigit(c) || c == '_' || c == '@' || c == '#' || c == '$' ||
         static_cast<unsigned char>(c) >= 128;
}
bool isBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }
bool isComment(std::string_view sql, std::size_t pos) {
  const std::string_view begin = sql.substr(pos, 2);
  return begin == "--" || begin == "/*";
}

class Scanner {
 public:
  explicit Scanner(std::string_view sql) : sql_(sql) {}

  Piece next() {
    skipBlanksAndComments();
    const std::size_t begin = place_;
    if (begin == sql_.size()) return {Sql::end, begin, begin, depth_};
    const char c = sql_[begin];
    place_ = skipQuoted(sql_, begin);
    if (place_ > begin) return {c == '\'' ? Sql::literal : Sql::name, begin, place_, depth_};
    if (isNameChar(c)) {
      while (place_ < sql_.size() && isNameChar(sql_[place_])) place_ += mbcs::charSize(sql_, place_);
      return {Sql::word, begin, place_, depth_};
    }
    place_++;
    if (c == ')' && depth_ > 0) depth_--;
    return {Sql::sign, begin, place_, c == '(' ? depth_++ : depth_};
  }

 private:
  void skipBlanksAndComments() {
    while (place_ < sql_.size()) {
      const std::size_t end = isBlank(sql_[place_]) ? place_ + 1 : isComment(sql_, place_) ? skipQuoted(sql_, place_) : place_;
      if (end == place_) return;
      place_ = end;
    }
  }

  std::string_view sql_;
  std::size_t place_ = 0;
  int depth_ = 0;
};

std::vector<Piece> piecesOf(std::string_view sql) {
  std::vector<Piece> pieces;
  Scanner scanner(sql);
  do pieces.push_back(scanner.next());
  while (pieces.back().kind != Sql::end);
  return pieces;
}

std::string_view textOf(std::string_view sql, const Piece& piece) { return sql.substr(piece.begin, piece.end - piece.begin); }
bool isSign(std::string_view sql, const Piece& piece, char sign) { return piece.kind == Sql::sign && sql[piece.begin] == sign; }

bool isOneOf(std::string_view sql, const Piece& piece, std::span<const std::string_view> words) {
  const auto same = [&](std::string_view word) { return equalsIgnoringAsciiCase(textOf(sql, piece), word); };
  return piece.kind == Sql::word && std::any_of(words.begin(), words.end(), same);
}
bool isWord(std::string_view sql, const Piece& piece, std::string_view word) { return isOneOf(sql, piece, {&word, 1}); }

std::string unquoted(std::string_view text) {
  if (text.empty() || (text[0] != '"' && text[0] != '[')) return std::string(text);
  const char close = text[0] == '[' ? ']' : '"';
  std::string name;
  for (std::size_t i = 1; i + 1 < text.size(); i++) {
    name += text[i];
    if (text[i] == close) i++;
  }
  return name;
}

// Reads "owner.table" from piece `at` on and moves behind it.
std::vector<std::string> readName(std::string_view sql, std::span<const Piece> pieces, std::size_t& at) {
  std::vector<std::string> parts(1);
  for (;; at++) {
    if (pieces[at].kind == Sql::word || pieces[at].kind == Sql::name)
      parts.back() = unquoted(textOf(sql, pieces[at]));
    else if (isSign(sql, pieces[at], '.'))
      parts.emplace_back();
    else
      return parts;
    const bool more = isSign(sql, pieces[at], '.') || isSign(sql, pieces[at + 1], '.');
    if (!more) {
      at++;
      return parts;
    }
  }
}

}  // namespace

std::size_t skipQuoted(std::string_view sql, std::size_t pos) {
  if (isComment(sql, pos)) {
    const bool isLine = sql[pos] == '-';
    const std::size_t end = isLine ? sql.find('\n', pos) : sql.find("*/", pos + 2);
    return end == npos ? sql.size() : isLine ? end : end + 2;
  }
  const char open = pos < sql.size() ? sql[pos] : ' ', close = open == '[' ? ']' : open;
  if (open != '\'' && open != '"' && open != '[') return pos;
  for (pos++; pos < sql.size(); pos += mbcs::charSize(sql, pos)) {
    if (sql[pos] != close) continue;
    if (sql.substr(pos + 1, 1) != std::string_view(&close, 1)) return pos + 1;
    pos++;  // doubled: part of the text
  }
  return pos;
}

bool isKeywordAt(std::string_view sql, std::size_t pos, std::string_view keyword) {
  if (pos > 0 && pos <= sql.size() && isNameChar(sql[pos - 1])) return false;
  for (std::size_t i = 0; i < keyword.size();) {
    if (keyword[i] == ' ') {
      const std::size_t before = pos;
      while (pos < sql.size() && isBlank(sql[pos])) pos++;
      if (pos == before) return false;
      i++;
      continue;
    }
    const std::size_t end = std::min(keyword.find(' ', i), keyword.size());
    if (pos > sql.size() || !equalsIgnoringAsciiCase(sql.substr(pos, end - i), keyword.substr(i, end - i))) return false;
    pos += end - i;
    i = end;
  }
  return pos >= sql.size() || !isNameChar(sql[pos]);
}

std::size_t findKeyword(std::string_view sql, std::string_view keyword, std::size_t from, bool nested) {
  Scanner scanner(sql);
  for (Piece piece = scanner.next(); piece.kind != Sql::end; piece = scanner.next()) {
    const bool counts = piece.kind == Sql::word && piece.begin >= from && (nested || piece.depth == 0);
    if (counts && isKeywordAt(sql, piece.begin, keyword)) return piece.begin;
  }
  return npos;
}

std::size_t whereInsertPoint(std::string_view sql) {
  static constexpr std::string_view clauses[] = {"group by", "having", "union", "order by", "compute", "for"};
  Scanner scanner(sql);
  for (Piece piece = scanner.next(); piece.kind != Sql::end; piece = scanner.next()) {
    if (piece.kind != Sql::word || piece.depth > 0) continue;
    const auto begins = [&](std::string_view clause) { return isKeywordAt(sql, piece.begin, clause); };
    if (std::any_of(std::begin(clauses), std::end(clauses), begins)) return piece.begin;
  }
  return npos;
}

std::string selectColumnExpr(std::string_view sql, int column) {
  const std::vector<Piece> pieces = piecesOf(sql);
  std::size_t at = 0;
  while (pieces[at].kind != Sql::end && !(pieces[at].depth == 0 && isWord(sql, pieces[at], "select"))) at++;
  if (pieces[at].kind == Sql::end) return {};
  at++;
  static constexpr std::string_view quantifiers[] = {"distinct", "all"};
  if (isOneOf(sql, pieces[at], quantifiers)) at++;
  if (isWord(sql, pieces[at], "top")) {
    at++;
    if (isSign(sql, pieces[at], '('))
      while (pieces[at].kind != Sql::end && !(isSign(sql, pieces[at], ')') && pieces[at].depth == 0)) at++;
    at++;
    if (isWord(sql, pieces[at], "percent")) at++;
  }

  static constexpr std::string_view ends[] = {"from", "into", "union", "where", "order"};
  for (int number = 1;; number++) {
    const std::size_t first = at;
    const auto inside = [&](const Piece& piece) {
      return piece.kind != Sql::end && (piece.depth > 0 || !(isSign(sql, piece, ',') || isOneOf(sql, piece, ends)));
    };
    while (inside(pieces[at])) at++;
    if (at == first) return {};

    const std::span<const Piece> item(&pieces[first], at - first);
    const bool all = isSign(sql, item.back(), '*') && (item.size() == 1 || isSign(sql, item[item.size() - 2], '.'));
    if (all) return {};  // nobody knows how many columns it stands for
    if (number < column) {
      if (!isSign(sql, pieces[at], ',')) return {};
      at++;
      continue;
    }

    std::size_t begin = 0, count = item.size();
    if (count > 2 && item[0].kind != Sql::sign && isSign(sql, item[1], '=')) {  // name = expression
      begin = 2;
    } else if (count > 1 && item.back().kind != Sql::sign) {
      static constexpr std::string_view noOperands[] = {"collate", "zone"};
      const Piece& before = item[count - 2];
      const bool prefixed = item.back().kind == Sql::literal && before.kind == Sql::word && before.end == item.back().begin;  // N'text'
      const bool operand = !prefixed && (before.kind != Sql::sign || isSign(sql, before, ')'));
      if (isWord(sql, before, "as"))
        count -= 2;
      else if (operand && !isWord(sql, item.back(), "end") && !isOneOf(sql, before, noOperands))
        count--;
    }
    return std::string(sql.substr(item[begin].begin, item[count - 1].end - item[begin].begin));
  }
}

std::vector<TableRef> referencedTables(std::string_view sql) {
  static constexpr std::string_view clauses[] = {"where",  "group", "having", "order", "union",  "compute", "for",      "option",
                                                 "select", "on",    "join",   "inner", "left",   "right",   "full",     "cross",
                                                 "outer",  "with",  "set",    "as",    "values", "except",  "intersect"};
  const std::vector<Piece> pieces = piecesOf(sql);
  std::vector<TableRef> tables;
  std::vector<bool> inFrom(1);  // at each depth of brackets: may a comma be followed by a table?
  bool tableNext = false;
  for (std::size_t at = 0; pieces[at].kind != Sql::end;) {
    const Piece& piece = pieces[at];
    if (tableNext && (piece.kind == Sql::name || (piece.kind == Sql::word && !isOneOf(sql, piece, clauses)))) {
      tableNext = false;
      const std::vector<std::string> parts = readName(sql, pieces, at);
      TableRef table{{}, parts.back(), {}};
      for (std::size_t i = 0; i + 1 < parts.size(); i++) table.owner += (i ? "." : "") + parts[i];
      if (isWord(sql, pieces[at], "as")) at++;
      if (pieces[at].kind == Sql::name || (pieces[at].kind == Sql::word && !isOneOf(sql, pieces[at], clauses)))
        table.alias = unquoted(textOf(sql, pieces[at++]));
      const auto same = [&](const TableRef& other) {
        return equalsIgnoringAsciiCase(other.owner, table.owner) && equalsIgnoringAsciiCase(other.name, table.name);
      };
      if (std::none_of(tables.begin(), tables.end(), same)) tables.push_back(std::move(table));
      continue;
    }
    if (isSign(sql, piece, '(')) {
      inFrom.push_back(tableNext);
    } else if (isSign(sql, piece, ')')) {
      if (inFrom.size() > 1) inFrom.pop_back();
      tableNext = false;
    } else if (isSign(sql, piece, ',')) {
      tableNext = inFrom.back();
    } else if (isWord(sql, piece, "from")) {
      tableNext = inFrom.back() = true;
    } else if (isWord(sql, piece, "join")) {
      tableNext = true;
    } else if (isOneOf(sql, piece, clauses) && !isWord(sql, piece, "on") && !isWord(sql, piece, "as")) {
      static constexpr std::string_view joins[] = {"inner", "left", "right", "full", "cross", "outer", "with"};
      if (!isOneOf(sql, piece, joins)) tableNext = inFrom.back() = false;
    }
    at++;
  }
  return tables;
}

ColumnNameParts splitColumnName(std::string_view name) {
  const std::vector<Piece> pieces = piecesOf(name);
  std::size_t at = 0;
  std::vector<std::string> parts = readName(name, pieces, at);
  ColumnNameParts result;
  const auto isNumber = [&](const Piece& piece) { return piece.kind == Sql::word && isDigit(name[piece.begin]); };
  result.isPlain =
      pieces[at].kind == Sql::end && parts.size() <= 3 && !parts.back().empty() && std::none_of(pieces.begin(), pieces.end(), isNumber);
  if (!result.isPlain) return result;
  parts.insert(parts.begin(), 3 - parts.size(), "");
  result.owner = parts[0];
  result.table = parts[1];
  result.column = parts[2];
  return result;
}

std::string quoteLiteral(std::string_view text) {
  std::string quoted;
  quoted.reserve(text.size() + 2);
  for (const char c : text) {
    quoted += c;
    if (c == '\'') quoted += c;
  }
  return quoted;
}

}  // namespace vm
