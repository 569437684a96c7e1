#include "vantile/expr/parser.h"

#include <charconv>

#include "hostapi/datetime.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/external.h"
#include "vantile/expr/operation.h"

namespace vn {

namespace {

// Parsing and every walk over an expression go down by calls. The limits keep them on the stack; nobody writes such texts by hand.
constexpr int deepestNesting = 250, greatestHeight = 5000;

struct Operator {
  std::string_view name;
  int precedence;  // a higher one binds tighter; equal ones go from left to right
  std::string_view opposite{};
};
constexpr Operator operators[] = {
    {"^", 7},       {"*", 6},       {"/", 6},       {"+", 5},       {"-", 5},       {"like", 4},    {"in", 4},  {"between", 4},
    {"<", 2, ">="}, {"<=", 2, ">"}, {"<>", 2, "="}, {"=", 2, "<>"}, {">", 2, "<="}, {">=", 2, "<"}, {"and", 1}, {"or", 1},
};
constexpr int testPrecedence = 4;  // LIKE, IN and BETWEEN

constexpr std::string_view refusedFunctions[] = {"cumavg",          "cumcount",      "cummax",        "cummin",  "cumulativeavg",
                                                 "cumulativecount", "cumulativemax", "cumulativemin", "previous"};

// Every function answers null when nothing of its kind begins here, or when there is an error. Of several errors the first counts.
class Parser {
 public:
  Parser(Tokenizer& in, const Names& names) : in_(in), names_(names) {}
  ExpressionPtr expression() {
    if (++nesting_ > deepestNesting) fail(badExpression);
    ExpressionPtr result = error_ ? nullptr : operation(1);
    nesting_--;
    return result;
  }
  int error() const { return error_; }

 private:
  ExpressionPtr fail(int error) {
    if (!error_) error_ = error;
    return nullptr;
  }
  ExpressionPtr make(Expression node) {
    int height = 0;
    forEachChild(node, [&](const Expression& part) { height = std::max(height, part.height); });
    node.height = height + 1;
    if (node.height > greatestHeight) return fail(badExpression);
    return std::make_shared<const Expression>(std::move(node));
  }
  ExpressionPtr combine(std::string_view name, std::vector<ExpressionPtr> parts);
  bool takeWord(std::string_view word) { return in_.take(Tok::word, word); }
  bool takeSymbol(std::string_view symbol) { return in_.take(Tok::symbol, symbol); }

  ExpressionPtr operation(int least);
  const Operator* takeOperator(int least, bool& isNegated);
  const Operator* operatorHere();
  ExpressionPtr apply(const Operator& by, ExpressionPtr left);
  ExpressionPtr like(ExpressionPtr left);
  ExpressionPtr in(ExpressionPtr left);
  ExpressionPtr between(ExpressionPtr left);

  ExpressionPtr operand();
  ExpressionPtr primary();
  ExpressionPtr inParentheses();
  ExpressionPtr moment(DateKind kind, ResultType type);
  ExpressionPtr word();
  ExpressionPtr column(const std::string& word);
  ExpressionPtr column(std::optional<Names::Column> column, bool original);
  ExpressionPtr computedField(std::string_view word);
  ExpressionPtr retrievalArgument(std::string_view word);

  ExpressionPtr call(const std::string& name);
  ExpressionPtr builtIn(std::span<const Operation* const> rows, bool noCrosstab = false);
  ExpressionPtr aggregated(const Operation& row, std::vector<ExpressionPtr> arguments, bool noCrosstab);
  std::optional<int> range(bool noCrosstab);
  bool distinct(Aggregate& aggregate);
  ExpressionPtr share(std::string_view ofEach);
  ExpressionPtr caseOf();
  ExpressionPtr tests(ResultType subject);
  ExpressionPtr test();
  ExpressionPtr external(const std::string& name);

