#pragma once

#include <string>
#include <string_view>

#include "vantile/expr/evaluation.h"
#include "vantile/record/attr.h"

namespace vn {

int evalInt(const VnAttr& attr, Evaluation& at, int missing = 0);  // truncated; the constant when there is no expression or it is null
bool evalBool(const VnAttr& attr, Evaluation& at, bool missing = false);
double evalNumber(const VnAttr& attr, Evaluation& at);
VnDateTime evalDateTime(const VnAttr& attr, Evaluation& at);
std::string_view evalText(const VnAttr& attr, Evaluation& at);
std::string evaluateToText(const Expression& expression, Evaluation& at);  // of any type, as "evaluate(…)" answers

}  // namespace vn
