// The grammar of a structured SELECT is the following. An upper-case word without quotes, such as NAME, stands for NAME="string".
//
//   query     := select {"UNION" select} {order | argument}
//   select    := "KQSELECT(" ["DISTINCT"] {entry} ")"
//   entry     := ("TABLE" | "COLUMN" | "COMPUTE" | "GROUP") "(" NAME ")"
//              | "JOIN(" LEFT OP RIGHT [PRESERVE] ")"
//              | ("WHERE" | "HAVING") "(" condition ")"
//   condition := EXP1 OP (EXP2 | "NEST=" query) [LOGIC]
//   order     := "ORDER(" NAME "ASC=" ("yes" | "no") ")"
//   argument  := "ARG(" NAME "TYPE=" word ")"
//
// PRESERVE makes the join an outer one. It repeats the operand whose table keeps all its rows. If the driver has no condition for an outer
// join, the join is written into the FROM clause.
#include "hostapi/database/kqselect.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "hostapi/database/outerjoin.h"
#include "hostapi/database/sqlname.h"
#include "hostapi/text.h"
#include "hostapi/tokenizer.h"

namespace vm {
namespace {

constexpr std::string_view kqselectKeyword = "KQSELECT";

// This limit keeps a hostile definition from overflowing the stack.
constexpr int maxQueryDepth = 50;

// Collects the items of one clause of the SQL statement.
struct Clause {
  std::string_view separator;
  std::string text{};

  bool empty() const { return text.empty(); }
  void add(const std::string& item) {
    if (!item.empty()) text.append(empty() ? "" : separator).append(item);
  }

  // Returns the keyword followed by the items, or an empty string if there are no items.
  std::string withKeyword(std::string_view keyword) const { return empty() ? "" : std::string(keyword) + text; }
};

struct Clauses {
  Clause columns{", "};
  Clause tables{", "};
  Clause joins{" and "};
  Clause conditions{" "};
  Clause groups{", "};
  Clause having{" "};

  // The tables once more, and the outer joins that are not among `joins`.
  std::vector<std::string> tableNames{};
  std::vector<OuterJoin> outerJoins{};

  // Returns the FROM and WHERE clauses, or nullopt if the outer joins are impossible.
  std::optional<std::string> fromAndWhere() const {
    if (outerJoins.empty()) return tables.withKeyword(" FROM ") + whereClause();

    std::vector<std::string> terms = splitAtAnd(joins.text);
    for (std::string& condition : splitAtAnd(conditions.text)) terms.push_back(std::move(condition));
    return fromClauseWithJoins(tableNames, outerJoins, std::move(terms));
  }

  std::string whereClause() const {
    if (joins.empty()) return conditions.withKeyword(" WHERE ");
    if (conditions.empty()) return joins.withKeyword(" WHERE ");

    // Without the parentheses, an OR among the conditions would bypass the joins.
    return " WHERE " + joins.text + " and (" + conditions.text + ")";
  }
};

// A recursive-descent parser whose functions return the SQL for what they have parsed. A syntax error only clears `isValid_`, which ends
// all loops; the text built after that is discarded.
class KqselectParser {
 public:
  KqselectParser(std::string_view text, const Transaction& database) : tokens_(text), database_(database) {}

  std::optional<std::string> parse() {
    std::string sql = parseQuery();
    expectToken(TokenKind::end);
    if (!isValid_) return std::nullopt;
    return sql;
  }

 private:
  // An entry of a KQSELECT list, the clause to which it contributes, and the function that parses what is inside its parentheses.
  struct EntryKind {
    std::string_view keyword;
    Clause Clauses::*clause;
    std::string (KqselectParser::*parseContent)();
  };
  static const std::array<EntryKind, 7> entryKinds;

  void require(bool condition) { isValid_ = isValid_ && condition; }
  void expectToken(TokenKind kind) { require(tokens_.take(kind).has_value()); }
  bool acceptWord(std::string_view word) { return isValid_ && tokens_.take(TokenKind::word, word); }

  // Parses `key = value` and returns the value.
  std::string parseAttribute(std::string_view key, TokenKind valueKind = TokenKind::string) {
    require(tokens_.take(TokenKind::word, key) && tokens_.take(TokenKind::symbol, "="));
    const auto value = tokens_.take(valueKind);
    require(value.has_value());
    return std::string(isValid_ ? value->text : "");
  }

  // Parses an attribute whose value names a table or a column.
  std::string parseNameAttribute(std::string_view key) {
    const std::string name = sqlName(parseAttribute(key), database_);
    require(!name.empty());
    return name;
  }

  std::string parseQuery() {
    depth_++;
    require(depth_ <= maxQueryDepth);

    std::string sql = parseSelect();
    while (acceptWord("UNION")) sql += " UNION " + parseSelect();

    Clause order{", "};
    while (true) {
      if (acceptWord("ORDER")) {
        order.add(parseOrderKey());
      } else if (acceptWord("ARG")) {
        skipArgument();
      } else {
        break;
      }
    }

    depth_--;
    return sql + order.withKeyword(" ORDER BY ");
  }

