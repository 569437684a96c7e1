#pragma once
// Writes DbProcess::call as a batch. A remote call could send neither an empty text nor a long one with all its characters.

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/network/session.h"

namespace platform::sqlserver {

// Returns the type of each parameter of a procedure in the form of a declaration, such as "decimal(9,2)". The list is empty if the current
// database has no such procedure. `procedure` is UTF-8.
std::vector<std::string> parameterTypes(NetworkSession& session, std::string_view procedure);

// The batch ends with a hidden query for the return status and the outputs, whose variables get these types. Texts are UTF-8 except in the
// arguments. Throws a ServerError for an argument that is no valid value of its type.
std::string procedureCall(std::string_view procedure, std::span<const CallArgument> arguments, std::span<const std::string> types,
                          bool knowsUnicode);

}  // namespace platform::sqlserver
