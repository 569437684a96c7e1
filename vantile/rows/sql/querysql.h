#pragma once
// Puts the criteria and the sort order of query mode into a SELECT. The criteria of one row are joined with "and" and the rows with "or",
// unless a criterion begins with a connector of its own. Nothing that the user has typed becomes SQL except as a literal.

#include <string>

#include "hostapi/database/dbblock.h"
#include "hostapi/database/transaction.h"
#include "vantile/record/instance.h"
#include "vantile/rows/query/query.h"

namespace vn {

// Returns `sql`, which must not be a KQSELECT, with the query's condition added and its ORDER BY clause replaced. `vantile` has the columns
// that the statement selects; hidden ones are left out. Without a `parentValue`, ":name" in a numeric column stays a reference to a
// retrieval argument, and in any other column it is a text.
std::string withCriteria(std::string sql, const VnInstance& vantile, const Query& query, const Transaction& database);

}  // namespace vn
