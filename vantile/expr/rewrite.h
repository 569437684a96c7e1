#pragma once
// Adapts the expressions of an object that has been copied, as labels and crosstabs copy their objects for other rows and columns.
// Expressions are immutable, so rewriting builds new nodes and shares all parts that stay the same with the original.

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/expr/expression.h"
#include "vantile/record/objects.h"

namespace vn {

// A member that is left empty changes nothing.
struct RewriteRules {
  // These map the number of each column and the name of each computed field that an expression refers to.
  std::function<int(int column)> mapColumn{};
  std::function<std::string(std::string_view name)> mapComputedField{};

  // Replaces the row offset of every column reference and of GETROW.
  std::optional<int> rowOffset{};

  // Replaces each "@" in text literals, and in the constants of an object's text attributes.
  std::string placeholderText{};
};

// Returns `expression` itself if the rules do not change it.
ExpressionPtr rewrite(const ExpressionPtr& expression, const RewriteRules& rules);

// Rewrites all attributes of the object.
void rewrite(VnObject& object, const RewriteRules& rules);

}  // namespace vn
