#include "vantile/expr/parser.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/grammar.h"
#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

using Syntax = BinaryOperator::Syntax;

// Each level of parentheses or calls takes several stack frames of the parser, so it may use only a part of the depth that trees may have.
constexpr int maxParserNesting = maxExpressionDepth / 4;

// A longer chain of AND or OR is split in halves; see joinLogical().
constexpr std::size_t maxFlatChainLength = 32;

constexpr BinaryOperator binaryOperators[] = {
    {"^", Precedence::power},
    {"*", Precedence::multiplicative},
    {"/", Precedence::multiplicative},
    {"+", Precedence::additive},
    {"-", Precedence::additive},
    {"like", Precedence::predicate, Syntax::like},
    {"in", Precedence::predicate, Syntax::in},
    {"between", Precedence::predicate, Syntax::between},
    {"<", Precedence::comparison, Syntax::operand, ">=", OpCode::whenLess},
    {"<=", Precedence::comparison, Syntax::operand, ">", OpCode::whenLessOrEqual},
    {"<>", Precedence::comparison, Syntax::operand, "=", OpCode::whenNotEqual},
    {"=", Precedence::comparison, Syntax::operand, "<>", OpCode::whenEqual},
    {">", Precedence::comparison, Syntax::operand, "<=", OpCode::whenGreater},
    {">=", Precedence::comparison, Syntax::operand, "<", OpCode::whenGreaterOrEqual},
    {"and", Precedence::logical},
    {"or", Precedence::logical},
};

const BinaryOperator* findBinaryOperator(std::string_view text) {
  const auto hasName = [text](const BinaryOperator& binary) { return vm::equalsIgnoringAsciiCase(binary.name, text); };
  const auto found = std::ranges::find_if(binaryOperators, hasName);
  return found == std::end(binaryOperators) ? nullptr : found;
}

constexpr Precedence tighterThan(Precedence precedence) { return Precedence(int(precedence) + 1); }

// Returns nullopt for the types that expressions cannot read, such as blobs.
std::optional<ResultType> resultTypeOfValue(VnValueType type) {
  switch (type) {
    case VnValueType::number:
    case VnValueType::decimal:
    case VnValueType::real:
    case VnValueType::long_:
    case VnValueType::ulong:
      return ResultType::number;
    case VnValueType::character:
      return ResultType::text;
    case VnValueType::date:
    case VnValueType::dateTime:
      return ResultType::date;
    case VnValueType::time:
      return ResultType::time;
    default:
      return std::nullopt;
  }
}

// Finds "sal" and "emp.sal". The qualifier is ignored.
std::optional<NameResolver::Column> findQualifiedColumn(const NameResolver& names, std::string_view name) {
  const std::size_t period = name.find('.');
  if (period != name.npos) name.remove_prefix(period + 1);
  return name.find('.') == name.npos ? names.findColumn(name) : std::nullopt;
}

}  // namespace

ExpressionPtr ExpressionParser::parseExpression() {
  if (nesting_ >= maxParserNesting) fail(Message::invalidExpression);
  if (hasFailed()) return nullptr;

  nesting_++;
  ExpressionPtr expression = parseBinary(Precedence::logical);
  nesting_--;
  return expression;
}

ExpressionPtr ExpressionParser::makeNode(Expression node) {
  forEachChild(node, [&](const Expression& child) { node.height = std::max(node.height, child.height + 1); });
  if (node.height > maxExpressionDepth) return fail(Message::invalidExpression);
  return std::make_shared<const Expression>(std::move(node));
}

ExpressionPtr ExpressionParser::makeOperatorNode(std::string_view name, std::vector<ExpressionPtr> operands) {
  Message firstMismatch = noError;
  for (const Operation* overload : operatorsNamed(name)) {
    // IN has more operands than parameters; its caller has checked the others.
    const int count = std::min(int(operands.size()), overload->maxArguments);
    int accepted = 0;
    while (accepted < count && overload->parameters[accepted].accepts(operands[accepted].get(), nullptr)) accepted++;

    if (accepted == count) return makeNode({overload, std::move(operands)});
    if (firstMismatch == noError) firstMismatch = overload->parameters[accepted].mismatchError;
  }
  return fail(firstMismatch);
}

