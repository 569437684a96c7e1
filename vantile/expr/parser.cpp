#include "vantile/expr/parser.h"

#include <charconv>

#include "mbcs/mbcs.h"
#include "vantile/expr/grammar.h"

namespace vn {

using namespace vm;

namespace {

// Parsing and every walk over an expression go down by calls. The limits keep them on the stack; nobody writes such texts by hand.
constexpr int deepestNesting = 250, greatestHeight = 5000;

constexpr BinaryOperator operators[] = {
    {"^", 7},       {"*", 6},       {"/", 6},       {"+", 5},       {"-", 5},       {"like", 4},    {"in", 4},  {"between", 4},
    {"<", 2, ">="}, {"<=", 2, ">"}, {"<>", 2, "="}, {"=", 2, "<>"}, {">", 2, "<="}, {">=", 2, "<"}, {"and", 1}, {"or", 1},
};
constexpr int testPrecedence = 4;  // LIKE, IN and BETWEEN

}  // namespace

ExpressionPtr ExpressionParser::expression() {
  if (++nesting_ > deepestNesting) fail(Message::invalidExpression);
  ExpressionPtr result = hasFailed() ? nullptr : operation(1);
  nesting_--;
  return result;
}

ExpressionPtr ExpressionParser::make(Expression node) {
  int height = 0;
  forEachChild(node, [&](const Expression& part) { height = std::max(height, part.height); });
  node.height = height + 1;
  if (node.height > greatestHeight) return fail(Message::invalidExpression);
  return std::make_shared<const Expression>(std::move(node));
}

// The first row whose arguments fit.
ExpressionPtr ExpressionParser::combine(std::string_view name, std::vector<ExpressionPtr> parts) {
  const Parameter* wrong = nullptr;
  for (const Operation* row : operatorsNamed(name)) {
    const int count = std::min(int(parts.size()), row->maxArguments);
    int fitting = 0;
    while (fitting < count && row->parameters[fitting].accepts(parts[fitting].get(), nullptr)) fitting++;
    if (fitting == count) return make({row, std::move(parts)});
    if (!wrong) wrong = &row->parameters[fitting];
  }
  return fail(wrong->mismatchError);
}

ExpressionPtr ExpressionParser::operation(int least) {
  ExpressionPtr left = operand();
  bool isNegated = false;
  while (left) {
    const BinaryOperator* by = takeOperator(least, isNegated);
    if (!by) break;
    left = apply(*by, left);
    if (left && isNegated) left = combine("not", {left});
  }
  return hasFailed() ? nullptr : left;
}

const BinaryOperator* ExpressionParser::operatorHere() {
  const Token& token = in_.peek();
  if (token.kind != TokenKind::symbol && token.kind != TokenKind::word) return nullptr;
  const std::string name = mbcs::lower(token.text);
  const auto found = std::find_if(std::begin(operators), std::end(operators), [&](const BinaryOperator& o) { return o.name == name; });
  return found == std::end(operators) ? nullptr : found;
}

// "x not < 5" is "x >= 5"; before LIKE, IN and BETWEEN the word turns the whole test round.
const BinaryOperator* ExpressionParser::takeOperator(int least, bool& isNegated) {
  const Token first = in_.peek();
  isNegated = takeWord("not");
  const BinaryOperator* found = operatorHere();
  if (isNegated && (!found || (found->opposite.empty() && found->precedence != testPrecedence))) {
    fail(Message::invalidExpression);
    return nullptr;
  }
  if (!found || found->precedence < least) {
    in_.rewindTo(first);
    return nullptr;
  }
  in_.next();
  if (!isNegated || found->opposite.empty()) return found;
  isNegated = false;
  return std::find_if(std::begin(operators), std::end(operators), [&](const BinaryOperator& o) { return o.name == found->opposite; });
}

ExpressionPtr ExpressionParser::apply(const BinaryOperator& by, ExpressionPtr left) {
  if (by.name == "like") return like(left);
  if (by.name == "in") return in(left);
  if (by.name == "between") return between(left);
  const ExpressionPtr right = operation(by.precedence + 1);
  if (!right) return fail(Message::invalidExpression);
  if (!by.opposite.empty() && left->type() != right->type()) return fail(Message::expressionTypesDiffer);
  return combine(by.name, {left, right});
}

ExpressionPtr ExpressionParser::like(ExpressionPtr left) {
  std::vector<ExpressionPtr> parts{left, expression()};
  if (!parts.back()) return fail(Message::invalidExpression);
  if (takeWord("escape")) {
    parts.push_back(expression());
    if (!parts.back()) return fail(Message::invalidExpression);
  }
  return combine("like", std::move(parts));
}

ExpressionPtr ExpressionParser::in(ExpressionPtr left) {
  if (!in_.take(TokenKind::openParen)) return fail(Message::invalidExpression);
  std::vector<ExpressionPtr> parts{left};
  do {
    parts.push_back(expression());
    if (!parts.back() || parts.back()->type() != left->type()) return fail(Message::invalidExpression);
  } while (takeSymbol(","));
  if (!in_.take(TokenKind::closeParen) || !(typeBit(left->type()) & comparableTypes)) return fail(Message::invalidExpression);
  return combine("in", std::move(parts));
}

ExpressionPtr ExpressionParser::between(ExpressionPtr left) {
  const ExpressionPtr low = operation(testPrecedence + 1);
  if (!low || !takeWord("and")) return fail(Message::invalidExpression);
  const ExpressionPtr high = operation(testPrecedence + 1);
  if (!high || left->type() != low->type() || !(typeBit(low->type()) & comparableTypes)) return fail(Message::invalidExpression);
  for (const Operation* row : operatorsNamed("between"))
    if (row->parameters->accepts(low.get(), nullptr)) return make({row, {left, low, high}});  // a high bound of another type is null
  return nullptr;
}

ExpressionPtr ExpressionParser::operand() {
  if (takeWord("not")) {
    const ExpressionPtr all = expression();  // all that follows
    return all ? combine("not", {all}) : fail(Message::booleanExpected);
  }
  if (takeSymbol("-")) {
    const ExpressionPtr number = primary();
    return number ? combine("negative", {number}) : fail(Message::numberExpected);
  }
  return primary();
}

ExpressionPtr ExpressionParser::primary() {
  const Token token = in_.peek();
  switch (token.kind) {
    case TokenKind::columnNumber: {
      in_.next();
      int number = 0;
      std::from_chars(token.text.data(), token.text.data() + token.text.size(), number);
      const bool original = in_.take(TokenKind::period).has_value();
      if (original && !takeWord("original")) return fail(Message::invalidColumnNumber);
      return column(names_.findColumn(number), original);
    }
    case TokenKind::string:
      in_.next();
      return make({.operation = &nodeOf("literal", ResultType::text), .name = std::string(token.text)});
    case TokenKind::integer:
    case TokenKind::decimal: {
      in_.next();
      double value = 0;
      const auto read = std::from_chars(token.text.data(), token.text.data() + token.text.size(), value);
      if (read.ec != std::errc()) return fail(Message::invalidExpression);
      return make({.operation = &nodeOf("literal", ResultType::number), .numberValue = value});
    }
    case TokenKind::date:
      return moment(DateKind::date, ResultType::date);
    case TokenKind::time:
      return moment(DateKind::time, ResultType::time);
    case TokenKind::dateTime:
      return moment(DateKind::dateTime, ResultType::date);
    case TokenKind::openParen:
      return inParentheses();
    case TokenKind::word:
      return word();
    default:
      return nullptr;
  }
}

ExpressionPtr ExpressionParser::inParentheses() {
  in_.next();
  const ExpressionPtr inside = expression();
  if (hasFailed()) return nullptr;
  if (!in_.take(TokenKind::closeParen)) return fail(Message::missingClosingParenthesis);
  return inside;
}

ExpressionPtr ExpressionParser::moment(DateKind kind, ResultType type) {
  const auto value = parseDateTime(in_.next().text, kind);
  return value ? make({.operation = &nodeOf("literal", type), .dateTimeValue = *value}) : fail(Message::invalidExpression);
}

ExpressionPtr ExpressionParser::word() {
  const Token token = in_.next();
  const std::string name = mbcs::lower(token.text);
  const bool isCall = in_.peek().kind == TokenKind::openParen;
  ExpressionPtr found = isCall ? nullptr : column(name);
  if (!found && !hasFailed() && !isCall) found = computedField(std::string_view(name).substr(0, name.find('.')));
  if (!found && !hasFailed() && !isCall) found = retrievalArgument(name);
  if (!found && !hasFailed()) found = call(name);
  if (!found && !hasFailed() && !isCall) in_.rewindTo(token);
  return found;
}

// "sal", "emp.sal", "sal.original", "emp.sal.original": the prefix does not count.
ExpressionPtr ExpressionParser::column(const std::string& word) {
  constexpr std::string_view ending = ".original";
  const auto find = [&](std::string_view name) {
    const auto period = name.find('.');
    if (period != name.npos) name.remove_prefix(period + 1);
    return name.find('.') == name.npos ? names_.findColumn(name) : std::nullopt;
  };
  if (word.ends_with(ending)) {
    if (const auto found = find(std::string_view(word).substr(0, word.size() - ending.size()))) return column(found, true);
  }
  const auto found = find(word);
  return found ? column(found, false) : nullptr;
}

ExpressionPtr ExpressionParser::column(std::optional<NameResolver::Column> column, bool original) {
  ResultType type = ResultType::number;
  switch (column ? column->type : VnValueType::none) {
    case VnValueType::number:
    case VnValueType::decimal:
    case VnValueType::real:
    case VnValueType::long_:
    case VnValueType::ulong:
      break;
    case VnValueType::character:
      type = ResultType::text;
      break;
    case VnValueType::date:
    case VnValueType::dateTime:
      type = ResultType::date;
      break;
    case VnValueType::time:
      type = ResultType::time;
      break;
    default:
      return fail(Message::invalidColumnNumber);
  }
  int offset = 0;
  if (takeSymbol("[")) {
    const auto rows = in_.takeSignedNumber(true);
    if (!rows || std::fabs(*rows) > INT_MAX || !takeSymbol("]")) return fail(Message::invalidColumnNumber);
    offset = int(*rows);
  }
  return make({.operation = &nodeOf("column", type), .index = column->number, .rowOffset = offset, .readsOriginal = original});
}

ExpressionPtr ExpressionParser::computedField(std::string_view name) {
  ResultType type = names_.computedFieldType(name);
  if (type == ResultType::unknown) return nullptr;
  if (type == ResultType::boolean || type == ResultType::bitmap) type = ResultType::number;
  return make({.operation = &nodeOf("field", type), .name = std::string(name)});
}

ExpressionPtr ExpressionParser::retrievalArgument(std::string_view name) {
  constexpr ResultType types[] = {ResultType::number, ResultType::text, ResultType::number,
                                  ResultType::date,   ResultType::date, ResultType::time};
  const auto found = names_.findArgument(name);
  if (!found) return nullptr;
  const auto [index, type] = *found;
  return make({.operation = &nodeOf("argument", types[type >= 1 && type <= 5 ? type : 0]), .index = index});
}

ParseResult parseLeadingExpression(Tokenizer& in, const NameResolver& names) {
  ExpressionParser parser(in, names);
  ExpressionPtr expression = parser.expression();
  if (parser.error() != noError) return ParseResult::failed(parser.error());
  return expression ? ParseResult::compiled(std::move(expression)) : ParseResult::empty();
}

ParseResult parseExpression(std::string_view text, const NameResolver& names) {
  Tokenizer in(text);
  ParseResult parsed = parseLeadingExpression(in, names);
  if (parsed.error() == noError && in.peek().kind != TokenKind::end) return ParseResult::failed(Message::invalidExpression);
  return parsed;
}

}  // namespace vn
