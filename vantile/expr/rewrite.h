#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "include/kqvm80.h"
#include "vantile/expr/expression.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

struct Change {
  std::function<int(int column)> column{};
  std::function<std::string(std::string_view)> computedField{};
  std::optional<int> rowOffset{};
  std::string at{};
};
ExpressionPtr rewrite(const ExpressionPtr& expression, const Change& change);  // what stays the same is shared; `at` replaces @ in texts
void rewrite(VnObject& object, const Change& change);

}  // namespace vn
