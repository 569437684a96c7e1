#pragma once
// Rows are saved with the text of the filter that they have been arranged with. A Vantile with the same filter does not test them again,
// because a filter such as "price > average" would hide more of them each time.

#include <string>

#include "vantile/record/instance.h"
#include "vantile/rows/operations.h"

namespace vn {

// Returns the text for rows that have been arranged with the Vantile's filter. It is empty if there is none.
std::string savedFilterOf(const VnInstance& vantile);

// Returns the state of rows that were saved with this text, which may be null, for the Vantile that loads them.
LoadedRows stateOfSavedRows(const VnInstance& vantile, const std::string* savedFilter);

}  // namespace vn
