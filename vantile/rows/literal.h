#pragma once
// Values and names as a statement holds them. Nothing else from outside gets into a statement.

#include <string>
#include <string_view>

#include "hostapi/transaction.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

std::string sqlLiteral(const Cell& value, VnColumnType type, const Transaction& database);  // null: NULL
std::string sqlName(std::string_view name, const Transaction& database);                    // "dbo.order lines" is dbo.[order lines]
std::string_view lastPart(std::string_view name);                                           // "id" of "dbo.emp.id"

}  // namespace vn
