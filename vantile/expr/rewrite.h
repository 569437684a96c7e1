#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/expr/expression.h"
#include "vantile/record/objects.h"

namespace vn {

struct RewriteRules {  // what an expression gets when its object is copied
  std::function<int(int column)> mapColumn{};
  std::function<std::string(std::string_view)> mapComputedField{};
  std::optional<int> rowOffset{};
  std::string placeholderText{};  // replaces @ in texts
};
ExpressionPtr rewrite(const ExpressionPtr& expression, const RewriteRules& change);  // what stays the same is shared
void rewrite(VnObject& object, const RewriteRules& change);

}  // namespace vn
