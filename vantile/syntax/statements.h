#pragma once
// Dispatches on the keyword of a statement, and parses the statements that create no object: settings, bands, table, groups and data.

#include "vantile/syntax/context.h"

namespace vn {

// Parses the next statement of a definition, including its closing parenthesis, into `context.vantile`.
bool parseStatement(SyntaxContext& context);

}  // namespace vn
