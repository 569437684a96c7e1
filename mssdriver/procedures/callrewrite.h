#pragma once
// Lets a host that only sends texts receive the return status and the outputs of a procedure. The call
//
//   exec @rc = upd_price @id = 7, @price = 0 output
//
// becomes a batch that declares variables, passes them and finally selects them, so that their values arrive as the last result set.

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"

namespace mss {

// Returns whether the first word of `sql` is EXEC or EXECUTE.
bool isProcedureCall(std::string_view sql);

// Returns the declared type of a parameter, such as "varchar(20)", or an empty string if it is unknown. `procedure` is the name as the
// call writes it. `parameter` is empty for an argument without a name, and `position` counts the arguments from 1.
using ParameterTypeLookup = std::function<std::string(std::string_view procedure, std::string_view parameter, int position)>;

// Returns nullopt if `sql` has to be sent as it is: it is no call, has neither a status variable nor an output, or is more than one call
// with plain arguments.
std::optional<std::string> rewriteCall(std::string_view sql, const ParameterTypeLookup& lookUpType);

// Does the same with the parameter types from the block's database.
std::optional<std::string> rewriteCall(DbTransaction& block, std::string_view sql);

}  // namespace mss
