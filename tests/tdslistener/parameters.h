#pragma once
// Puts the arguments of sp_executesql into a statement, since batches of the embedded server have no parameters.

#include <string>
#include <string_view>
#include <vector>

#include "tests/tdslistener/values.h"

namespace tds {

// `arguments` are those of sp_executesql. After the statement and the declaration of the parameters come their values, by position or by
// name.
std::string withParameters(std::string_view sql, const std::vector<NamedArgument>& arguments);

}  // namespace tds
