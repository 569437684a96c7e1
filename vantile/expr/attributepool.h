#pragma once
// Turns the texts of attributes into AttrValues. Attributes with the same kind and text share one value. Expressions are not compiled at
// once, because they may name objects that the definition declares later: intern all texts first, then call compilePending().

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "vantile/expr/parser.h"
#include "vantile/record/attr.h"
#include "vantile/record/table.h"

namespace vn {

class AttributePool {
 public:
  // Returns the shared value for the text. If the text contains an expression or its constant is invalid, the value becomes pending.
  std::shared_ptr<const AttrValue> intern(AttrKind kind, std::string source);

  // Returns the shared value for a text that the caller has compiled already.
  std::shared_ptr<const AttrValue> intern(AttrKind kind, std::string source, ExpressionPtr compiled);

  // Compiles the pending values, in whatever order computed fields name each other. Values with an error stay pending.
  // Returns `failed` if there are any, else `empty` if a text compiled to nothing, else `compiled`.
  ParseOutcome compilePending(const NameResolver& names);

  // Returns the error of the first value that is still pending, or noError.
  Message firstError() const;

  // Returns the expression of that value, or an empty text if it has only a constant.
  std::string_view firstInvalidExpression() const;

  // Gives each pending value the default of its kind: true for booleans and conditions, else 0 or the empty text. Its source is preserved.
  void useDefaultsForErrors();

 private:
  struct PendingValue {
    AttrKind kind;
    std::shared_ptr<AttrValue> value;
    Message error = noError;

    std::string_view expressionText() const;
  };

  static constexpr std::size_t kindCount = std::size_t(AttrKind::list) + 1;

  static ParseOutcome compile(PendingValue& pending, const NameResolver& names);

  std::unordered_map<std::string, std::shared_ptr<AttrValue>> valuesBySource_[kindCount];

  // In the order in which they were interned.
  std::vector<PendingValue> pending_;
};

// Parses a sort specification: expressions with an optional direction ("dept A, sal * 2 D"), or columns each followed by A or D, which need
// no commas ("dept A sal D", "1A3D"). The keys are interned in `pool`. Returns nullopt if the text is invalid.
std::optional<VnSortList> parseSort(AttributePool& pool, std::string_view text, const NameResolver& names);

}  // namespace vn
