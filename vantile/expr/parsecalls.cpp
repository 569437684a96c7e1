// The part of ExpressionParser that parses function calls, including aggregates and CASE.

#include <algorithm>
#include <iterator>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/grammar.h"
#include "vantile/expr/operations/hostfunctions.h"
#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

// How the text between the parentheses of a built-in function is parsed. Reserved names belong to the language but cannot be called.
enum class CallSyntax { arguments, caseExpression, percent, cumulativePercent, reserved };

struct SpecialFunction {
  std::string_view name;
  CallSyntax syntax;
};

// The functions that have no rows in the tables of operations.
constexpr SpecialFunction specialFunctions[] = {
    {"case", CallSyntax::caseExpression},      {"percent", CallSyntax::percent},
    {"cumpct", CallSyntax::cumulativePercent}, {"cumulativepercent", CallSyntax::cumulativePercent},
    {"cumavg", CallSyntax::reserved},          {"cumcount", CallSyntax::reserved},
    {"cummax", CallSyntax::reserved},          {"cummin", CallSyntax::reserved},
    {"cumulativeavg", CallSyntax::reserved},   {"cumulativecount", CallSyntax::reserved},
    {"cumulativemax", CallSyntax::reserved},   {"cumulativemin", CallSyntax::reserved},
    {"previous", CallSyntax::reserved},
};

struct Keyword {
  std::string_view word;
  enum Use { clause, beforeOperand } use;  // Only the latter can stand in front of a parenthesis.
};

// The words of expressions and sort specifications that name neither a value nor a function.
constexpr Keyword keywords[] = {
    {"a", Keyword::clause},
    {"all", Keyword::clause},
    {"and", Keyword::beforeOperand},
    {"ascending", Keyword::clause},
    {"between", Keyword::beforeOperand},
    {"crosstab", Keyword::clause},
    {"d", Keyword::clause},
    {"descending", Keyword::clause},
    {"distinct", Keyword::beforeOperand},
    {"else", Keyword::beforeOperand},
    {"escape", Keyword::beforeOperand},
    {"for", Keyword::clause},
    {"graph", Keyword::clause},
    {"group", Keyword::clause},
    {"in", Keyword::beforeOperand},
    {"is", Keyword::clause},
    {"like", Keyword::beforeOperand},
    {"not", Keyword::beforeOperand},
    {"object", Keyword::clause},
    {"or", Keyword::beforeOperand},
    {"original", Keyword::clause},
    {"page", Keyword::clause},
    {"then", Keyword::beforeOperand},
    {"to", Keyword::beforeOperand},
    {"when", Keyword::beforeOperand},
};

// Returns null if the word is not a keyword.
const Keyword* findKeyword(std::string_view word) {
  const auto keyword = std::ranges::find(keywords, mbcs::lower(word), &Keyword::word);
  return keyword == std::end(keywords) ? nullptr : keyword;
}

// Returns nullopt if the function is not built in.
std::optional<CallSyntax> callSyntaxOf(std::string_view name) {
  if (!functionsNamed(name).empty()) return CallSyntax::arguments;

  const auto special = std::ranges::find(specialFunctions, name, &SpecialFunction::name);
  return special == std::end(specialFunctions) ? std::nullopt : std::optional(special->syntax);
}

// The overloads of a function that accept all the arguments parsed so far.
class OverloadSet {
 public:
  explicit OverloadSet(std::span<const Operation* const> overloads) : overloads_(overloads.begin(), overloads.end()) {}

  const std::vector<ExpressionPtr>& arguments() const { return arguments_; }

  bool canTakeMore() const {
    return std::ranges::any_of(overloads_, [this](const Operation* overload) { return overload->maxArguments > argumentCount(); });
  }

  // Returns the first overload that needs no further argument, or null.
  const Operation* firstComplete() const {
    const auto found =
        std::ranges::find_if(overloads_, [this](const Operation* overload) { return overload->minArguments <= argumentCount(); });
    return found == overloads_.end() ? nullptr : *found;
  }

  // Drops the overloads that refuse the argument. If none is left, returns their error, or a general error if they disagree.
  Message add(const ExpressionPtr& argument) {
    Message error = noError;
    std::erase_if(overloads_, [&](const Operation* overload) {
      const Message mismatch = check(*overload, argument.get());
      if (mismatch == noError) return false;
      error = error == noError || error == mismatch ? mismatch : Message::invalidArgument;
      return true;
    });
    arguments_.push_back(argument);
    return overloads_.empty() ? error : noError;
  }

 private:
  int argumentCount() const { return int(arguments_.size()); }

  Message check(const Operation& overload, const Expression* argument) const {
    if (argumentCount() >= overload.maxArguments) return Message::invalidArgument;

    const Parameter& parameter = overload.parameters[argumentCount()];
    const Expression* previous = arguments_.empty() ? nullptr : arguments_.back().get();
    return parameter.accepts(argument, previous) ? noError : parameter.mismatchError;
  }

