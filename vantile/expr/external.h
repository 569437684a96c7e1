#pragma once
// Functions that scripts of the application lend to expressions.

#include <optional>
#include <string>
#include <vector>

#include "hostapi/call.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

std::vector<HostType> hostTypes(const std::vector<ExpressionPtr>& arguments);
std::optional<ResultType> resultOf(HostType type);  // nothing: expressions cannot hold it

double externalNumber(const Expression& call, Evaluation& at);
bool externalTruth(const Expression& call, Evaluation& at);
VnDateTime externalMoment(const Expression& call, Evaluation& at);
std::optional<std::string> externalText(const Expression& call, Evaluation& at);

}  // namespace vn
