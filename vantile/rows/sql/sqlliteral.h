#pragma once
// Writes values into SQL statements. Every value that the engine sends passes through here, which is what prevents SQL injection. Names are
// quoted by hostapi/database/sqlname.h.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/transaction.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

std::string stringLiteral(std::string_view text);

// Returns the literal for a value of the type, independent of the locale; a null is "NULL". Returns nullopt for an infinite number and for
// NaN, which SQL cannot express.
std::optional<std::string> sqlLiteral(const Cell& value, VnColumnType type, const Transaction& database);

// Appends a literal, or the text that follows one, to a statement. A blank is put between them wherever their ends could otherwise merge
// into one token: "2-" and "-5" must not become "2--5", which starts a comment.
void appendSqlTokens(std::string& sql, std::string_view tokens);

}  // namespace vn
