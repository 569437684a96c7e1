#pragma once
// The search criteria of query mode, which a view can display in place of its rows. Their items are texts, whatever the types of the
// columns.

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/rows.h"

namespace vn {

// Whether the user can also choose a sort order, and how the ORDER BY clause then refers to the columns.
enum class QuerySort { off, byNumber, byName };

// Returns the item that a criterion ":name" of a nested report stands for, or nullopt if the parent has no such column.
using ParentValue = std::function<std::optional<DbValue>(std::string_view column)>;

struct Query {
  // With a query sort, the first row holds the direction of each column instead of a criterion. It is called the sort row.
  std::shared_ptr<Rows> texts{};
  QuerySort sort = QuerySort::off;

  // If this is set, a criterion ":name" is accepted only for these names.
  std::optional<std::vector<std::string>> argumentNames{};

  // This is set only in a nested report.
  ParentValue parentValue{};

  long firstCriteriaRow() const { return sort == QuerySort::off ? 0 : 1; }

  // Returns an empty text for a null item and for one that does not exist.
  std::string_view textAt(long row, int column) const;
};

// Returns null if the Vantile has never been in query mode.
Query* queryOf(const VnInstance& vantile);

// Returns empty rows of criteria with a column for each column of the Vantile's table.
std::shared_ptr<Rows> makeQueryTexts(const VnInstance& vantile, long count);

// Gives the criteria an empty column for each column that the table has gained.
void adoptQueryColumns(VnInstance& vantile);

}  // namespace vn
