#pragma once
// How the text of an expression is read: operators and operands in parser.cpp, function calls in calls.cpp.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/tokenizer.h"
#include "vantile/expr/operations/table.h"
#include "vantile/expr/parser.h"

namespace vn {

struct BinaryOperator {
  std::string_view name;
  int precedence;  // a higher one binds tighter; equal ones go from left to right
  std::string_view opposite{};
};

// Every function answers null when nothing of its kind begins here, or when there is an error. Of several errors the first counts.
class ExpressionParser {
 public:
  ExpressionParser(Tokenizer& in, const NameResolver& names) : in_(in), names_(names) {}
  ExpressionPtr expression();
  Message error() const { return error_; }

 private:
  bool hasFailed() const { return error_ != noError; }
  ExpressionPtr fail(Message error) {
    if (!hasFailed()) error_ = error;
    return nullptr;
  }
  ExpressionPtr make(Expression node);
  ExpressionPtr combine(std::string_view name, std::vector<ExpressionPtr> parts);
  bool takeWord(std::string_view word) { return in_.take(TokenKind::word, word); }
  bool takeSymbol(std::string_view symbol) { return in_.take(TokenKind::symbol, symbol); }

  ExpressionPtr operation(int least);
  const BinaryOperator* takeOperator(int least, bool& isNegated);
  const BinaryOperator* operatorHere();
  ExpressionPtr apply(const BinaryOperator& by, ExpressionPtr left);
  ExpressionPtr like(ExpressionPtr left);
  ExpressionPtr in(ExpressionPtr left);
  ExpressionPtr between(ExpressionPtr left);

  ExpressionPtr operand();
  ExpressionPtr primary();
  ExpressionPtr inParentheses();
  ExpressionPtr moment(vm::DateKind kind, ResultType type);
  ExpressionPtr word();
  ExpressionPtr column(const std::string& word);
  ExpressionPtr column(std::optional<NameResolver::Column> column, bool original);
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
  const NameResolver& names_;
  Message error_ = noError;
  int nesting_ = 0;
};

}  // namespace vn