  Tokenizer& in_;
  const Names& names_;
  int error_ = 0, nesting_ = 0;
};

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
  return error_ ? nullptr : left;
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
    fail(badExpression);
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
  if (!right) return fail(missingOperand);
  if (!by.opposite.empty() && left->type() != right->type()) return fail(typesDiffer);
  return combine(by.name, {left, right});
}

ExpressionPtr Parser::like(ExpressionPtr left) {
  std::vector<ExpressionPtr> parts{left, expression()};
  if (!parts.back()) return fail(missingOperand);
  if (takeWord("escape")) {
    parts.push_back(expression());
    if (!parts.back()) return fail(badExpression);
  }
  return combine("like", std::move(parts));
}

ExpressionPtr Parser::in(ExpressionPtr left) {
  if (!in_.take(Tok::open)) return fail(badExpression);
  std::vector<ExpressionPtr> parts{left};
  do {
    parts.push_back(expression());
    if (!parts.back() || parts.back()->type() != left->type()) return fail(badExpression);
  } while (takeSymbol(","));
  if (!in_.take(Tok::close) || !(bitOf(left->type()) & comparable)) return fail(badExpression);
  return combine("in", std::move(parts));
}

ExpressionPtr Parser::between(ExpressionPtr left) {
  const ExpressionPtr low = operation(testPrecedence + 1);
  if (!low || !takeWord("and")) return fail(badExpression);
  const ExpressionPtr high = operation(testPrecedence + 1);
  if (!high || left->type() != low->type() || !(bitOf(low->type()) & comparable)) return fail(badExpression);
  for (const Operation* row : operatorsNamed("between"))
    if (row->parameters->fits(low.get(), nullptr)) return make({row, {left, low, high}});  // a high bound of another type is null
  return nullptr;
}

ExpressionPtr Parser::operand() {
  if (takeWord("not")) {
    const ExpressionPtr all = expression();  // all that follows
    return all ? combine("not", {all}) : fail(wantsBoolean);
  }
  if (takeSymbol("-")) {
    const ExpressionPtr number = primary();
    return number ? combine("negative", {number}) : fail(wantsNumber);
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
      if (original && !takeWord("original")) return fail(badColumn);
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
      if (read.ec != std::errc()) return fail(badExpression);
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
  if (error_) return nullptr;
  if (!in_.take(Tok::close)) return fail(missingParenthesis);
  return inside;
}

ExpressionPtr Parser::moment(DateKind kind, ResultType type) {
  const auto value = dateTimeParse(in_.next().text, kind);
  return value ? make({.operation = &nodeOf("literal", type), .moment = *value}) : fail(badExpression);
}

ExpressionPtr Parser::word() {
  const Token token = in_.next();
  const std::string name = mbcs::lower(token.text);
  const bool isCall = in_.peek().kind == Tok::open;
  ExpressionPtr found = isCall ? nullptr : column(name);
  if (!found && !error_ && !isCall) found = computedField(std::string_view(name).substr(0, name.find('.')));
  if (!found && !error_ && !isCall) found = retrievalArgument(name);
  if (!found && !error_) found = call(name);
  if (!found && !error_ && !isCall) in_.back(token);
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
      return fail(badColumn);
  }
  int offset = 0;
  if (takeSymbol("[")) {
    const auto rows = in_.takeSigned(true);
    if (!rows || std::fabs(*rows) > INT_MAX || !takeSymbol("]")) return fail(badColumn);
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

ExpressionPtr Parser::call(const std::string& name) {
  const auto rows = functionsNamed(name);
  const bool isRefused = std::ranges::count(refusedFunctions, name);
  const bool isCase = name == "case", isPercent = name == "percent", isRunningPercent = name == "cumulativepercent" || name == "cumpct";
  if (rows.empty() && !isRefused && !isCase && !isPercent && !isRunningPercent) return external(name);
  if (!in_.take(Tok::open)) return fail(missingOpening);
  ExpressionPtr result;
  if (isCase)
    result = caseOf();
  else if (isPercent || isRunningPercent)
    result = share(isPercent ? "" : "cumulativesum");
  else if (!isRefused)
    result = builtIn(rows);
  if (!result) return fail(badArgument);
  return in_.take(Tok::close) ? result : fail(missingClosing);
}

// Each argument leaves those rows that it fits.
ExpressionPtr Parser::builtIn(std::span<const Operation* const> named, bool noCrosstab) {
  std::vector<const Operation*> rows(named.begin(), named.end());
  std::vector<ExpressionPtr> arguments;
  const auto mayEnd = [&](const Operation* row) { return row->least <= int(arguments.size()); };
  while (std::ranges::any_of(rows, [&](const Operation* row) { return row->most > int(arguments.size()); })) {
    const bool isMore = arguments.empty() ? in_.peek().kind != Tok::close : takeSymbol(",");
    if (!isMore && std::ranges::any_of(rows, mayEnd)) break;
    if (!isMore && !arguments.empty()) return fail(missingComma);
    const ExpressionPtr argument = expression();
    if (error_) return nullptr;
    const std::size_t place = arguments.size();
    const Expression* before = place ? arguments.back().get() : nullptr;
    int error = 0;
    std::erase_if(rows, [&](const Operation* row) {
      if (int(place) < row->most && row->parameters[place].fits(argument.get(), before)) return false;
      const int wanted = int(place) < row->most ? row->parameters[place].error : badArgument;
      error = error && error != wanted ? int(badArgument) : wanted;
      return true;
    });
    if (rows.empty()) return fail(error);
    arguments.push_back(argument);
  }
  const Operation& row = **std::ranges::find_if(rows, mayEnd);
  return row.isAggregate ? aggregated(row, std::move(arguments), noCrosstab) : make({&row, std::move(arguments)});
}

ExpressionPtr Parser::aggregated(const Operation& row, std::vector<ExpressionPtr> arguments, bool noCrosstab) {
  const auto aggregate = std::make_shared<Aggregate>();
  aggregate->code = row.code;
  arguments.resize(3);
  aggregate->argument = arguments[0], aggregate->order = arguments[1], aggregate->position = arguments[2];
  if (hasAggregate(aggregate->order ? *aggregate->order : *aggregate->argument)) return fail(nestedAggregate);
  const auto over = range(noCrosstab);
  if (!over) return nullptr;
  aggregate->range = *over;
  if (takeWord("distinct") ? !distinct(*aggregate) : in_.peek().kind == Tok::word) return fail(badArgument);
  return make({.operation = &row, .aggregate = aggregate});
}

std::optional<int> Parser::range(bool noCrosstab) {
  if (in_.peek().kind != Tok::word) return Aggregate::all;
  const auto wrong = [&](int error) -> std::optional<int> { return fail(error), std::nullopt; };
  if (!takeWord("for")) return wrong(badExpression);
  if (takeWord("all")) return Aggregate::all;
  if (takeWord("page")) return Aggregate::page;
  if (noCrosstab && takeWord("crosstab")) return wrong(noCrosstabPercent);
  if (takeWord("graph") || takeWord("crosstab") || takeWord("object")) return Aggregate::object;
  takeWord("group");
  const auto level = in_.take(Tok::integer);
  if (!level) return wrong(badExpression);
  int number = 0;
  std::from_chars(level->text.data(), level->text.data() + level->text.size(), number);
  return number >= 1 && number <= names_.groupCount() ? std::optional(number - 1) : wrong(badGroupLevel);
}

bool Parser::distinct(Aggregate& aggregate) {
  aggregate.isDistinct = true;
  if (in_.peek().kind == Tok::close) return true;
  do {
    aggregate.distinct.push_back(expression());
    if (!aggregate.distinct.back() || !(bitOf(aggregate.distinct.back()->type()) & comparable)) return false;
  } while (takeSymbol(","));
  return true;
}

// PERCENT: each value, or the sum so far, divided by the sum of all.
ExpressionPtr Parser::share(std::string_view ofEach) {
  const ExpressionPtr sum = builtIn(functionsNamed("sum"), ofEach.empty());
  if (!sum || (!ofEach.empty() && sum->aggregate->isDistinct)) return nullptr;
  if (ofEach.empty()) return combine("/", {sum->aggregate->argument, sum});
  const Operation& running = *functionsNamed(ofEach).front();
  const auto soFar = std::make_shared<Aggregate>(*sum->aggregate);
  soFar->code = running.code;
  return combine("/", {make({.operation = &running, .aggregate = soFar}), sum});
}

ExpressionPtr Parser::caseOf() {
  const ExpressionPtr subject = expression();
  if (!subject || !takeWord("when")) return nullptr;
  std::vector<ExpressionPtr> parts{subject};
  ResultType type = ResultType::unknown;
  const auto addResult = [&] {
    parts.push_back(expression());
    if (!parts.back()) return false;
    if (parts.size() == 3) type = parts.back()->type();
    return parts.back()->type() == type;
  };
  do {
    parts.push_back(tests(subject->type()));
    if (!parts.back() || !takeWord("then") || !addResult()) return nullptr;
  } while (takeWord("when"));
  if (takeWord("else") && !addResult()) return nullptr;
  return bitOf(type) & comparable ? make({&nodeOf("case", type), std::move(parts)}) : nullptr;
}

ExpressionPtr Parser::tests(ResultType subject) {
  Expression list{&nodeOf("tests", ResultType::unknown)};
  std::optional<ResultType> type;
  do {
    list.parts.push_back(test());
    if (!list.parts.back()) return fail(badExpression);
    const Expression& item = *list.parts.back();
    const ResultType found = item.type() == ResultType::unknown ? item.parts[0]->type() : item.type();
    if (found != type.value_or(found)) return fail(badExpression);
    type = found;
  } while (takeSymbol(","));
  return *type == subject ? make(std::move(list)) : nullptr;
}

ExpressionPtr Parser::test() {
  if (takeWord("is")) {
    const Operator* by = operatorHere();
    if (!by || by->opposite.empty()) return nullptr;
    in_.next();
    const ExpressionPtr value = expression();
    return value ? make({&nodeOf(by->name, ResultType::unknown), {value}}) : nullptr;
  }
  const ExpressionPtr low = expression();
  if (!low || !takeWord("to")) return low;
  const ExpressionPtr high = expression();
  return high && high->type() == low->type() ? make({&nodeOf("to", ResultType::unknown), {low, high}}) : nullptr;
}

ExpressionPtr Parser::external(const std::string& name) {
  const HostContext* host = names_.host();
  if (!host || !host->findFunction || !in_.take(Tok::open)) return nullptr;
  std::vector<ExpressionPtr> arguments;
  while (in_.peek().kind != Tok::close) {
    if (!arguments.empty() && !takeSymbol(",")) return fail(missingClosing);
    arguments.push_back(expression());
    if (!arguments.back()) return fail(missingClosing);
  }
  in_.next();
  const ExtFunction* function = host->findFunction(name, hostTypes(arguments));
  if (!function) return nullptr;
  const auto type = resultOf(function->result);
  if (!type) return fail(badArgument);
  return make({.operation = &nodeOf("external", *type), .parts = std::move(arguments), .name = name});
}

}  // namespace

Parsed readExpression(Tokenizer& in, const Names& names) {
  Parser parser(in, names);
  ExpressionPtr expression = parser.expression();
  return {std::move(expression), parser.error()};
}

Parsed parseExpression(std::string_view text, const Names& names) {
  Tokenizer in(text);
  Parsed parsed = readExpression(in, names);
  if (!parsed.error && in.peek().kind != Tok::end) return {nullptr, badExpression};
  return parsed;
}

}  // namespace vn
