#pragma once

#include <string>
#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/table.h"

namespace vn {

struct SortKey {
  ExpressionPtr value;
  bool descending = false;
};
std::vector<SortKey> keysOf(const VnSortList& list);
void appendKey(std::string& bytes, const SortKey& key, Evaluation& at);  // bytes that order as the values do, whatever their types
bool isPlainColumn(const Expression& expression);                        // a column as it is now

}  // namespace vn
