// The parser's functions for values and conditions.

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/parser.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// SQLite makes a chain of operators into a tree, whose depth it limits to 1000.
constexpr std::size_t maxChainLength = 900;

// The length of a type like varchar that CONVERT or CAST names without a length.
constexpr int defaultConversionLength = 30;

struct ComparisonSpelling {
  std::string_view written;
  std::string_view standard;
};
constexpr ComparisonSpelling comparisonSpellings[] = {{"=", "="},   {"<>", "<>"}, {"!=", "<>"}, {"<=", "<="}, {"!>", "<="},
                                                      {">=", ">="}, {"!<", ">="}, {"<", "<"},   {">", ">"}};

Expression withOperand(Expression::Kind kind, Expression operand) {
  Expression expression{kind};
  expression.operands.push_back(std::move(operand));
  return expression;
}

Expression makeLiteral(Datum value, const Type& type) {
  return {.kind = Expression::Kind::literal, .value = std::move(value), .type = type.notNull()};
}

Expression exactNumberLiteral(const Token& token) {
  const auto number = parseDecimal(token.value);
  if (!number) throw arithmeticOverflow(typeOf(TypeKind::numeric));

  const int digitCount = int(formatDecimal({number->digits, 0}).size());
  Type type = decimalType(std::max(digitCount, number->scale), number->scale);
  type.kind = TypeKind::numeric;

  // An integer keeps the precision of its digits too, because the scale of a quotient depends on the precision of the divisor.
  if (token.kind == Token::Kind::integer && number->digits <= INT32_MAX) {
    type = typeOf(TypeKind::integer);
    type.precision = digitCount;
  }
  return makeLiteral(storeDecimal(*number, type), type);
}

// Returns nullopt if the token is not a literal.
std::optional<Expression> literalOf(const Token& token) {
  const auto stringType = [](std::size_t length, TypeKind shortKind, TypeKind longKind) {
    return length > maxStringLength ? typeOf(longKind) : sizedType(shortKind, length);
  };

  switch (token.kind) {
    case Token::Kind::string:
      return makeLiteral(token.value, stringType(codePageLength(token.value), TypeKind::varChars, TypeKind::text));
    case Token::Kind::binary:
      return makeLiteral(Bytes{token.value}, stringType(token.value.size(), TypeKind::varBinary, TypeKind::image));
    case Token::Kind::floating:
    case Token::Kind::money: {
      const Type type = typeOf(token.kind == Token::Kind::money ? TypeKind::money : TypeKind::floating);
      return makeLiteral(convert(token.value, typeOf(TypeKind::varChars), type), type);
    }
    case Token::Kind::integer:
    case Token::Kind::decimal:
      return exactNumberLiteral(token);
    default:
      return std::nullopt;
  }
}

}  // namespace

Expression Parser::parseCondition() { return requireCondition(parseOr()); }
Expression Parser::parseValue() { return requireValue(parseSum()); }

Expression Parser::requireCondition(Expression expression) const {
  if (!expression.isCondition()) fail();
  return expression;
}

Expression Parser::requireValue(Expression expression) const {
  if (expression.isCondition()) fail();
  return expression;
}

Expression Parser::parseOr() { return parseLogicalChain(Expression::Kind::logicalOr, "or", &Parser::parseAnd); }
Expression Parser::parseAnd() { return parseLogicalChain(Expression::Kind::logicalAnd, "and", &Parser::parseNot); }

Expression Parser::parseLogicalChain(Expression::Kind kind, std::string_view keyword, OperandParser parseOperand) {
  Expression first = (this->*parseOperand)();
  if (!peek().is(keyword)) return first;

  Expression chain = withOperand(kind, requireCondition(std::move(first)));
  while (accept(keyword)) {
    chain.operands.push_back(requireCondition((this->*parseOperand)()));
    if (chain.operands.size() > maxChainLength) throw notSupported("so long a condition");
  }
  return chain;
}

Expression Parser::parseNot() {
  if (!accept("not")) return parsePredicate();

  const NestingGuard guard(*this);
  return withOperand(Expression::Kind::logicalNot, requireCondition(parseNot()));
}

Expression Parser::parsePredicate() {
  if (accept("exists")) return {.kind = Expression::Kind::exists, .query = parseSubquery()};

  Expression left = parseSum();
  for (const ComparisonSpelling& spelling : comparisonSpellings) {
    if (peek().is(spelling.written)) return parseComparison(std::move(left), spelling.standard);
  }
  if (peek().is("*=") || peek().is("=*")) return parseOuterJoin(std::move(left));

  const Token& keyword = peek(peek().is("not") ? 1 : 0);
  const bool hasKeyword = peek().is("is") || keyword.is("between") || keyword.is("like") || keyword.is("in");
  if (hasKeyword) return parseKeywordPredicate(std::move(left));
  return left;
}

Expression Parser::parseComparison(Expression left, std::string_view comparisonOperator) {
  Expression comparison = withOperand(Expression::Kind::comparison, requireValue(std::move(left)));
  comparison.text = comparisonOperator;
  take();

  if (peek().is("all") || peek().is("any") || peek().is("some")) throw notSupported("comparison with " + peek().value);
  comparison.operands.push_back(parseValue());
  return comparison;
}

Expression Parser::parseOuterJoin(Expression left) {
  Expression join = withOperand(Expression::Kind::outerJoin, requireValue(std::move(left)));
  const bool preservesRight = take().is("=*");
  join.operands.push_back(parseValue());
  if (preservesRight) std::swap(join.operands[0], join.operands[1]);
  return join;
}

