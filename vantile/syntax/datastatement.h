#pragma once

#include "vantile/syntax/propertyvalues.h"

namespace vn {

bool parseDataRows(SyntaxContext& from);  // the values of the "data(" statement, row by row

}  // namespace vn
