#pragma once
// The criteria of query mode, in which the user asks for rows by example. The view then displays a second set of rows, whose items are the
// texts of search criteria (criterion.h), whatever the types of the columns. The texts outlast the mode and restrict every later retrieve.
//
// Rows are indexes into those texts, from 0; columns are numbered from 1.

#include <optional>
#include <string_view>

#include "hostapi/formats/datetime.h"
#include "vantile/record/instance.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/query/criterion.h"
#include "vantile/rows/store/querytexts.h"
#include "vantile/rows/store/rows.h"

namespace vn {

bool isInQueryMode(const VnInstance& vantile);

// Returns whether the Vantile is in query mode and `row` is its sort row.
bool isSortRow(const VnInstance& vantile, long row);

// Returns whether the presentation style and the source of the rows allow query mode at all.
bool supportsQueryMode(const VnInstance& vantile);

// Returns whether criteria can be added to the Vantile's SELECT. They cannot if it has a union or a subquery, or if the rows are shared
// from another Vantile.
bool takesCriteria(VnInstance& vantile);

// Stores the criterion that the user is typing, if there is one.
void acceptTypedCriterion(VnInstance& vantile);

// Leaves query mode and forgets the criteria without notifying the window, for a caller that is about to give it other rows.
void discardQuery(VnInstance& vantile);

// Makes the view display its data rows while the object exists, also in query mode. The window is not notified.
class DataRowsScope {
 public:
  explicit DataRowsScope(VnInstance& vantile);
  DataRowsScope(const DataRowsScope&) = delete;
  ~DataRowsScope();

 private:
  VnInstance& vantile_;
  const LifetimeToken lifetime_;
  const bool wasInQueryMode_;
};

// ---- Reading and checking criteria. The Vantile must have a Query. ----

// Returns nullopt if the cell is empty or its text is invalid, which a text can be if a program has stored it.
std::optional<Criterion> criterionAt(const VnInstance& vantile, const Query& query, long row, int column);

struct CriteriaCell {
  long row = 0;
  int column = 0;
};

// Returns whether the text may be stored in the cell, in view of the other criteria. An empty text clears the cell.
bool isAcceptableCriterion(const VnInstance& vantile, std::string_view text, long row, int column);

// Returns the cell to correct in the first column from `firstColumn` on that does not satisfy its "criteria.required".
std::optional<CriteriaCell> findMissingCriterion(const VnInstance& vantile, int firstColumn);

}  // namespace vn