Expression Parser::parseKeywordPredicate(Expression tested) {
  Expression predicate = withOperand(Expression::Kind::isNull, requireValue(std::move(tested)));
  const bool isNullTest = accept("is");
  predicate.negated = accept("not");

  if (isNullTest) {
    expect("null");
  } else if (accept("between")) {
    predicate.kind = Expression::Kind::between;
    predicate.operands.push_back(parseValue());
    expect("and");
    predicate.operands.push_back(parseValue());
  } else if (accept("like")) {
    predicate.kind = Expression::Kind::like;
    predicate.operands.push_back(parseValue());
    if (accept("escape")) predicate.operands.push_back(parseValue());
  } else {
    expect("in");
    if (peek(1).is("select")) {
      predicate.kind = Expression::Kind::inSubquery;
      predicate.query = parseSubquery();
    } else {
      predicate.kind = Expression::Kind::inList;
      expect("(");
      for (Expression& element : parseList(&Parser::parseValue)) predicate.operands.push_back(std::move(element));
      expect(")");
    }
  }
  return predicate;
}

Expression Parser::parseSum() { return parseArithmeticChain("+-&|^", &Parser::parseProduct); }
Expression Parser::parseProduct() { return parseArithmeticChain("*/%", &Parser::parseUnary); }

// The chain is one node, so that the depth of the tree does not grow with its length.
Expression Parser::parseArithmeticChain(std::string_view operators, OperandParser parseOperand) {
  const auto atOperator = [&] {
    return peek().kind == Token::Kind::symbol && peek().value.size() == 1 && operators.find(peek().value) != std::string_view::npos;
  };
  Expression first = (this->*parseOperand)();
  if (!atOperator()) return first;

  // A chain is evaluated from left to right, so one that is the first operand, as in a * b + c, is simply continued.
  const bool continuesFirst = first.kind == Expression::Kind::arithmetic;
  Expression chain = continuesFirst ? std::move(first) : withOperand(Expression::Kind::arithmetic, requireValue(std::move(first)));
  while (atOperator()) {
    chain.text += take().value;
    chain.operands.push_back(requireValue((this->*parseOperand)()));
    if (chain.operands.size() > maxChainLength) throw notSupported("so long an expression");
  }
  return chain;
}

Expression Parser::parseUnary() {
  const NestingGuard guard(*this);
  if (accept("+")) return parseUnary();
  if (accept("-")) return withOperand(Expression::Kind::unaryMinus, requireValue(parseUnary()));
  if (accept("~")) return withOperand(Expression::Kind::bitwiseNot, requireValue(parseUnary()));
  return parsePrimary();
}

Expression Parser::parsePrimary() {
  if (std::optional<Expression> literal = literalOf(peek())) {
    const Token token = take();
    if (token.hasDoubleQuotes) literal->text = token.value;
    return std::move(*literal);
  }
  if (peek().kind == Token::Kind::variable) return parseVariable();

  if (peek().is("(") && peek(1).is("select")) return {.kind = Expression::Kind::subquery, .query = parseSubquery()};
  if (accept("(")) {
    Expression inner = parseOr();
    expect(")");
    return inner;
  }

  if (accept("null")) return {Expression::Kind::nullKeyword};
  if (accept("case")) return parseCase();
  if (accept("identitycol")) return {Expression::Kind::identityColumn, "identitycol"};
  for (const std::string_view function : functionsWithoutParentheses) {
    if (accept(function)) return {Expression::Kind::call, std::string(function)};
  }

  const bool isCall = peek(1).is("(") && (peek().kind == Token::Kind::word || peek().kind == Token::Kind::bracketedName);
  return isCall ? parseCall() : parseColumnReference();
}

Expression Parser::parseColumnReference() {
  std::vector<std::string> parts = parseDottedName(4);
  Expression reference{.kind = Expression::Kind::column,
                       .text = std::move(parts[3]),
                       .table = {.database = std::move(parts[0]), .owner = std::move(parts[1]), .name = std::move(parts[2])}};

  if (reference.text == "*") reference.kind = Expression::Kind::allColumns;
  if (sameName(reference.text, "identitycol")) reference.kind = Expression::Kind::identityColumn;
  return reference;
}

Expression Parser::parseCase() {
  const bool isSimple = !peek().is("when");
  Expression expression{isSimple ? Expression::Kind::simpleCase : Expression::Kind::searchedCase};
  if (isSimple) expression.operands.push_back(parseValue());

  expect("when");
  do {
    expression.operands.push_back(isSimple ? parseValue() : parseCondition());
    expect("then");
    expression.operands.push_back(parseValue());
  } while (accept("when"));

  if (accept("else")) expression.operands.push_back(parseValue());
  expect("end");
  return expression;
}

Expression Parser::parseCall() {
  Expression call{Expression::Kind::call, lowerCase(take().value)};
  if (call.text == "tsequal") call.kind = Expression::Kind::timestampEqual;
  expect("(");

  if (call.text == "cast") {
    call = parseCastArguments();
  } else if (call.text == "convert") {
    call = parseConvertArguments();
  } else if (accept("*")) {
    call.operands.push_back({Expression::Kind::allColumns});
  } else if (!peek().is(")")) {
    call.distinct = accept("distinct");
    if (!call.distinct) accept("all");
    call.operands = parseList(&Parser::parseValue);
  }

  expect(")");
  return call;
}

Expression Parser::parseCastArguments() {
  Expression conversion = withOperand(Expression::Kind::conversion, parseValue());
  expect("as");
  conversion.type = parseType(defaultConversionLength);
  return conversion;
}

Expression Parser::parseConvertArguments() {
  Expression conversion{.kind = Expression::Kind::conversion, .type = parseType(defaultConversionLength)};
  expect(",");
  conversion.operands.push_back(parseValue());
  if (accept(",")) conversion.operands.push_back(parseValue());
  return conversion;
}

}  // namespace platform::sqlserver
