#pragma once
// Parses T-SQL into the trees of ast.h. The parser accepts only what the server can carry out: it throws a syntax error for anything
// unknown, and ErrorCode::notSupported for a known feature that is not built. All texts are UTF-8.

#include <string_view>
#include <vector>

#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

Program parseBatch(std::string_view text);

// Parses a text that consists of the parameter declarations of a procedure, which may be none.
std::vector<ProcedureParameter> parseParameters(std::string_view text);

// Parses a text that consists of the name of a procedure.
ObjectName parseProcedureName(std::string_view text);

// Parses a text that consists of one value or condition, such as a stored default.
Expression parseExpression(std::string_view text);

// Splits a name like "dbo.[order lines]" that a function or procedure has received as a text. A part may stand in brackets or double
// quotes, but need not, whatever characters it contains.
ObjectName splitObjectName(std::string_view text);

}  // namespace platform::sqlserver
