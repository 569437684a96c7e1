#pragma once
// A SELECT that is kept as a list of its parts, so that tools can change one of them: KQSELECT(TABLE(NAME="emp") COLUMN(NAME="emp.id")).

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/transaction.h"

namespace vm {

bool isKqselect(std::string_view text);                                                        // begins like one
std::optional<std::string> kqselectToSql(std::string_view text, const Transaction& database);  // nothing: it cannot be read
std::optional<std::string> selectToSql(const std::string& text, const Transaction& database);  // any other SELECT comes back as it is

}  // namespace vm
