#pragma once
// The recursive-descent parser behind parser.h. Operators and operands are parsed in parser.cpp, function calls in parsecalls.cpp; no other
// file includes this header.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/tokenizer.h"
#include "vantile/expr/parser.h"

namespace vn {

// Operators with a higher precedence bind tighter. Operators of equal precedence associate to the left, even "^".
// The predicates are LIKE, IN and BETWEEN.
enum class Precedence { logical, comparison, predicate, additive, multiplicative, power, operand };

struct BinaryOperator {
  // Which tokens follow the operator: a single operand, or the special syntax of LIKE, IN or BETWEEN.
  enum class Syntax { operand, like, in, between };

  std::string_view name;
  Precedence precedence;
  Syntax syntax = Syntax::operand;

  // Comparisons only: the operator that "NOT <name>" stands for, and the node that "WHEN IS <name>" becomes.
  std::string_view opposite{};
  OpCode whenTest{};
};

// Each parse function returns null after an error, and also if the next token cannot begin what it parses; hasFailed() distinguishes the
// two.
class ExpressionParser {
 public:
  ExpressionParser(Tokenizer& tokens, const NameResolver& names) : tokens_(tokens), names_(names) {}

  ExpressionPtr parseExpression();

  // The first error that occurred, or noError.
  Message error() const { return error_; }

 private:
  struct TakenOperator {
    const BinaryOperator& binary;
    bool isNegated;
  };

  // Whether an aggregate may have the clause "for crosstab".
  enum class CrosstabRange { allowed, refused };

  bool hasFailed() const { return error_ != noError; }

  // Records the error, unless there is an earlier one, and returns null.
  ExpressionPtr fail(Message error) {
    if (!hasFailed()) error_ = error;
    return nullptr;
  }

  bool takeWord(std::string_view word) { return tokens_.take(TokenKind::word, word); }
  bool takeSymbol(std::string_view symbol) { return tokens_.take(TokenKind::symbol, symbol); }

  // Sets Expression::height and moves the node into a shared pointer. Fails if the tree exceeds maxExpressionDepth.
  ExpressionPtr makeNode(Expression node);

  // Makes a node for the first overload of the operator that accepts the operands.
  ExpressionPtr makeOperatorNode(std::string_view name, std::vector<ExpressionPtr> operands);

  // Operators.
  ExpressionPtr parseBinary(Precedence lowest);
  const BinaryOperator* peekOperator();
  std::optional<TakenOperator> takeOperator(Precedence lowest);
  ExpressionPtr parseRightSide(const BinaryOperator& binary, ExpressionPtr left);
  ExpressionPtr parseLogicalChain(const BinaryOperator& binary, ExpressionPtr first);
  ExpressionPtr joinLogical(const BinaryOperator& binary, std::span<const ExpressionPtr> conditions);
  ExpressionPtr parseLike(ExpressionPtr tested);
  ExpressionPtr parseIn(ExpressionPtr tested);
  ExpressionPtr parseBetween(ExpressionPtr tested);

  // Operands. Names are passed in lower case.
  ExpressionPtr parseUnary();
  ExpressionPtr negated(const ExpressionPtr& operand);
  ExpressionPtr parsePrimary();
  ExpressionPtr parseParenthesized();
  ExpressionPtr parseNumber();
  ExpressionPtr parseDateTime(vm::DateKind kind);
  ExpressionPtr parseWord();
  ExpressionPtr parseReference(std::string_view word);
  ExpressionPtr parseNumberedColumn();
  ExpressionPtr parseNamedColumn(std::string_view word);
  ExpressionPtr finishColumn(const NameResolver::Column& column, bool readsOriginal);
  ExpressionPtr makeComputedFieldNode(std::string_view name);
  ExpressionPtr makeArgumentNode(std::string_view name);

  // Function calls. parseCall() takes the parentheses, and the functions below it parse what they enclose.
  ExpressionPtr parseCall(const std::string& name);
  ExpressionPtr parseArguments(std::span<const Operation* const> overloads, CrosstabRange crosstabRange);
  ExpressionPtr parseAggregateClauses(const Operation& function, std::vector<ExpressionPtr> arguments, CrosstabRange crosstabRange);

  // These parse the optional FOR and DISTINCT clauses. For a wrong clause the first returns its error instead of noError, and the second
  // returns false.
  Message parseRange(Aggregate& aggregate, CrosstabRange crosstabRange);
  bool parseDistinct(Aggregate& aggregate);

  ExpressionPtr parsePercent();
  ExpressionPtr parseCumulativePercent();
  ExpressionPtr parseCase();
  ExpressionPtr parseWhenList(ResultType subjectType);
  ExpressionPtr parseWhenTest();

  // Parses the parentheses and arguments that follow the name of a function that is not built in.
  ExpressionPtr parseHostCall(const std::string& name);

  Tokenizer& tokens_;
  const NameResolver& names_;
  Message error_ = noError;

  // The number of calls of parseExpression() that have not returned yet.
  int nesting_ = 0;
};

}  // namespace vn
