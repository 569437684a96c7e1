#pragma once

#include "vantile/syntax/propertyvalues.h"

namespace vn {

bool parseStatement(SyntaxContext& from);  // the next one of a definition; false: wrong, and the tokenizer stands behind the wrong token

}  // namespace vn
