#pragma once
// Names as people write them, "dbo.order lines", and as a statement needs them, dbo.[order lines].

#include <string>
#include <string_view>

#include "hostapi/database/transaction.h"

namespace vm {

std::string sqlName(std::string_view name, const Transaction& database);
std::string_view lastNamePart(std::string_view name);  // "id" of "dbo.emp.id"

}  // namespace vm