  std::string parseSelect() {
    require(acceptWord(kqselectKeyword));
    expectToken(TokenKind::openParen);
    const bool isDistinct = acceptWord("DISTINCT");

    Clauses clauses;
    Clauses* const enclosing = std::exchange(clauses_, &clauses);
    while (isValid_ && !tokens_.take(TokenKind::closeParen)) parseEntry(clauses);
    clauses_ = enclosing;

    const std::optional<std::string> fromAndWhere = clauses.fromAndWhere();
    require(!clauses.columns.empty() && fromAndWhere);
    return clauses.columns.withKeyword(isDistinct ? "SELECT DISTINCT " : "SELECT ") + fromAndWhere.value_or("") +
           clauses.groups.withKeyword(" GROUP BY ") + clauses.having.withKeyword(" HAVING ");
  }

  void parseEntry(Clauses& clauses) {
    const Token keyword = tokens_.next();
    const auto hasKeyword = [&](const EntryKind& kind) { return equalsIgnoringAsciiCase(kind.keyword, keyword.text); };
    const auto kind = std::ranges::find_if(entryKinds, hasKeyword);
    require(keyword.kind == TokenKind::word && kind != entryKinds.end());
    if (!isValid_) return;

    expectToken(TokenKind::openParen);
    Clause& clause = clauses.*kind->clause;
    clause.add((this->*kind->parseContent)());
    expectToken(TokenKind::closeParen);
  }

  std::string parseName() { return parseNameAttribute("NAME"); }

  std::string parseTable() {
    clauses_->tableNames.push_back(parseName());
    return clauses_->tableNames.back();
  }

  // The NAME of a computed column is an SQL expression, so it is not quoted.
  std::string parseExpression() { return parseAttribute("NAME"); }

  // Returns an empty string if the join belongs in the FROM clause.
  std::string parseJoin() {
    const std::string left = parseNameAttribute("LEFT");
    const std::string comparison = parseAttribute("OP");
    const std::string right = parseNameAttribute("RIGHT");
    if (tokens_.peek().kind != TokenKind::word) return left + " " + comparison + " " + right;

    const std::string preserved = parseNameAttribute("PRESERVE");
    const bool preservesLeft = equalsIgnoringAsciiCase(preserved, left);
    require(preservesLeft || equalsIgnoringAsciiCase(preserved, right));

    const std::string condition = database_.outerJoinCondition({left, right, comparison, preservesLeft ? left : right});
    if (condition.empty()) {
      clauses_->outerJoins.push_back({.preservedColumn = preservesLeft ? left : right,
                                      .optionalColumn = preservesLeft ? right : left,
                                      .condition = left + " " + comparison + " " + right});
    }
    return condition;
  }

  std::string parseCondition() {
    std::string sql = parseAttribute("EXP1");
    sql += " " + parseAttribute("OP") + " ";

    if (acceptWord("NEST")) {
      require(tokens_.take(TokenKind::symbol, "="));
      sql += "(" + parseQuery() + ")";
    } else {
      sql += parseAttribute("EXP2");
    }

    if (tokens_.peek().kind == TokenKind::word) sql += " " + parseAttribute("LOGIC");
    return sql;
  }

  std::string parseOrderKey() {
    expectToken(TokenKind::openParen);
    const std::string key = parseAttribute("NAME");
    const std::string ascending = parseAttribute("ASC", TokenKind::word);
    expectToken(TokenKind::closeParen);

    const bool isAscending = equalsIgnoringAsciiCase(ascending, "yes");
    require(!key.empty() && (isAscending || equalsIgnoringAsciiCase(ascending, "no")));

    const bool isColumnPosition = std::ranges::all_of(key, isDigit);
    return (isColumnPosition ? key : sqlName(key, database_)) + (isAscending ? " ASC" : " DESC");
  }

  // Arguments add nothing to the SQL; the definition declares them a second time for the retrieve.
  void skipArgument() {
    expectToken(TokenKind::openParen);
    parseAttribute("NAME");
    parseAttribute("TYPE", TokenKind::word);
    expectToken(TokenKind::closeParen);
  }

  Tokenizer tokens_;
  const Transaction& database_;

  // The clauses of the innermost SELECT that is being parsed.
  Clauses* clauses_ = nullptr;

  bool isValid_ = true;
  int depth_ = 0;
};

const std::array<KqselectParser::EntryKind, 7> KqselectParser::entryKinds = {{
    {"TABLE", &Clauses::tables, &KqselectParser::parseTable},
    {"COLUMN", &Clauses::columns, &KqselectParser::parseName},
    {"COMPUTE", &Clauses::columns, &KqselectParser::parseExpression},
    {"GROUP", &Clauses::groups, &KqselectParser::parseName},
    {"JOIN", &Clauses::joins, &KqselectParser::parseJoin},
    {"WHERE", &Clauses::conditions, &KqselectParser::parseCondition},
    {"HAVING", &Clauses::having, &KqselectParser::parseCondition},
}};

}  // namespace

bool isKqselect(std::string_view text) { return equalsIgnoringAsciiCase(text.substr(0, kqselectKeyword.size()), kqselectKeyword); }

std::optional<std::string> kqselectToSql(std::string_view text, const Transaction& database) {
  return KqselectParser(text, database).parse();
}

std::optional<std::string> selectToSql(const std::string& text, const Transaction& database) {
  return isKqselect(text) ? kqselectToSql(text, database) : text;
}

}  // namespace vm
