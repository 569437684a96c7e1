#pragma once
// Writes DbProcess::call as a batch. A remote call could send neither an empty text nor a long one with all its characters.

#include <span>
#include <string>
#include <string_view>

#include "platform/sqlserver/dblib.h"

namespace platform::sqlserver {

// The batch ends with a hidden query for the return status and the outputs. `procedure` and the arguments are in the active code page, and
// the result is UTF-8. Throws a ServerError for an argument that is no valid value of its type.
std::string procedureCall(std::string_view procedure, std::span<const CallArgument> arguments, bool knowsUnicode);

}  // namespace platform::sqlserver
