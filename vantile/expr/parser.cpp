#include "vantile/expr/parser.h"

#include <charconv>

#include "mbcs/mbcs.h"
#include "vantile/expr/parsing.h"

namespace vn {

namespace {

// Parsing and every walk over an expression go down by calls. The limits keep them on the stack; nobody writes such texts by hand.
constexpr int deepestNesting = 250, greatestHeight = 5000;

constexpr Operator operators[] = {
    {"^", 7},       {"*", 6},       {"/", 6},       {"+", 5},       {"-", 5},       {"like", 4},    {"in", 4},  {"between", 4},
    {"<", 2, ">="}, {"<=", 2, ">"}, {"<>", 2, "="}, {"=", 2, "<>"}, {">", 2, "<="}, {">=", 2, "<"}, {"and", 1}, {"or", 1},
};
constexpr int testPrecedence = 4;  // LIKE, IN and BETWEEN

}  // namespace

ExpressionPtr Parser::expression() {
  if (++nesting_ > deepestNesting) fail(Message::invalidExpression);
  ExpressionPtr result = hasFailed() ? nullptr : operation(1);
  nesting_--;
  return result;
}

ExpressionPtr Parser::make(Expression node) {
  int height = 0;
  forEachChild(node, [&](const Expression& part) { height = std::max(height, part.height); });
  node.height = height + 1;
  if (node.height > greatestHeight) return fail(Message::invalidExpression);
  return std::make_shared<const Expression>(std::move(node));
}

// The first row whose arguments fit.
ExpressionPtr Parser::combine(std::string_view name, std::vector<ExpressionPtr> parts) {
  const Parameter* wrong = nullptr;
  for (const Operation* row : operatorsNamed(name)) {
    const int count = std::min(int(parts.size()), row->most);
    int fitting = 0;
    while (fitting < count && row->parameters[fitting].fits(parts[fitting].get(), nullptr)) fitting++;
    if (fitting == count) return make({row, std::move(parts)});
    if (!wrong) wrong = &row->parameters[fitting];
  }
  return fail(wrong->error);
}

ExpressionPtr Parser::operation(int least) {
  ExpressionPtr left = operand();
  bool isNegated = false;
  while (left) {
    const Operator* by = takeOperator(least, isNegated);
    if (!by) break;
    left = apply(*by, left);
    if (left && isNegated) left = combine("not", {left});
  }
  return hasFailed() ? nullptr : left;
}

const Operator* Parser::operatorHere() {
  const Token& token = in_.peek();
  if (token.kind != Tok::symbol && token.kind != Tok::word) return nullptr;
  const std::string name = mbcs::lower(token.text);
  const auto found = std::find_if(std::begin(operators), std::end(operators), [&](const Operator& o) { return o.name == name; });
  return found == std::end(operators) ? nullptr : found;
}

// "x not < 5" is "x >= 5"; before LIKE, IN and BETWEEN the word turns the whole test round.
const Operator* Parser::takeOperator(int least, bool& isNegated) {
  const Token first = in_.peek();
  isNegated = takeWord("not");
  const Operator* found = operatorHere();
  if (isNegated && (!found || (found->opposite.empty() && found->precedence != testPrecedence))) {
    fail(Message::invalidExpression);
    return nullptr;
  }
  if (!found || found->precedence < least) {
    in_.back(first);
    return nullptr;
  }
  in_.next();
  if (!isNegated || found->opposite.empty()) return found;
  isNegated = false;
  return std::find_if(std::begin(operators), std::end(operators), [&](const Operator& o) { return o.name == found->opposite; });
}

ExpressionPtr Parser::apply(const Operator& by, ExpressionPtr left) {
  if (by.name == "like") return like(left);
  if (by.name == "in") return in(left);
  if (by.name == "between") return between(left);
  const ExpressionPtr right = operation(by.precedence + 1);
  if (!right) return fail(Message::invalidExpression);
  if (!by.opposite.empty() && left->type() != right->type()) return fail(Message::expressionTypesDiffer);
  return combine(by.name, {left, right});
}

ExpressionPtr Parser::like(ExpressionPtr left) {
  std::vector<ExpressionPtr> parts{left, expression()};
  if (!parts.back()) return fail(Message::invalidExpression);
  if (takeWord("escape")) {
    parts.push_back(expression());
    if (!parts.back()) return fail(Message::invalidExpression);
  }
  return combine("like", std::move(parts));
}

ExpressionPtr Parser::in(ExpressionPtr left) {
  if (!in_.take(Tok::open)) return fail(Message::invalidExpression);
  std::vector<ExpressionPtr> parts{left};
  do {
    parts.push_back(expression());
    if (!parts.back() || parts.back()->type() != left->type()) return fail(Message::invalidExpression);
  } while (takeSymbol(","));
  if (!in_.take(Tok::close) || !(bitOf(left->type()) & comparable)) return fail(Message::invalidExpression);
  return combine("in", std::move(parts));
}

ExpressionPtr Parser::between(ExpressionPtr left) {
  const ExpressionPtr low = operation(testPrecedence + 1);
  if (!low || !takeWord("and")) return fail(Message::invalidExpression);
  const ExpressionPtr high = operation(testPrecedence + 1);
  if (!high || left->type() != low->type() || !(bitOf(low->type()) & comparable)) return fail(Message::invalidExpression);
  for (const Operation* row : operatorsNamed("between"))
    if (row->parameters->fits(low.get(), nullptr)) return make({row, {left, low, high}});  // a high bound of another type is null
  return nullptr;
}

ExpressionPtr Parser::operand() {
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

ExpressionPtr Parser::primary() {
  const Token token = in_.peek();
  switch (token.kind) {
    case Tok::columnNumber: {
      in_.next();
      int number = 0;
      std::from_chars(token.text.data(), token.text.data() + token.text.size(), number);
      const bool original = in_.take(Tok::period).has_value();
      if (original && !takeWord("original")) return fail(Message::invalidColumnNumber);
      return column(names_.column(number), original);
    }
    case Tok::string:
      in_.next();
      return make({.operation = &nodeOf("literal", ResultType::text), .name = std::string(token.text)});
    case Tok::integer:
    case Tok::decimal: {
      in_.next();
      double value = 0;
      const auto read = std::from_chars(token.text.data(), token.text.data() + token.text.size(), value);
      if (read.ec != std::errc()) return fail(Message::invalidExpression);
      return make({.operation = &nodeOf("literal", ResultType::number), .value = value});
    }
    case Tok::date:
      return moment(DateKind::date, ResultType::date);
    case Tok::time:
      return moment(DateKind::time, ResultType::time);
    case Tok::dateTime:
      return moment(DateKind::dateTime, ResultType::date);
    case Tok::open:
      return inParentheses();
    case Tok::word:
      return word();
    default:
      return nullptr;
  }
}

ExpressionPtr Parser::inParentheses() {
  in_.next();
  const ExpressionPtr inside = expression();
  if (hasFailed()) return nullptr;
  if (!in_.take(Tok::close)) return fail(Message::missingClosingParenthesis);
  return inside;
}

ExpressionPtr Parser::moment(DateKind kind, ResultType type) {
  const auto value = dateTimeParse(in_.next().text, kind);
  return value ? make({.operation = &nodeOf("literal", type), .moment = *value}) : fail(Message::invalidExpression);
}

ExpressionPtr Parser::word() {
  const Token token = in_.next();
  const std::string name = mbcs::lower(token.text);
  const bool isCall = in_.peek().kind == Tok::open;
  ExpressionPtr found = isCall ? nullptr : column(name);
  if (!found && !hasFailed() && !isCall) found = computedField(std::string_view(name).substr(0, name.find('.')));
  if (!found && !hasFailed() && !isCall) found = retrievalArgument(name);
  if (!found && !hasFailed()) found = call(name);
  if (!found && !hasFailed() && !isCall) in_.back(token);
  return found;
}

// "sal", "emp.sal", "sal.original", "emp.sal.original": the prefix does not count.
ExpressionPtr Parser::column(const std::string& word) {
  constexpr std::string_view ending = ".original";
  const auto find = [&](std::string_view name) {
    const auto period = name.find('.');
    if (period != name.npos) name.remove_prefix(period + 1);
    return name.find('.') == name.npos ? names_.column(name) : std::nullopt;
  };
  if (word.ends_with(ending)) {
    if (const auto found = find(std::string_view(word).substr(0, word.size() - ending.size()))) return column(found, true);
  }
  const auto found = find(word);
  return found ? column(found, false) : nullptr;
}

ExpressionPtr Parser::column(std::optional<Names::Column> column, bool original) {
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
    const auto rows = in_.takeSigned(true);
    if (!rows || std::fabs(*rows) > INT_MAX || !takeSymbol("]")) return fail(Message::invalidColumnNumber);
    offset = int(*rows);
  }
  return make({.operation = &nodeOf("column", type), .index = column->number, .rowOffset = offset, .original = original});
}

ExpressionPtr Parser::computedField(std::string_view name) {
  ResultType type = names_.computedField(name);
  if (type == ResultType::unknown) return nullptr;
  if (type == ResultType::boolean || type == ResultType::bitmap) type = ResultType::number;
  return make({.operation = &nodeOf("field", type), .name = std::string(name)});
}

ExpressionPtr Parser::retrievalArgument(std::string_view name) {
  constexpr ResultType types[] = {ResultType::number, ResultType::text, ResultType::number,
                                  ResultType::date,   ResultType::date, ResultType::time};
  const auto found = names_.argument(name);
  if (!found) return nullptr;
  const auto [index, type] = *found;
  return make({.operation = &nodeOf("argument", types[type >= 1 && type <= 5 ? type : 0]), .index = index});
}

Parsed readExpression(Tokenizer& in, const Names& names) {
  Parser parser(in, names);
  ExpressionPtr expression = parser.expression();
  return {std::move(expression), parser.error()};
}

Parsed parseExpression(std::string_view text, const Names& names) {
  Tokenizer in(text);
  Parsed parsed = readExpression(in, names);
  if (parsed.error == noError && in.peek().kind != Tok::end) return {nullptr, Message::invalidExpression};
  return parsed;
}

}  // namespace vn
