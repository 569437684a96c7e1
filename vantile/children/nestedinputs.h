#pragma once
// What a row of the parent passes to a nested report: the values of the report object's "nest_arguments", and the items that its
// "criteria" refer to as ":name".

#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/rows/sql/retrievesql.h"

namespace vn {

struct NestedInputs {
  struct Item {
    std::string column;
    VnValueType type;
    DbValue value;
  };

  RetrieveArguments arguments{};
  std::vector<Item> items{};
};

bool haveSameValues(const NestedInputs& a, const NestedInputs& b);

// Returns whether the report has one expression of a suitable type for each retrieval argument of the child.
bool hasMatchingArguments(const VnReport& report, const VnInstance& child);

// Makes the report's criteria the query of the child, which must have a table. The text has a line for each row of criteria, and tabs
// between the columns.
void installCriteria(const VnReport& report, VnInstance& child);

// Returns a message for each part of the installed criteria that cannot be read, and so would not restrict the rows.
std::vector<std::string> invalidCriteriaOf(const VnInstance& child);

// Returns a message for each mistake in the report's criteria: a criterion that is invalid, or a ":name" that is no column of the parent.
// The child must have a table.
std::vector<std::string> mistakesInCriteria(const VnReport& report, VnInstance& child, const VnInstance& parent);

// Evaluates the inputs on the row of `parentRow`. There are no arguments unless they match. This may call functions of the host.
NestedInputs evaluateInputs(const VnReport& report, const VnInstance& child, Evaluation& parentRow);

// Makes the child's criteria use these items in the statements that follow.
void useItemsInCriteria(VnInstance& child, const NestedInputs& inputs);

}  // namespace vn