  std::vector<const Operation*> overloads_;
  std::vector<ExpressionPtr> arguments_;
};

}  // namespace

std::vector<std::string> hostFunctionsCalledIn(std::string_view text) {
  std::vector<std::string> names;
  Tokenizer tokens(text);
  while (tokens.peek().kind != TokenKind::end) {
    const Token token = tokens.next();
    if (token.kind != TokenKind::word || tokens.peek().kind != TokenKind::openParen) continue;

    const std::string name = mbcs::lower(token.text);
    const Keyword* const keyword = findKeyword(name);
    const bool isBeforeOperand = keyword && keyword->use == Keyword::beforeOperand;
    if (!isBeforeOperand && !callSyntaxOf(name)) names.push_back(name);
  }
  return names;
}

std::string unknownNameIn(std::string_view text, const NameResolver& names) {
  Tokenizer tokens(text);
  while (tokens.peek().kind != TokenKind::end) {
    const Token token = tokens.next();
    const bool isName = token.kind == TokenKind::word && tokens.peek().kind != TokenKind::openParen;
    if (!isName || findKeyword(token.text)) continue;

    // The name of a built-in function gives another error: its parenthesis is missing.
    if (parseExpression(token.text, names).error() == Message::invalidExpression) return std::string(token.text);
  }
  return {};
}

ExpressionPtr ExpressionParser::parseCall(const std::string& name) {
  const auto syntax = callSyntaxOf(name);
  if (!syntax) return parseHostCall(name);
  if (!tokens_.take(TokenKind::openParen)) return fail(Message::openingParenthesisExpected);

  ExpressionPtr call;
  switch (*syntax) {
    case CallSyntax::arguments:
      call = parseArguments(functionsNamed(name), CrosstabRange::allowed);
      break;
    case CallSyntax::caseExpression:
      call = parseCase();
      break;
    case CallSyntax::percent:
      call = parsePercent();
      break;
    case CallSyntax::cumulativePercent:
      call = parseCumulativePercent();
      break;
    case CallSyntax::reserved:
      break;
  }
  if (!call) return fail(Message::invalidArgument);
  return tokens_.take(TokenKind::closeParen) ? call : fail(Message::closingParenthesisExpected);
}

ExpressionPtr ExpressionParser::parseArguments(std::span<const Operation* const> overloads, CrosstabRange crosstabRange) {
  OverloadSet candidates(overloads);
  while (candidates.canTakeMore()) {
    const bool isFirst = candidates.arguments().empty();
    const bool hasArgument = isFirst ? tokens_.peek().kind != TokenKind::closeParen : takeSymbol(",");
    if (!hasArgument && candidates.firstComplete()) break;
    if (!hasArgument && !isFirst) return fail(Message::commaMissing);

    // A missing first argument parses as null, and is reported as an argument of the wrong type.
    const Message mismatch = candidates.add(parseExpression());
    if (mismatch != noError) return fail(mismatch);
  }

  const Operation& function = *candidates.firstComplete();
  if (function.kind == NodeKind::aggregate) return parseAggregateClauses(function, candidates.arguments(), crosstabRange);
  return makeNode({&function, candidates.arguments()});
}

// Parses the FOR and DISTINCT clauses that may follow the arguments of an aggregate function.
ExpressionPtr ExpressionParser::parseAggregateClauses(const Operation& function, std::vector<ExpressionPtr> arguments,
                                                      CrosstabRange crosstabRange) {
  const auto aggregate = std::make_shared<Aggregate>(Aggregate{.code = function.code, .argument = arguments[0]});
  const bool isRanking = arguments.size() > 1;
  if (isRanking) {
    aggregate->rankedBy = arguments[1];
    aggregate->rank = arguments[2];
  }
  if (hasAggregate(isRanking ? *aggregate->rankedBy : *aggregate->argument)) return fail(Message::nestedAggregate);

  if (const Message error = parseRange(*aggregate, crosstabRange); error != noError) return fail(error);
  if (!parseDistinct(*aggregate)) return fail(Message::invalidArgument);
  return makeNode({.operation = &function, .aggregate = aggregate});
}

// Parses the FOR clause, if there is one, and returns noError or what is wrong with it.
Message ExpressionParser::parseRange(Aggregate& aggregate, CrosstabRange crosstabRange) {
  if (tokens_.peek().kind != TokenKind::word) return noError;
  if (!takeWord("for")) return Message::invalidExpression;
  if (crosstabRange == CrosstabRange::refused && takeWord("crosstab")) return Message::crosstabWithPercent;

  if (takeWord("all")) {
    aggregate.range = Aggregate::allRows;
  } else if (takeWord("page")) {
    aggregate.range = Aggregate::pageRows;
  } else if (takeWord("graph") || takeWord("crosstab") || takeWord("object")) {
    aggregate.range = Aggregate::objectRows;
  } else {
    // "for 1" is short for "for group 1".
    takeWord("group");
    const auto number = tokens_.take(TokenKind::integer);
    if (!number) return Message::invalidExpression;

    const int level = vm::parseLeadingInteger(number->text);
    if (level < 1 || level > names_.groupCount()) return Message::invalidGroupLevel;
    aggregate.range = level - 1;
  }
  return noError;
}

