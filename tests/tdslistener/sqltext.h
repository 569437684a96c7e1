#pragma once
// What SQL Server does with the text of a batch, and the embedded server does not.

#include <string>
#include <string_view>
#include <vector>

#include "tests/tdslistener/values.h"

namespace tds {

// Drops each backslash before a line break, together with that break.
std::string joinContinuedLines(std::string_view sql);

// Puts the arguments of sp_executesql into its statement. `arguments` begins with the statement and the declaration of the parameters;
// then come their values, by position or by name.
std::string withParameters(std::string_view sql, const std::vector<NamedArgument>& arguments);

}  // namespace tds
