#pragma once

#include <string>
#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/table.h"

namespace vn {

int plainColumnNumber(const Expression* expression);  // the number of the column that it is; 0: it is more, or the column as it was
struct SortKey {
  ExpressionPtr value;
  bool descending = false;
  int column = plainColumnNumber(value.get());
};
std::vector<SortKey> sortKeysOf(const VnSortList& list);
void appendSortKey(std::string& bytes, const SortKey& key, Evaluation& at);  // bytes that order as the values do, whatever their types
void appendSortKey(std::string& bytes, const SortKey& key, const Cell& cell, VnValueType type);  // of a plain column

}  // namespace vn
