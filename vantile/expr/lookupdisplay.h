#pragma once
// The function LOOKUPDISPLAY needs the code tables, lists and formats of columns. The module that knows them is above this one, and
// registers the function that looks up a text.

#include <string>

#include "vantile/expr/evaluation.h"

namespace vn {

// Returns the text that stands for a cell of the caller's rows when it is displayed. The row must exist.
using LookupDisplayFunction = std::string (*)(Evaluation& caller, long row, int column);

// Registers the function. The module that knows the texts defines one static object of this type.
struct LookupDisplay {
  explicit LookupDisplay(LookupDisplayFunction function);
};

}  // namespace vn
