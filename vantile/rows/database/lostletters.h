#pragma once
// Finds texts again whose letters the code page does not all have. Such a letter arrives from the database as a question mark, which
// nothing distinguishes from one that somebody has typed.

#include <string>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/database/rowsql.h"
#include "vantile/rows/store/rows.h"

namespace vn {

bool mayLackLetters(const Cell& value, VnValueType type);

// Returns a condition for a text that may lack letters. It accepts exactly the texts that are read as this one: each question mark stands
// for itself and for every letter that the code page lacks. Of a double-byte code page, only the single-byte characters are taken into
// account.
std::string lookalikeCondition(const std::string& columnName, std::string_view text, bool hasUnicode);

// Returns false, with the reason in `database`, if the row's original key is read from another key too. A statement for the row could then
// meet that other one.
bool checkKeyHasItsLetters(VnInstance& vantile, Transaction& database, const RowSqlBuilder& builder, const Rows& rows, const Row& row);

}  // namespace vn
