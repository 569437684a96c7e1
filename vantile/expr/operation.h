#pragma once

#include <string_view>

#include "include/kqvm80.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

struct Date : VnDateTime {};
struct Time : VnDateTime {};
struct Operation {
  std::string_view name;
  int code;  // the node code of 3.101, for the image
  ResultType result{};
  const ResultType* arguments{};
  int least{}, most{};
  double (*number)(const Expression&, Evaluation&){};
  bool (*truth)(const Expression&, Evaluation&){};  // never null: what does not apply answers null
  VnDateTime (*dateTime)(const Expression&, Evaluation&){};
  std::string_view (*text)(const Expression&, Evaluation&){};
  template <class F>
  constexpr Operation(std::string_view name, int code, F lambda);  // its parameters are the arguments
};

}  // namespace vn
