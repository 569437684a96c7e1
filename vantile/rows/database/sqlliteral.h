#pragma once
// Values as a statement holds them. Nothing else from outside gets into a statement, but for names: hostapi/sqlname.h.

#include <string>

#include "hostapi/database/transaction.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

std::string sqlLiteral(const Cell& value, VnColumnType type, const Transaction& database);  // null: NULL

}  // namespace vn
