#pragma once
// The statement that results from putting the arguments of a retrieve into the definition's SELECT or procedure call.

#include <optional>
#include <string>

#include "hostapi/database/dbblock.h"
#include "hostapi/database/transaction.h"
#include "include/kqvne80.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/rows/retrievearguments.h"
#include "vantile/syntax/statementtext.h"

namespace vn {

// Returns the table's procedure call if it has one, otherwise its SELECT. Both still contain their references to arguments.
const std::string& retrieveStatementOf(const VnTable& table);

// Returns that statement with the criteria of query mode, and with literals in place of the references. The arguments must have passed
// `checkRetrieveArguments`. Returns nullopt if the statement is a malformed KQSELECT or refers to an undeclared argument.
std::optional<std::string> buildRetrieveSql(const VnInstance& vantile, const RetrieveArguments& arguments, const Transaction& database);

}  // namespace vn
