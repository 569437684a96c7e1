#pragma once
// Compiles the text of an expression into a tree. The parser resolves all names and checks all types, so evaluating the tree cannot fail.

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/tokenizer.h"
#include "vantile/expr/expression.h"
#include "vantile/expr/nameresolver.h"
#include "vantile/record/messages.h"

namespace vn {

constexpr Message noError{};

enum class ParseOutcome {
  compiled,
  // The text yields no expression, yet there is no error message for it: it is blank, or it calls a function that the host does not know.
  // A definition may contain such a text; a statement that changes a running Vantile must refuse it.
  empty,
  failed
};

class ParseResult {
 public:
  static ParseResult compiled(ExpressionPtr expression) { return {std::move(expression), noError}; }
  static ParseResult empty() { return {nullptr, noError}; }
  static ParseResult failed(Message error) { return {nullptr, error}; }

  ParseOutcome outcome() const {
    return expression_ ? ParseOutcome::compiled : error_ == noError ? ParseOutcome::empty : ParseOutcome::failed;
  }

  // Returns null unless the outcome is `compiled`.
  const ExpressionPtr& expression() const { return expression_; }

  // Returns noError unless the outcome is `failed`.
  Message error() const { return error_; }

 private:
  ParseResult(ExpressionPtr expression, Message error) : expression_(std::move(expression)), error_(error) {}

  ExpressionPtr expression_;
  Message error_;
};

// Parses the whole text as one expression. If the text has several errors, the first is reported.
ParseResult parseExpression(std::string_view text, const NameResolver& names);

// Parses the longest expression that the tokens begin with, and leaves the tokens that follow it for the caller.
ParseResult parseLeadingExpression(Tokenizer& tokens, const NameResolver& names);

// Returns the lower-case names of the functions that the text calls and that are not built in, once for each call. It only looks at the
// tokens, so it works without the host that has these functions.
std::vector<std::string> hostFunctionsCalledIn(std::string_view text);

// Returns the first word of an expression or sort specification that should name a value but is unknown, such as a misspelled column, or an
// empty text. Names in front of a parenthesis are skipped, because only the host knows all functions.
std::string unknownNameIn(std::string_view text, const NameResolver& names);

}  // namespace vn
