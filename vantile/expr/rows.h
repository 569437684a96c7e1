#pragma once

#include <vector>

#include "include/kqvm80.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

std::vector<int> columnsOf(const Expression& expression);
template <class F>
void forEachRow(const Expression& expression, const CellReader& rows, long first, long end, F f);  // f(Evaluation&), standing in each row

}  // namespace vn
