#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <utility>

#include "hostapi/hostcontext.h"
#include "hostapi/tokenizer.h"
#include "vantile/expr/expression.h"
#include "vantile/record/table.h"

namespace vn {

struct VnInstance;

class NameResolver {  // what words stand for; all come in lower case
 public:
  struct Column {
    int number;
    VnValueType type;
  };
  virtual ~NameResolver() = default;
  virtual std::optional<Column> findColumn(std::string_view name) const = 0, findColumn(int number) const = 0;
  virtual ResultType computedFieldType(std::string_view name) const = 0;  // unknown: none, or its own expression has not compiled
  virtual std::optional<std::pair<int, int>> findArgument(std::string_view name) const = 0;  // index and type; not of lists
  virtual int groupCount() const = 0;
  virtual const vm::HostContext* host() const = 0;
};
std::unique_ptr<NameResolver> makeNameResolver(const VnInstance& vantile);  // as they are now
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

ParseResult parseExpression(std::string_view text, const NameResolver& names);
ParseResult parseLeadingExpression(Tokenizer& in, const NameResolver& names);  // as far as it goes; the rest stays in `in`

}  // namespace vn