// Parses operands joined by operators of the given precedence or a higher one.
ExpressionPtr ExpressionParser::parseBinary(Precedence lowest) {
  ExpressionPtr left = parseUnary();
  while (left) {
    const auto taken = takeOperator(lowest);
    if (!taken) break;
    left = parseRightSide(taken->binary, left);
    if (left && taken->isNegated) left = makeOperatorNode("not", {left});
  }
  return hasFailed() ? nullptr : left;
}

const BinaryOperator* ExpressionParser::peekOperator() {
  const Token& token = tokens_.peek();
  return token.kind == TokenKind::symbol || token.kind == TokenKind::word ? findBinaryOperator(token.text) : nullptr;
}

// NOT may precede a comparison, which it replaces by its opposite, and LIKE, IN or BETWEEN, whose result it negates.
std::optional<ExpressionParser::TakenOperator> ExpressionParser::takeOperator(Precedence lowest) {
  const Token first = tokens_.peek();
  const bool hasNot = takeWord("not");
  const BinaryOperator* binary = peekOperator();
  const bool isComparison = binary && binary->precedence == Precedence::comparison;
  const bool isPredicate = binary && binary->precedence == Precedence::predicate;
  if (hasNot && !isComparison && !isPredicate) {
    fail(Message::invalidExpression);
    return std::nullopt;
  }
  if (!binary || binary->precedence < lowest) {
    tokens_.rewindTo(first);
    return std::nullopt;
  }

  tokens_.next();
  if (hasNot && isComparison) return TakenOperator{.binary = *findBinaryOperator(binary->opposite), .isNegated = false};
  return TakenOperator{.binary = *binary, .isNegated = hasNot};
}

ExpressionPtr ExpressionParser::parseRightSide(const BinaryOperator& binary, ExpressionPtr left) {
  if (binary.syntax == Syntax::like) return parseLike(left);
  if (binary.syntax == Syntax::in) return parseIn(left);
  if (binary.syntax == Syntax::between) return parseBetween(left);
  if (binary.precedence == Precedence::logical) return parseLogicalChain(binary, left);

  const ExpressionPtr right = parseBinary(tighterThan(binary.precedence));
  if (!right) return fail(Message::invalidExpression);
  if (binary.precedence == Precedence::comparison && left->type() != right->type()) return fail(Message::expressionTypesDiffer);
  return makeOperatorNode(binary.name, {left, right});
}

// Parses the conditions that follow `first` for as long as the same operator, AND or OR, joins them.
ExpressionPtr ExpressionParser::parseLogicalChain(const BinaryOperator& binary, ExpressionPtr first) {
  std::vector<ExpressionPtr> conditions{first};
  do {
    const ExpressionPtr next = parseBinary(tighterThan(binary.precedence));
    if (!next) return fail(Message::invalidExpression);
    if (first->type() != ResultType::boolean || next->type() != ResultType::boolean) return fail(Message::booleanExpected);
    conditions.push_back(next);
  } while (takeWord(binary.name));
  return joinLogical(binary, conditions);
}

// Programs generate filters with thousands of conditions. Grouping them differently changes neither the result nor the order in which they
// are evaluated, so a long chain becomes a balanced tree, which stays far below the depth limit.
ExpressionPtr ExpressionParser::joinLogical(const BinaryOperator& binary, std::span<const ExpressionPtr> conditions) {
  if (conditions.size() == 1) return conditions.front();

  const std::size_t leftCount = conditions.size() > maxFlatChainLength ? conditions.size() / 2 : conditions.size() - 1;
  return makeOperatorNode(binary.name,
                          {joinLogical(binary, conditions.first(leftCount)), joinLogical(binary, conditions.subspan(leftCount))});
}

// The pattern is a whole expression, so it takes in any operators that follow, including AND and OR.
ExpressionPtr ExpressionParser::parseLike(ExpressionPtr tested) {
  std::vector<ExpressionPtr> operands{tested, parseExpression()};
  if (!operands.back()) return fail(Message::invalidExpression);

  if (takeWord("escape")) {
    operands.push_back(parseExpression());
    if (!operands.back()) return fail(Message::invalidExpression);
  }
  return makeOperatorNode("like", std::move(operands));
}

