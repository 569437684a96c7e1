#pragma once
// The values that an application or the user gives a retrieve.

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "include/kqvne80.h"
#include "vantile/record/table.h"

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

}  // namespace vn
