// Queries and expressions.

#include "platform/sqlserver/syntax/parser.h"
#include "platform/sqlserver/values/convert.h"

namespace platform::sqlserver {
namespace {

constexpr int deepest = 200, longestChain = 900;  // of an expression: what SQLite can take

constexpr std::pair<std::string_view, bool> tableHints[] = {{"holdlock", true}, {"updlock", true},  {"tablockx", true},
                                                            {"nolock", false},  {"paglock", false}, {"tablock", false}};

}  // namespace

struct Parser::Deeper {
  explicit Deeper(Parser& parser) : depth(parser.depth_) {
    if (++depth > deepest) unsupported("so deep an expression");
  }
  ~Deeper() { depth--; }
  int& depth;
};

Query Parser::query() {
  Query query;
  query.selects.push_back(select());
  while (accept("union")) {
    const bool all = accept("all");
    query.selects.push_back(select());
    query.selects.back().unionAll = all;
  }
  if (accept("order")) {
    expect("by");
    query.order = list([this] {
      SortKey key{value()};
      key.descending = accept("desc");
      if (!key.descending) accept("asc");
      return key;
    });
  }
  if (peek().is("compute")) unsupported("compute");
  if (peek().is("for")) unsupported("for browse");
  return query;
}

Select Parser::select() {
  expect("select");
  Select select;
  select.distinct = accept("distinct");
  if (!select.distinct) accept("all");
  select.items = list([this] { return item(); });
  if (peek().is("into")) unsupported("select into");
  if (accept("from")) select.from = list([this] { return source(); });
  select.where = where();
  if (accept("group")) {
    expect("by");
    if (peek().is("all")) unsupported("group by all");
    select.groups = list([this] { return value(); });
    if (peek().is("with")) unsupported("group by with");
  }
  if (accept("having")) select.having = condition();
  return select;
}

SelectItem Parser::item() {
  if (peek().kind == Token::variable && peek(1).is("=")) unsupported("select " + peek().value + " =");
  if (accept("*")) return {Expression{Expression::allColumns}};
  if ((isName(peek()) || peek().kind == Token::text) && peek(1).is("=")) {
    std::string alias = take().value;
    take();
    return {value(), std::move(alias)};
  }
  SelectItem item{value()};
  const bool as = accept("as");
  if (isName(peek()) || peek().kind == Token::text) {
    item.name = take().value;
  } else if (as) {
    fail();
  }
  return item;
}

TableSource Parser::source() {
  TableSource left = singleSource();
  for (;;) {
    TableSource join;
    const std::size_t begin = at_;
    if (accept("cross")) {
      join.join = TableSource::cross;
    } else if (accept("left")) {
      join.join = TableSource::left;
    } else if (accept("right")) {
      join.join = TableSource::right;
    } else if (accept("full")) {
      join.join = TableSource::full;
    } else {
      join.join = TableSource::inner;
      accept("inner");
    }
    if (join.join >= TableSource::left && join.join <= TableSource::full) accept("outer");
    if (!peek().is("join")) {
      if (at_ != begin) fail();
      return left;
    }
    take();
    join.sides.push_back(std::move(left));
    join.sides.push_back(singleSource());
    if (join.join != TableSource::cross) {
      expect("on");
      join.on = condition();
    }
    left = std::move(join);
  }
}

TableSource Parser::singleSource() {
  if (accept("(")) {
    if (peek().is("select")) unsupported("a query in FROM");
    TableSource inner = source();
    expect(")");
    return inner;
  }
  TableSource source{objectName()};
  if (accept("as") || isName(peek())) source.alias = name();
  if (accept("holdlock")) source.locks = true;
  if (!accept("(")) return source;
  list([&] {
    for (const auto& [hint, locks] : tableHints) {
      if (!accept(hint)) continue;
      source.locks |= locks;
      return 0;
    }
    unsupported("table hint " + peek().value);
  });
  expect(")");
  return source;
}

Expression Parser::condition() {
  Expression expression = anyExpression();
  if (!expression.isCondition()) fail();
  return expression;
}

Expression Parser::value() {
  Expression expression = sum();
  if (expression.isCondition()) fail();
  return expression;
}

Expression Parser::anyExpression() {
  return chain(Expression::either, "or", [this] { return chain(Expression::both, "and", [this] { return inverted(); }); });
}

Expression Parser::chain(Expression::Kind kind, std::string_view word, const std::function<Expression()>& next) {
  Expression first = next();
  if (!peek().is(word)) return first;
  Expression all{kind};
  if (!first.isCondition()) fail();
  all.parts.push_back(std::move(first));
  while (accept(word)) {
    all.parts.push_back(next());
    if (!all.parts.back().isCondition()) fail();
    if (all.parts.size() > longestChain) unsupported("so long a condition");
  }
  return all;
}

Expression Parser::inverted() {
  if (!accept("not")) return predicate();
  Expression inner = inverted();
  if (!inner.isCondition()) fail();
  Expression opposite{Expression::opposite};
  opposite.parts.push_back(std::move(inner));
  return opposite;
}

Expression Parser::predicate() {
  if (accept("exists")) {
    Expression exists{Expression::exists};
    exists.query = nested();
    return exists;
  }
  Expression left = sum();
  for (const std::string_view sign : {"=", "<>", "!=", "<=", "!>", ">=", "!<", "<", ">"}) {
    if (!peek().is(sign)) continue;
    if (left.isCondition()) fail();
    take();
    if (peek().is("all") || peek().is("any") || peek().is("some")) unsupported("comparison with " + peek().value);
    Expression comparison{Expression::comparison, std::string(sign == "!=" ? "<>" : sign == "!>" ? "<=" : sign == "!<" ? ">=" : sign)};
    comparison.parts.push_back(std::move(left));
    comparison.parts.push_back(value());
    return comparison;
  }
  if (peek().is("*=") || peek().is("=*")) unsupported(peek().value + " for an outer join");
  if (accept("is")) {
    Expression test{Expression::isNull};
    test.negated = accept("not");
    expect("null");
    return of(std::move(test), std::move(left));
  }
  const bool negated = peek().is("not") && (peek(1).is("between") || peek(1).is("in") || peek(1).is("like"));
  if (negated) take();
  Expression test;
  test.negated = negated;
  if (accept("between")) {
    test.kind = Expression::between;
    test = of(std::move(test), std::move(left));
    test.parts.push_back(value());
    expect("and");
    test.parts.push_back(value());
  } else if (accept("like")) {
    test.kind = Expression::like;
    test = of(std::move(test), std::move(left));
    test.parts.push_back(value());
    if (accept("escape")) test.parts.push_back(value());
  } else if (accept("in")) {
    test.kind = Expression::listed;
    test = of(std::move(test), std::move(left));
    if (peek(1).is("select")) {
      test.query = nested();
    } else {
      expect("(");
      for (Expression& each : list([this] { return value(); })) test.parts.push_back(std::move(each));
      expect(")");
    }
  } else {
    return left;
  }
  return test;
}

Expression Parser::of(Expression test, Expression left) {
  if (left.isCondition()) fail();
  test.parts.push_back(std::move(left));
  return test;
}

std::shared_ptr<const Query> Parser::nested() {
  expect("(");
  auto inner = std::make_shared<Query>(query());
  if (!inner->order.empty()) unsupported("order by in a subquery");
  expect(")");
  return inner;
}

Expression Parser::sum() {
  return calculation({"+", "-", "&", "|", "^"}, [this] { return calculation({"*", "/", "%"}, [this] { return unary(); }); });
}

Expression Parser::calculation(std::initializer_list<std::string_view> signs, const std::function<Expression()>& next) {
  Expression left = next();
  for (int length = 0;; length++) {
    const auto sign = std::find_if(signs.begin(), signs.end(), [this](std::string_view each) { return peek().is(each); });
    if (sign == signs.end()) return left;
    if (left.isCondition()) fail();
    if (length > longestChain) unsupported("so long an expression");
    take();
    Expression both{Expression::calculation, std::string(*sign)};
    both.parts.push_back(std::move(left));
    both.parts.push_back(next());
    if (both.parts[1].isCondition()) fail();
    left = std::move(both);
  }
}

Expression Parser::unary() {
  if (accept("+")) return unary();
  const bool negative = peek().is("-");
  if (!negative && !peek().is("~")) return primary();
  take();
  Expression whole{negative ? Expression::negative : Expression::complement};
  Deeper deeper(*this);
  whole.parts.push_back(unary());
  if (whole.parts[0].isCondition()) fail();
  return whole;
}

Expression Parser::primary() {
  const Deeper deeper(*this);
  const Token& token = peek();
  switch (token.kind) {
    case Token::whole:
    case Token::decimal:
    case Token::floating:
    case Token::money:
    case Token::text:
    case Token::bytes:
      return constant(take());
    case Token::variable:
      return {Expression::variable, take().value};
    default:
      break;
  }
  if (token.is("(")) {
    if (peek(1).is("select")) {
      Expression subquery{Expression::subquery};
      subquery.query = nested();
      return subquery;
    }
    take();
    Expression inner = anyExpression();
    expect(")");
    return inner;
  }
  if (accept("null")) return Expression{Expression::constant, "null"};
  if (accept("case")) return choice();
  if (accept("identitycol")) return Expression{Expression::identityColumn};
  for (const std::string_view word : {"user", "current_timestamp", "system_user"}) {
    if (accept(word)) return {Expression::call, std::string(word)};
  }
  if (peek(1).is("(") && (token.kind == Token::name || token.kind == Token::quotedName)) return call();
  auto parts = path(4);
  const Expression::Kind kind = parts[0] == "*"                     ? Expression::allColumns
                                : sameName(parts[0], "identitycol") ? Expression::identityColumn
                                                                    : Expression::column;
  return {kind, std::move(parts[0]), {std::move(parts[3]), std::move(parts[2]), std::move(parts[1])}};
}

Expression Parser::constant(const Token& token) {
  Expression expression;
  expression.text = token.value;
  switch (token.kind) {
    case Token::text:
      expression.type = lengthType(TypeKind::varChars, int(std::min<std::size_t>(codePageLength(token.value), 255)), false);
      if (codePageLength(token.value) > 255) expression.type = typeOf(TypeKind::text, false);
      expression.value = token.value;
      break;
    case Token::bytes:
      expression.type = lengthType(TypeKind::varBinary, int(std::min<std::size_t>(token.value.size(), 255)), false);
      if (token.value.size() > 255) expression.type = typeOf(TypeKind::image, false);
      expression.value = Bytes{token.value};
      break;
    case Token::floating:
      expression.type = typeOf(TypeKind::floating, false);
      expression.value = convert(token.value, typeOf(TypeKind::varChars), expression.type);
      break;
    case Token::money:
      expression.type = typeOf(TypeKind::money, false);
      expression.value = convert(token.value, typeOf(TypeKind::varChars), expression.type);
      break;
    default:
      exactConstant(expression);
  }
  return expression;
}

void Parser::exactConstant(Expression& expression) {
  const auto number = parseDecimal(expression.text);
  if (!number) throw ServerError(8115, {"numeric"});
  const std::string digits = formatDecimal({number->digits, 0});
  const bool whole = expression.text.find('.') == std::string::npos;
  const int precision = number->digits == 0 ? std::max(1, number->scale) : std::max(int(digits.size()), number->scale);
  expression.type = whole && number->digits <= INT32_MAX ? typeOf(TypeKind::integer, false) : decimalType(precision, number->scale, false);
  expression.type.precision = precision;  // `/` gives as many places as the number has digits
  if (expression.type.isDecimal()) expression.type.kind = TypeKind::numeric;
  expression.value = storeDecimal(*number, expression.type);
}

Expression Parser::choice() {
  Expression choice{Expression::choice};
  std::optional<Expression> subject;
  if (!peek().is("when")) subject = value();
  while (accept("when")) {
    if (subject) {
      Expression comparison{Expression::comparison, "="};
      comparison.parts = {*subject, value()};
      choice.parts.push_back(std::move(comparison));
    } else {
      choice.parts.push_back(condition());
    }
    expect("then");
    choice.parts.push_back(value());
  }
  if (choice.parts.empty()) fail();
  if (accept("else")) choice.parts.push_back(value());
  expect("end");
  return choice;
}

Expression Parser::call() {
  const std::string function = lowerCase(take().value);
  expect("(");
  if (function == "convert" || function == "cast") return conversion(function == "cast");
  Expression call{Expression::call, function};
  if (accept("*")) {
    call.parts.push_back(Expression{Expression::allColumns});
  } else if (!peek().is(")")) {
    call.distinct = accept("distinct");
    if (!call.distinct) accept("all");
    call.parts = list([this] { return value(); });
  }
  expect(")");
  if (function == "tsequal") call.kind = Expression::sameTimestamp;
  return call;
}

Expression Parser::conversion(bool cast) {
  Expression conversion{Expression::conversion};
  const auto wanted = [&] {
    const bool sizeless = peek(1).is(cast ? ")" : ",");
    conversion.type = type();
    const bool hasLength = (conversion.type.isText() || conversion.type.isBytes()) && conversion.type.length == 1;
    if (sizeless && hasLength) conversion.type.length = 30;
  };
  if (cast) {
    conversion.parts.push_back(value());
    expect("as");
    wanted();
  } else {
    wanted();
    expect(",");
    conversion.parts.push_back(value());
    if (accept(",")) conversion.parts.push_back(value());
  }
  expect(")");
  return conversion;
}

}  // namespace platform::sqlserver
