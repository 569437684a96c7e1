#include "hostapi/database/kqselect.h"

#include "hostapi/database/sqlname.h"
#include "hostapi/text.h"
#include "hostapi/tokenizer.h"

namespace vm {

namespace {

constexpr int mostNestedSelects = 50;

struct Clause {
  std::string_view between;
  std::string text{};
  bool empty() const { return text.empty(); }
  void add(const std::string& item) { text.append(empty() ? "" : between).append(item); }
  std::string behind(std::string_view keyword) const { return empty() ? "" : std::string(keyword) + text; }
};
struct Clauses {
  Clause columns{", "}, tables{", "}, joins{" and "}, conditions{" "}, groups{", "}, having{" "};
};

// Reads on after a mistake without harm: what comes of it is given up in the end.
class KqselectReader {
 public:
  KqselectReader(std::string_view text, const Transaction& database) : tokens_(text), database_(database) {}

  std::optional<std::string> read() {
    const std::string sql = select();
    expect(tokens_.take(TokenKind::end).has_value());
    return fits_ ? std::optional(sql) : std::nullopt;
  }

 private:
  struct Entry {
    std::string_view keyword;
    Clause Clauses::*clause;
    std::string (KqselectReader::*read)();
  };
  static const std::array<Entry, 7> entries;

  void expect(bool found) { fits_ = fits_ && found; }
  bool takeWord(std::string_view word) { return fits_ && tokens_.take(TokenKind::word, word); }
  void open() { expect(tokens_.take(TokenKind::openParen).has_value()); }
  void close() { expect(tokens_.take(TokenKind::closeParen).has_value()); }
  std::string value(std::string_view key, TokenKind kind = TokenKind::string) {
    expect(tokens_.take(TokenKind::word, key) && tokens_.take(TokenKind::symbol, "="));
    const auto token = tokens_.take(kind);
    expect(token.has_value());
    return std::string(fits_ ? token->text : "");
  }

  std::string nameAs(std::string_view key) {
    const std::string name = sqlName(value(key), database_);
    expect(!name.empty());
    return name;
  }

  std::string name() { return nameAs("NAME"); }
  std::string computed() { return value("NAME"); }
  std::string join() {
    const std::string left = nameAs("LEFT"), comparison = value("OP");
    return left + " " + comparison + " " + nameAs("RIGHT");
  }
  std::string condition() {
    std::string text = value("EXP1");
    text += " " + value("OP") + " ";
    if (takeWord("NEST")) {
      expect(tokens_.take(TokenKind::symbol, "="));
      text += "(" + select() + ")";
    } else {
      text += value("EXP2");
    }
    if (tokens_.peek().kind == TokenKind::word) text += " " + value("LOGIC");
    return text;
  }

  std::string select() {
    expect(++depth_ <= mostNestedSelects);
    std::string sql = simpleSelect();
    while (takeWord("UNION")) sql += " UNION " + simpleSelect();
    Clause order{", "};
    for (;;) {
      if (takeWord("ORDER"))
        order.add(orderKey());
      else if (takeWord("ARG"))
        skipArgument();
      else
        break;
    }
    depth_--;
    return sql + order.behind(" ORDER BY ");
  }

  std::string simpleSelect() {
    expect(takeWord("KQSELECT"));
    open();
    const bool isDistinct = takeWord("DISTINCT");
    Clauses clauses;
    while (fits_ && !tokens_.take(TokenKind::closeParen)) readEntry(clauses);
    expect(!clauses.columns.empty());
    return (isDistinct ? "SELECT DISTINCT " : "SELECT ") + clauses.columns.text + clauses.tables.behind(" FROM ") + where(clauses) +
           clauses.groups.behind(" GROUP BY ") + clauses.having.behind(" HAVING ");
  }

  static std::string where(const Clauses& clauses) {
    if (clauses.joins.empty() || clauses.conditions.empty()) return clauses.joins.behind(" WHERE ") + clauses.conditions.behind(" WHERE ");
    return " WHERE " + clauses.joins.text + " and (" + clauses.conditions.text + ")";  // an "or" among them must not undo the joins
  }

  void readEntry(Clauses& clauses) {
    const Token keyword = tokens_.next();
    const auto entry = std::ranges::find_if(entries, [&](const Entry& e) { return equalsIgnoringAsciiCase(e.keyword, keyword.text); });
    expect(keyword.kind == TokenKind::word && entry != entries.end());
    if (!fits_) return;
    open();
    (clauses.*entry->clause).add((this->*entry->read)());
    close();
  }

  std::string orderKey() {
    open();
    const std::string key = value("NAME");
    const std::string direction = value("ASC", TokenKind::word);
    close();
    const bool isAscending = equalsIgnoringAsciiCase(direction, "yes");
    expect(!key.empty() && (isAscending || equalsIgnoringAsciiCase(direction, "no")));
    const bool isPosition = key.find_first_not_of("0123456789") == key.npos;
    return (isPosition ? key : sqlName(key, database_)) + (isAscending ? " ASC" : " DESC");
  }

  void skipArgument() {  // who retrieves knows them
    open();
    value("NAME");
    value("TYPE", TokenKind::word);
    close();
  }

  Tokenizer tokens_;
  const Transaction& database_;
  bool fits_ = true;
  int depth_ = 0;
};

const std::array<KqselectReader::Entry, 7> KqselectReader::entries = {{
    {"TABLE", &Clauses::tables, &KqselectReader::name},
    {"COLUMN", &Clauses::columns, &KqselectReader::name},
    {"COMPUTE", &Clauses::columns, &KqselectReader::computed},
    {"GROUP", &Clauses::groups, &KqselectReader::name},
    {"JOIN", &Clauses::joins, &KqselectReader::join},
    {"WHERE", &Clauses::conditions, &KqselectReader::condition},
    {"HAVING", &Clauses::having, &KqselectReader::condition},
}};

}  // namespace

bool isKqselect(std::string_view text) { return equalsIgnoringAsciiCase(text.substr(0, 8), "kqselect"); }

std::optional<std::string> kqselectToSql(std::string_view text, const Transaction& database) {
  return KqselectReader(text, database).read();
}

std::optional<std::string> selectToSql(const std::string& text, const Transaction& database) {
  return isKqselect(text) ? kqselectToSql(text, database) : text;
}

}  // namespace vm