ExpressionPtr ExpressionParser::parseIn(ExpressionPtr tested) {
  if (!tokens_.take(TokenKind::openParen)) return fail(Message::invalidExpression);

  std::vector<ExpressionPtr> operands{tested};
  do {
    const ExpressionPtr item = parseExpression();
    if (!item || item->type() != tested->type()) return fail(Message::invalidExpression);
    operands.push_back(item);
  } while (takeSymbol(","));

  if (!tokens_.take(TokenKind::closeParen) || !isInSet(tested->type(), comparableTypes)) return fail(Message::invalidExpression);
  return makeOperatorNode("in", std::move(operands));
}

ExpressionPtr ExpressionParser::parseBetween(ExpressionPtr tested) {
  const ExpressionPtr low = parseBinary(tighterThan(Precedence::predicate));
  if (!low || !takeWord("and")) return fail(Message::invalidExpression);

  const ExpressionPtr high = parseBinary(tighterThan(Precedence::predicate));
  if (!high || tested->type() != low->type()) return fail(Message::invalidExpression);

  // The type of the upper bound is not checked. If it differs, the bound evaluates to null and the result is false.
  for (const Operation* overload : operatorsNamed("between")) {
    if (overload->parameters[0].accepts(tested.get(), nullptr)) return makeNode({overload, {tested, low, high}});
  }
  return fail(Message::invalidExpression);
}

// NOT applies to the whole expression that follows, whereas a minus sign binds tighter than every binary operator.
ExpressionPtr ExpressionParser::parseUnary() {
  if (takeWord("not")) return makeOperatorNode("not", {parseExpression()});
  if (takeSymbol("-")) return negated(parsePrimary());
  return parsePrimary();
}

// A negative literal keeps all its digits.
ExpressionPtr ExpressionParser::negated(const ExpressionPtr& operand) {
  const bool isNumber = operand && operand->kind() == NodeKind::literal && operand->type() == ResultType::number;
  if (!isNumber) return makeOperatorNode("negative", {operand});

  Expression literal = *operand;
  literal.numberValue = -literal.numberValue;
  if (literal.exactValue) literal.exactValue->units = -literal.exactValue->units;
  return makeNode(std::move(literal));
}

ExpressionPtr ExpressionParser::parsePrimary() {
  switch (tokens_.peek().kind) {
    case TokenKind::columnNumber:
      return parseNumberedColumn();
    case TokenKind::string:
      return makeNode({.operation = &operationWithCode(OpCode::literalText), .name = std::string(tokens_.next().text)});
    case TokenKind::integer:
    case TokenKind::decimal:
      return parseNumber();
    case TokenKind::date:
      return parseDateTime(vm::DateKind::date);
    case TokenKind::time:
      return parseDateTime(vm::DateKind::time);
    case TokenKind::dateTime:
      return parseDateTime(vm::DateKind::dateTime);
    case TokenKind::openParen:
      return parseParenthesized();
    case TokenKind::word:
      return parseWord();
    default:
      return nullptr;
  }
}

ExpressionPtr ExpressionParser::parseParenthesized() {
  tokens_.next();
  const ExpressionPtr inner = parseExpression();
  if (hasFailed()) return nullptr;
  return tokens_.take(TokenKind::closeParen) ? inner : fail(Message::missingClosingParenthesis);
}

ExpressionPtr ExpressionParser::parseNumber() {
  const Token token = tokens_.next();
  const auto value = vm::parseNumber(vm::ProgramText(token.text));
  if (!value) return fail(Message::invalidExpression);

  return makeNode(
      {.operation = &operationWithCode(OpCode::literalNumber), .numberValue = *value, .exactValue = Decimal::parse(token.text)});
}

ExpressionPtr ExpressionParser::parseDateTime(vm::DateKind kind) {
  const auto value = vm::parseDateTime(vm::ProgramText(tokens_.next().text), kind);
  if (!value) return fail(Message::invalidExpression);

  const OpCode code = kind == vm::DateKind::time ? OpCode::literalTime : OpCode::literalDate;
  return makeNode({.operation = &operationWithCode(code), .dateTimeValue = *value});
}

