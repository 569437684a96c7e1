#pragma once
// Tells whether somebody has changed a row in the database since a page was made from it. Like the WHERE clause of an UPDATE, it compares
// what the table's "updatewhere" property says. It compares dates with times in every database, because all values come from there.

#include <span>
#include <string>
#include <string_view>

#include "vantile/record/table.h"
#include "vantile/rows/store/rows.h"

namespace vn {

// Returns a short text for the row's original values, from which they cannot be read. It is empty if only the key is compared.
std::string rowVersion(const VnTable& table, const Rows& rows, const Row& row);

// Returns whether `version` was the row's version, as far as an UPDATE of `changedColumns` would compare it. A DELETE changes no column.
bool hasVersion(const VnTable& table, const Rows& rows, const Row& row, std::string_view version, std::span<const int> changedColumns);

}  // namespace vn
