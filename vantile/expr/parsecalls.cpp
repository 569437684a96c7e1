#include <charconv>

#include "vantile/expr/grammar.h"
#include "vantile/expr/operations/hostfunctions.h"

namespace vn {

using namespace vm;

namespace {

constexpr std::string_view refusedFunctions[] = {"cumavg",          "cumcount",      "cummax",        "cummin",  "cumulativeavg",
                                                 "cumulativecount", "cumulativemax", "cumulativemin", "previous"};

}  // namespace

ExpressionPtr ExpressionParser::call(const std::string& name) {
  const auto rows = functionsNamed(name);
  const bool isRefused = std::ranges::count(refusedFunctions, name);
  const bool isCase = name == "case", isPercent = name == "percent", isRunningPercent = name == "cumulativepercent" || name == "cumpct";
  if (rows.empty() && !isRefused && !isCase && !isPercent && !isRunningPercent) return external(name);
  if (!in_.take(TokenKind::openParen)) return fail(Message::openingParenthesisExpected);
  ExpressionPtr result;
  if (isCase)
    result = caseOf();
  else if (isPercent || isRunningPercent)
    result = share(isPercent ? "" : "cumulativesum");
  else if (!isRefused)
    result = builtIn(rows);
  if (!result) return fail(Message::invalidArgument);
  return in_.take(TokenKind::closeParen) ? result : fail(Message::closingParenthesisExpected);
}

// Each argument leaves those rows that it fits.
ExpressionPtr ExpressionParser::builtIn(std::span<const Operation* const> named, bool noCrosstab) {
  std::vector<const Operation*> rows(named.begin(), named.end());
  std::vector<ExpressionPtr> arguments;
  const auto mayEnd = [&](const Operation* row) { return row->minArguments <= int(arguments.size()); };
  while (std::ranges::any_of(rows, [&](const Operation* row) { return row->maxArguments > int(arguments.size()); })) {
    const bool isMore = arguments.empty() ? in_.peek().kind != TokenKind::closeParen : takeSymbol(",");
    if (!isMore && std::ranges::any_of(rows, mayEnd)) break;
    if (!isMore && !arguments.empty()) return fail(Message::commaMissing);
    const ExpressionPtr argument = expression();
    if (hasFailed()) return nullptr;
    const std::size_t place = arguments.size();
    const Expression* before = place ? arguments.back().get() : nullptr;
    Message error = noError;
    std::erase_if(rows, [&](const Operation* row) {
      if (int(place) < row->maxArguments && row->parameters[place].accepts(argument.get(), before)) return false;
      const Message wanted = int(place) < row->maxArguments ? row->parameters[place].mismatchError : Message::invalidArgument;
      error = error != noError && error != wanted ? Message::invalidArgument : wanted;
      return true;
    });
    if (rows.empty()) return fail(error);
    arguments.push_back(argument);
  }
  const Operation& row = **std::ranges::find_if(rows, mayEnd);
  return row.kind == NodeKind::aggregate ? aggregated(row, std::move(arguments), noCrosstab) : make({&row, std::move(arguments)});
}

ExpressionPtr ExpressionParser::aggregated(const Operation& row, std::vector<ExpressionPtr> arguments, bool noCrosstab) {
  const auto aggregate = std::make_shared<Aggregate>();
  aggregate->code = row.code;
  arguments.resize(3);
  aggregate->argument = arguments[0], aggregate->rankedBy = arguments[1], aggregate->rank = arguments[2];
  if (hasAggregate(aggregate->rankedBy ? *aggregate->rankedBy : *aggregate->argument)) return fail(Message::nestedAggregate);
  const auto over = range(noCrosstab);
  if (!over) return nullptr;
  aggregate->range = *over;
  if (takeWord("distinct") ? !distinct(*aggregate) : in_.peek().kind == TokenKind::word) return fail(Message::invalidArgument);
  return make({.operation = &row, .aggregate = aggregate});
}

std::optional<int> ExpressionParser::range(bool noCrosstab) {
  if (in_.peek().kind != TokenKind::word) return Aggregate::allRows;
  const auto wrong = [&](Message error) -> std::optional<int> { return fail(error), std::nullopt; };
  if (!takeWord("for")) return wrong(Message::invalidExpression);
  if (takeWord("all")) return Aggregate::allRows;
  if (takeWord("page")) return Aggregate::pageRows;
  if (noCrosstab && takeWord("crosstab")) return wrong(Message::crosstabWithPercent);
  if (takeWord("graph") || takeWord("crosstab") || takeWord("object")) return Aggregate::objectRows;
  takeWord("group");
  const auto level = in_.take(TokenKind::integer);
  if (!level) return wrong(Message::invalidExpression);
  int number = 0;
  std::from_chars(level->text.data(), level->text.data() + level->text.size(), number);
  return number >= 1 && number <= names_.groupCount() ? std::optional(number - 1) : wrong(Message::invalidGroupLevel);
}

bool ExpressionParser::distinct(Aggregate& aggregate) {
  aggregate.isDistinct = true;
  if (in_.peek().kind == TokenKind::closeParen) return true;
  do {
    aggregate.distinctKeys.push_back(expression());
    if (!aggregate.distinctKeys.back() || !(typeBit(aggregate.distinctKeys.back()->type()) & comparableTypes)) return false;
  } while (takeSymbol(","));
  return true;
}

// PERCENT: each value, or the sum so far, divided by the sum of all.
ExpressionPtr ExpressionParser::share(std::string_view ofEach) {
  const ExpressionPtr sum = builtIn(functionsNamed("sum"), ofEach.empty());
  if (!sum || (!ofEach.empty() && sum->aggregate->isDistinct)) return nullptr;
  if (ofEach.empty()) return combine("/", {sum->aggregate->argument, sum});
  const Operation& running = *functionsNamed(ofEach).front();
  const auto soFar = std::make_shared<Aggregate>(*sum->aggregate);
  soFar->code = running.code;
  return combine("/", {make({.operation = &running, .aggregate = soFar}), sum});
}

ExpressionPtr ExpressionParser::caseOf() {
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
  return typeBit(type) & comparableTypes ? make({&nodeOf("case", type), std::move(parts)}) : nullptr;
}

ExpressionPtr ExpressionParser::tests(ResultType subject) {
  Expression list{&nodeOf("tests", ResultType::unknown)};
  std::optional<ResultType> type;
  do {
    list.operands.push_back(test());
    if (!list.operands.back()) return fail(Message::invalidExpression);
    const Expression& item = *list.operands.back();
    const ResultType found = item.type() == ResultType::unknown ? item.operands[0]->type() : item.type();
    if (found != type.value_or(found)) return fail(Message::invalidExpression);
    type = found;
  } while (takeSymbol(","));
  return *type == subject ? make(std::move(list)) : nullptr;
}

ExpressionPtr ExpressionParser::test() {
  if (takeWord("is")) {
    const BinaryOperator* by = operatorHere();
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

ExpressionPtr ExpressionParser::external(const std::string& name) {
  const HostContext* host = names_.host();
  if (!host || !host->findFunction || !in_.take(TokenKind::openParen)) return nullptr;
  std::vector<ExpressionPtr> arguments;
  while (in_.peek().kind != TokenKind::closeParen) {
    if (!arguments.empty() && !takeSymbol(",")) return fail(Message::closingParenthesisExpected);
    arguments.push_back(expression());
    if (!arguments.back()) return fail(Message::closingParenthesisExpected);
  }
  in_.next();
  const HostFunction* function = host->findFunction(name, hostTypesOf(arguments));
  if (!function) return nullptr;
  const auto type = resultTypeOf(function->result);
  if (!type) return fail(Message::invalidArgument);
  return make({.operation = &nodeOf("external", *type), .operands = std::move(arguments), .name = name});
}

}  // namespace vn
