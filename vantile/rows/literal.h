#pragma once

#include <string>

#include "hostapi/transaction.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

std::string sqlLiteral(const Cell& value, VnColumnType type, const Transaction& database);  // null: NULL

}  // namespace vn
