#pragma once
// Functions that scripts of the application lend to expressions.

#include <optional>
#include <string>
#include <vector>

#include "hostapi/hostcontext.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

std::vector<vm::HostType> hostTypesOf(const std::vector<ExpressionPtr>& arguments);
std::optional<ResultType> resultTypeOf(vm::HostType type);  // nothing: expressions cannot hold it

double callHostForNumber(const Expression& call, Evaluation& at);
bool callHostForBoolean(const Expression& call, Evaluation& at);
VnDateTime callHostForDateTime(const Expression& call, Evaluation& at);
std::optional<std::string> callHostForText(const Expression& call, Evaluation& at);

}  // namespace vn
