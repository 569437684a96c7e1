// The parser's functions for SELECT and its clauses.

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/parser.h"

namespace platform::sqlserver {
namespace {

// This is the most that SQLite can join.
constexpr int maxJoinedTables = 64;

constexpr std::string_view lockingHints[] = {"holdlock", "updlock", "tablockx"};
constexpr std::string_view unsupportedSetOperators[] = {"except", "intersect", "minus"};
constexpr std::string_view hintsWithoutEffect[] = {"nolock", "paglock", "tablock"};

struct OuterJoin {
  std::string_view keyword;
  TableSource::Join join;
};
constexpr OuterJoin outerJoins[] = {
    {"left", TableSource::Join::left}, {"right", TableSource::Join::right}, {"full", TableSource::Join::full}};

int countTables(const TableSource& source) {
  return source.sides.empty() ? 1 : countTables(source.sides[0]) + countTables(source.sides[1]);
}

}  // namespace

void Parser::refuseSetOperator() const {
  const bool precedesQuery = peek(1).is("select") || (peek(1).is("(") && peek(2).is("select"));
  if (!precedesQuery) return;
  for (const std::string_view word : unsupportedSetOperators)
    if (peek().is(word)) throw notSupported(word);
}

Query Parser::parseQuery() {
  Query query;
  query.selects.push_back(parseSelect());
  while (accept("union")) {
    const bool isUnionAll = accept("all");
    query.selects.push_back(parseSelect());
    query.selects.back().isUnionAll = isUnionAll;
  }

  refuseSetOperator();
  if (accept("order")) {
    expect("by");
    query.orderBy = parseList(&Parser::parseSortKey);
  }

  if (peek().is("compute")) throw notSupported("compute");
  if (peek().is("for")) throw notSupported("for browse");
  return query;
}

std::shared_ptr<const Query> Parser::parseSubquery() {
  const NestingGuard guard(*this);
  expect("(");
  auto query = std::make_shared<Query>(parseQuery());
  if (!query->orderBy.empty()) throw notSupported("order by in a subquery");
  expect(")");
  return query;
}

Select Parser::parseSelect() {
  expect("select");
  Select select;
  select.distinct = accept("distinct");
  if (!select.distinct) accept("all");
  select.items = parseList(&Parser::parseSelectItem);
  parseSelectClauses(select);
  return select;
}

void Parser::parseSelectClauses(Select& select) {
  if (peek().is("into")) throw notSupported("select into");
  if (accept("from")) select.from = parseList(&Parser::parseJoinedTables);
  select.where = parseWhere();

  if (accept("group")) {
    expect("by");
    if (peek().is("all")) throw notSupported("group by all");
    select.groupBy = parseList(&Parser::parseValue);
    if (peek().is("with")) throw notSupported("group by with");
  }
  if (accept("having")) select.having = parseCondition();
}

// An item is `*`, `alias = value`, or a value that `alias` or `AS alias` may follow. An alias may also be written as a string.
SelectItem Parser::parseSelectItem() {
  const auto atAlias = [this] { return atName() || peek().kind == Token::Kind::string; };
  if (peek().kind == Token::Kind::variable && peek(1).is("=")) throw notSupported("an assignment in a query that returns rows");
  if (accept("*")) return {Expression{Expression::Kind::allColumns}};

  if (peek(1).is("=") && atAlias()) {
    std::string alias = take().value;
    expect("=");
    return {parseValue(), std::move(alias)};
  }

  SelectItem item{parseValue()};
  refuseSetOperator();
  if (accept("as") && !atAlias()) fail();
  if (atAlias()) item.alias = take().value;
  return item;
}

SortKey Parser::parseSortKey() {
  SortKey key{parseValue()};
  key.descending = accept("desc");
  if (!key.descending) accept("asc");
  return key;
}

std::optional<Expression> Parser::parseWhere() {
  if (!accept("where")) return std::nullopt;
  if (peek().is("current")) throw notSupported("where current of");
  return parseCondition();
}

TableSource Parser::parseJoinedTables() {
  const NestingGuard guard(*this);
  TableSource left = parseTable();

  for (auto join = parseJoinKeywords(); join != TableSource::Join::none; join = parseJoinKeywords()) {
    TableSource joined{.join = join};
    joined.sides.push_back(std::move(left));
    joined.sides.push_back(parseTable());
    if (countTables(joined) > maxJoinedTables) throw notSupported("a join of so many tables");

    if (join != TableSource::Join::cross) {
      expect("on");
      joined.joinCondition = parseCondition();
    }
    left = std::move(joined);
  }
  return left;
}

TableSource::Join Parser::parseJoinKeywords() {
  if (accept("join")) return TableSource::Join::inner;

  if (peek().is("inner") || peek().is("cross")) {
    const bool isCross = take().is("cross");
    expect("join");
    return isCross ? TableSource::Join::cross : TableSource::Join::inner;
  }

  for (const OuterJoin& outer : outerJoins) {
    if (!accept(outer.keyword)) continue;
    accept("outer");
    expect("join");
    return outer.join;
  }
  return TableSource::Join::none;
}

TableSource Parser::parseTable() {
  if (accept("(")) {
    if (peek().is("select")) throw notSupported("a query in FROM");
    TableSource joined = parseJoinedTables();
    expect(")");
    return joined;
  }

  TableSource source{parseObjectName()};
  refuseSetOperator();
  if (accept("as") || atName()) source.alias = parseName();
  source.holdsLock = accept("holdlock");

  if (accept("(")) {
    for (const bool holdsLock : parseList(&Parser::parseTableHint)) source.holdsLock = source.holdsLock || holdsLock;
    expect(")");
  }
  return source;
}

bool Parser::parseTableHint() {
  const Token& token = take();
  const auto isToken = [&](std::string_view hint) { return token.is(hint); };
  if (std::ranges::any_of(lockingHints, isToken)) return true;
  if (std::ranges::any_of(hintsWithoutEffect, isToken)) return false;
  throw notSupported("table hint " + token.value);
}

}  // namespace platform::sqlserver