ExpressionPtr ExpressionParser::parseWord() {
  const Token token = tokens_.next();
  const std::string word = mbcs::lower(token.text);
  if (tokens_.peek().kind == TokenKind::openParen) return parseCall(word);

  // For the name of a built-in function, parseCall() reports the missing parenthesis.
  ExpressionPtr node = parseReference(word);
  if (!node && !hasFailed()) node = parseCall(word);

  // An unknown word may be a keyword that the caller expects.
  if (!node && !hasFailed()) tokens_.rewindTo(token);
  return node;
}

// A column hides a computed field of the same name, and both hide a retrieval argument.
ExpressionPtr ExpressionParser::parseReference(std::string_view word) {
  const ExpressionPtr column = parseNamedColumn(word);
  if (column || hasFailed()) return column;

  const ExpressionPtr field = makeComputedFieldNode(word.substr(0, word.find('.')));
  return field ? field : makeArgumentNode(word);
}

// Parses "#2" and "#2.original".
ExpressionPtr ExpressionParser::parseNumberedColumn() {
  const auto column = names_.findColumn(vm::parseLeadingInteger(tokens_.next().text));
  const bool readsOriginal = tokens_.take(TokenKind::period).has_value();
  if (!column || (readsOriginal && !takeWord("original"))) return fail(Message::invalidColumnNumber);
  return finishColumn(*column, readsOriginal);
}

// Words include their periods, so `word` may be "sal", "emp.sal", "sal.original" or "emp.sal.original".
ExpressionPtr ExpressionParser::parseNamedColumn(std::string_view word) {
  constexpr std::string_view originalSuffix = ".original";
  if (word.ends_with(originalSuffix)) {
    const auto column = findQualifiedColumn(names_, word.substr(0, word.size() - originalSuffix.size()));
    if (column) return finishColumn(*column, /*readsOriginal=*/true);
  }

  const auto column = findQualifiedColumn(names_, word);
  return column ? finishColumn(*column, /*readsOriginal=*/false) : nullptr;
}

// Parses the row offset that may follow a column, as in "sal[-1]", and makes the node.
ExpressionPtr ExpressionParser::finishColumn(const NameResolver::Column& column, bool readsOriginal) {
  const auto type = resultTypeOfValue(column.type);
  if (!type) return fail(Message::invalidColumnNumber);

  int rowOffset = 0;
  if (takeSymbol("[")) {
    const auto offset = tokens_.takeSignedInteger();
    if (!offset || std::fabs(*offset) > INT_MAX || !takeSymbol("]")) return fail(Message::invalidColumnNumber);
    rowOffset = int(*offset);
  }
  return makeNode({.operation = &operationOfKind(NodeKind::column, *type),
                   .index = column.number,
                   .rowOffset = rowOffset,
                   .readsOriginal = readsOriginal});
}

ExpressionPtr ExpressionParser::makeComputedFieldNode(std::string_view name) {
  ResultType type = names_.computedFieldType(name);
  if (type == ResultType::unknown) return nullptr;

  // A field that shows a condition or a picture may be named, but reads as a null number.
  if (!isInSet(type, comparableTypes)) type = ResultType::number;
  return makeNode({.operation = &operationOfKind(NodeKind::computedField, type), .name = std::string(name)});
}

ExpressionPtr ExpressionParser::makeArgumentNode(std::string_view name) {
  const auto argument = names_.findArgument(name);
  if (!argument) return nullptr;

  const ResultType type = resultTypeOfValue(argument->type).value_or(ResultType::number);
  return makeNode({.operation = &operationOfKind(NodeKind::retrievalArgument, type), .index = argument->index});
}

ParseResult parseLeadingExpression(Tokenizer& tokens, const NameResolver& names) {
  ExpressionParser parser(tokens, names);
  ExpressionPtr expression = parser.parseExpression();
  if (parser.error() != noError) return ParseResult::failed(parser.error());
  return expression ? ParseResult::compiled(std::move(expression)) : ParseResult::empty();
}

ParseResult parseExpression(std::string_view text, const NameResolver& names) {
  Tokenizer tokens(text);
  const ParseResult result = parseLeadingExpression(tokens, names);
  if (result.outcome() != ParseOutcome::failed && tokens.peek().kind != TokenKind::end)
    return ParseResult::failed(Message::invalidExpression);
  return result;
}

}  // namespace vn
