#pragma once
// The texts that people see in the list of a drop-down Vantile. The definition of the list can give its numbers and dates a format.

#include <string>

#include "vantile/children/lookup.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"

namespace vn {

// Returns the object that shows the list's numbers or dates by which its rows are known, or null if they are texts or cannot be seen.
const VnObject* objectWithFormat(const Lookup& lookup);

// Returns the text that the list shows for one of its rows, on which the evaluation of the list is.
std::string listedText(const Lookup& lookup, Evaluation& listEvaluation);

}  // namespace vn
