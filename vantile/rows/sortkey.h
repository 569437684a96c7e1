#pragma once

#include <span>
#include <string>
#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/value.h"
#include "vantile/rows/view.h"

namespace vn {

struct SortKey {
  ExpressionPtr value;
  bool descending = false;
};
void appendKey(std::string& bytes, const SortKey& key, Evaluation& at);          // bytes that order as the values do, whatever their types
std::vector<unsigned> orderOf(const View& view, std::span<const SortKey> keys);  // stable

}  // namespace vn
