#pragma once
// Calls the functions that the host application adds to the expression language (see HostContext::findFunction).

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/hostcontext.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

// Returns the types under which the host receives these arguments.
std::vector<vm::HostType> hostTypesOf(const std::vector<ExpressionPtr>& arguments);

// Returns nullopt for a type that expressions cannot hold.
std::optional<ResultType> resultTypeOf(vm::HostType type);

// Records that an expression for this Vantile has asked for a function of the host.
void noteUseOfHostFunctions(const VnInstance& vantile);

// Returns a text from a cell in a form that stays valid if a function of the host changes the rows later in the same expression. Only the
// Vantiles that use such functions pay for a copy.
std::string_view protectFromHostFunctions(std::string_view text, Evaluation& evaluation);

// These evaluate the arguments of a host call node and call the function. The result is null (or false) if the host no longer has the
// function or returns another type. They throw VantileGone if the function destroys the window.
double callHostForNumber(const Expression& call, Evaluation& evaluation);
bool callHostForBoolean(const Expression& call, Evaluation& evaluation);
VnDateTime callHostForDateTime(const Expression& call, Evaluation& evaluation);
std::optional<std::string> callHostForText(const Expression& call, Evaluation& evaluation);

}  // namespace vn
