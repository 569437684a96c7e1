#pragma once
// The columns that the dialogs offer for expressions, filters and sort keys.

#include <string>
#include <vector>

#include "vantile/record/instance.h"

namespace vn {

struct OfferedColumn {
  int number = 0;
  std::string name{};
  std::string dbName{};

  // Returns how an expression refers to the column: by its name, or as "#3" if that does not begin with a letter.
  std::string reference() const;
};

// Returns the Vantile itself or, for a dynamic crosstab, its design, whose names stay when the data change.
const VnInstance& offeringDefinitionOf(const VnInstance& vantile);

// Returns the table's columns in order, without those that are computed, hold blobs or have been destroyed.
std::vector<OfferedColumn> offeredColumns(const VnInstance& vantile);

}  // namespace vn