// Parses the DISTINCT clause, if there is one. Returns false if it is wrong or another word is in its place.
bool ExpressionParser::parseDistinct(Aggregate& aggregate) {
  if (!takeWord("distinct")) return tokens_.peek().kind != TokenKind::word;
  aggregate.isDistinct = true;
  if (tokens_.peek().kind == TokenKind::closeParen) return true;

  do {
    const ExpressionPtr key = parseExpression();
    if (!key || !isInSet(key->type(), comparableTypes)) return false;
    aggregate.distinctKeys.push_back(key);
  } while (takeSymbol(","));
  return true;
}

// percent(x ...) compiles to x / sum(x ...).
ExpressionPtr ExpressionParser::parsePercent() {
  const ExpressionPtr total = parseArguments(functionsNamed("sum"), CrosstabRange::refused);
  return total ? makeOperatorNode("/", {total->aggregate->argument, total}) : nullptr;
}

// cumulativepercent(x ...) compiles to cumulativesum(x ...) / sum(x ...).
ExpressionPtr ExpressionParser::parseCumulativePercent() {
  const ExpressionPtr total = parseArguments(functionsNamed("sum"), CrosstabRange::allowed);
  if (!total || total->aggregate->isDistinct) return nullptr;

  const auto runningTotal = std::make_shared<Aggregate>(*total->aggregate);
  runningTotal->code = OpCode::cumulativeSum;
  return makeOperatorNode("/", {makeNode({.operation = &operationWithCode(OpCode::cumulativeSum), .aggregate = runningTotal}), total});
}

// The operands of the node are the subject, a list of tests and a result for each WHEN, and last the result of ELSE if there is one.
ExpressionPtr ExpressionParser::parseCase() {
  const ExpressionPtr subject = parseExpression();
  if (!subject || !takeWord("when")) return nullptr;

  std::vector<ExpressionPtr> operands{subject};
  std::optional<ResultType> resultType;
  const auto parseResult = [&] {
    const ExpressionPtr result = parseExpression();
    if (!result) return false;
    if (!resultType) resultType = result->type();
    operands.push_back(result);
    return result->type() == resultType;
  };

  do {
    operands.push_back(parseWhenList(subject->type()));
    if (!operands.back() || !takeWord("then") || !parseResult()) return nullptr;
  } while (takeWord("when"));
  if (takeWord("else") && !parseResult()) return nullptr;

  if (!isInSet(*resultType, comparableTypes)) return nullptr;
  return makeNode({&operationOfKind(NodeKind::caseExpression, *resultType), std::move(operands)});
}

ExpressionPtr ExpressionParser::parseWhenList(ResultType subjectType) {
  std::vector<ExpressionPtr> tests;
  do {
    tests.push_back(parseWhenTest());
    if (!tests.back() || testedType(*tests.back()) != testedType(*tests.front())) return fail(Message::invalidExpression);
  } while (takeSymbol(","));

  if (testedType(*tests.front()) != subjectType) return nullptr;
  return makeNode({&operationWithCode(OpCode::whenList), std::move(tests)});
}

// Parses "IS < 5", "1 TO 5" or a plain value.
ExpressionPtr ExpressionParser::parseWhenTest() {
  if (takeWord("is")) {
    const BinaryOperator* comparison = peekOperator();
    if (!comparison || comparison->precedence != Precedence::comparison) return nullptr;
    tokens_.next();

    const ExpressionPtr value = parseExpression();
    return value ? makeNode({&operationWithCode(comparison->whenTest), {value}}) : nullptr;
  }

  const ExpressionPtr low = parseExpression();
  if (!low || !takeWord("to")) return low;

  const ExpressionPtr high = parseExpression();
  return high && high->type() == low->type() ? makeNode({&operationWithCode(OpCode::whenRange), {low, high}}) : nullptr;
}

ExpressionPtr ExpressionParser::parseHostCall(const std::string& name) {
  const vm::HostContext* host = names_.host();
  if (!host || !host->findFunction || !tokens_.take(TokenKind::openParen)) return nullptr;

  std::vector<ExpressionPtr> arguments;
  while (!tokens_.take(TokenKind::closeParen)) {
    if (!arguments.empty() && !takeSymbol(",")) return fail(Message::closingParenthesisExpected);
    arguments.push_back(parseExpression());
    if (!arguments.back()) return fail(Message::closingParenthesisExpected);
  }

  // An unknown function is no error, because a definition may be loaded by an application that lacks it. See ParseOutcome::empty.
  const vm::HostFunction* function = host->findFunction(name, hostTypesOf(arguments));
  if (!function) return nullptr;

  const auto type = resultTypeOf(function->result);
  if (!type) return fail(Message::invalidArgument);
  return makeNode({.operation = &operationOfKind(NodeKind::hostCall, *type), .operands = std::move(arguments), .name = name});
}

}  // namespace vn
