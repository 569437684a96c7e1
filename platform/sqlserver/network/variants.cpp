#include "platform/sqlserver/network/variants.h"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "platform/sqlserver/network/tokens.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

using Tokens = std::span<const Token>;

bool isName(const Token& token) {
  return token.kind == Token::Kind::bracketedName || token.kind == Token::Kind::string ||
         (token.kind == Token::Kind::word && !isReserved(token.value));
}

std::string_view textOf(std::string_view sql, Tokens tokens) {
  return sql.substr(tokens.front().begin, tokens.back().end - tokens.front().begin);
}

// Returns the position of the first token from `start` on that meets the condition and stands outside all parentheses, or that of the end.
template <typename Condition>
std::size_t findOutside(Tokens tokens, std::size_t start, const Condition& condition) {
  int depth = 0;
  std::size_t position = start;
  for (; position + 1 < tokens.size(); position++) {
    if (depth == 0 && condition(tokens[position])) break;
    if (tokens[position].is("(")) depth++;
    if (tokens[position].is(")")) depth--;
  }
  return position;
}

// Returns the position behind SELECT and the words that can precede the first column.
std::size_t beginOfList(Tokens tokens) {
  std::size_t position = 1;
  if (isOneOf(tokens[position], {"all", "distinct"})) position++;
  if (!tokens[position].is("top")) return position;

  position++;
  if (tokens[position].is("(")) position = findOutside(tokens, position + 1, [](const Token& token) { return token.is(")"); });
  position++;
  while (isOneOf(tokens[position], {"percent", "with", "ties"})) position++;
  return position;
}

// Removes the column's name from an item of the list, which can stand on either side of the expression.
Tokens expressionOf(Tokens item, const std::string& name) {
  const auto namesColumn = [&](const Token& token) { return isName(token) && sameName(token.value, name); };
  if (item.size() > 2 && item[1].is("=") && namesColumn(item[0])) return item.subspan(2);
  if (item.size() < 2 || !namesColumn(item.back())) return item;

  const Token& previous = item[item.size() - 2];
  if (previous.is("as")) return item.first(item.size() - 2);
  const bool endsExpression = previous.kind != Token::Kind::symbol || previous.is(")");
  return endsExpression ? item.first(item.size() - 1) : item;
}

// Returns the expressions of the list, each without its name. A star stands for all columns, if their names tell them apart.
std::vector<std::string> expressionsOf(std::string_view sql, Tokens list, std::span<const SelectedColumn> columns) {
  std::vector<std::string> expressions;
  const bool hasOneItem = std::ranges::none_of(list, [](const Token& token) { return token.is(","); });
  if (hasOneItem && list.back().is("*")) {
    const std::string table(sql.substr(list.front().begin, list.back().begin - list.front().begin));
    for (const SelectedColumn& column : columns) {
      const auto hasSameName = [&](const SelectedColumn& other) { return sameName(other.name, column.name); };
      if (column.name.empty() || std::ranges::count_if(columns, hasSameName) > 1) return {};
      expressions.push_back(table + inBrackets(column.name));
    }
    return expressions;
  }

  // The token behind the list marks its end.
  const Tokens withEnd(list.data(), list.size() + 1);
  for (std::size_t begin = 0; begin < list.size();) {
    const std::size_t end = findOutside(withEnd, begin, [](const Token& token) { return token.is(","); });
    if (end == begin || expressions.size() == columns.size()) return {};
    expressions.emplace_back(textOf(sql, expressionOf(list.subspan(begin, end - begin), columns[expressions.size()].name)));
    begin = end + 1;
  }
  return expressions;
}

}  // namespace

std::optional<std::string> withVariantsAsTexts(std::string_view sql, std::span<const SelectedColumn> columns) {
  const std::vector<Token> allTokens = tokenize(sql);
  const Tokens tokens(allTokens);
  const auto beginsQuery = [](const Token& token) { return isOneOf(token, {"select", "into", "compute"}); };
  if (!tokens[0].is("select") || findOutside(tokens, 1, beginsQuery) + 1 < tokens.size()) return std::nullopt;

  const std::size_t begin = beginOfList(tokens);
  const std::size_t end = findOutside(tokens, begin, [](const Token& token) {
    return isOneOf(token, {"from", "where", "group", "having", "order", "for", "option", ";"});
  });
  if (begin >= end) return std::nullopt;

  const Tokens list = tokens.subspan(begin, end - begin);
  const std::vector<std::string> expressions = expressionsOf(sql, list, columns);
  if (expressions.size() != columns.size()) return std::nullopt;

  std::string result(sql.substr(0, list.front().begin));
  for (std::size_t i = 0; i < columns.size(); i++) {
    const SelectedColumn& column = columns[i];
    if (i > 0) result += ", ";
    result += column.isVariant ? "convert(nvarchar(4000), " + expressions[i] + ")" : expressions[i];
    if (!column.name.empty()) result += " as " + inBrackets(column.name);
  }
  return result.append(sql.substr(list.back().end));
}

}  // namespace platform::sqlserver
