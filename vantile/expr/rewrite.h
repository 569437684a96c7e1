#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/expr/expression.h"
#include "vantile/record/objects.h"

namespace vn {

struct Change {  // what an expression gets when its object is copied
  std::function<int(int column)> column{};
  std::function<std::string(std::string_view)> computedField{};
  std::optional<int> rowOffset{};
  std::string at{};  // replaces @ in texts
};
ExpressionPtr rewrite(const ExpressionPtr& expression, const Change& change);  // what stays the same is shared
void rewrite(VnObject& object, const Change& change);

}  // namespace vn
