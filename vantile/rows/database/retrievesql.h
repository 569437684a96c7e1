#pragma once
// The arguments of a retrieve, and the statement that results from putting their values into the definition's SELECT or procedure call.

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/database/transaction.h"
#include "include/kqvne80.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/syntax/statementtext.h"

namespace vn {

struct RetrieveArgument {
  VnValueType type = VnValueType::none;
  // Unless the argument is a list, there is exactly one value.
  std::vector<DbValue> values{};
  bool isList = false;
};

using RetrieveArguments = std::vector<RetrieveArgument>;

// Copies the arguments that an application has passed to vnRetrieve.
RetrieveArguments toRetrieveArguments(const VnRetrieveArgs& source);

// Returns the message for the first argument that is missing, is not of its declared type, or cannot be written as SQL, and nullopt if all
// are usable. Surplus arguments are ignored.
std::optional<std::string> checkRetrieveArguments(const RetrieveArguments& arguments, std::span<const VnRetrieveArgument> declared);

// Returns the table's procedure call if it has one, otherwise its SELECT. Both still contain their references to arguments.
const std::string& retrieveStatementOf(const VnTable& table);

// Returns that statement with the criteria of query mode, and with literals in place of the references. The arguments must have passed
// `checkRetrieveArguments`. Returns nullopt if the statement is a malformed KQSELECT or refers to an undeclared argument.
std::optional<std::string> buildRetrieveSql(const VnInstance& vantile, const RetrieveArguments& arguments, const Transaction& database);

}  // namespace vn
