#pragma once
// The property "crosstabdata" stores the headers of a crosstab's columns. A static crosstab needs them to find its columns. A dynamic
// design has them only if its filter or the like names columns such as "amount_1", and then they begin with a placeholder such as "@sold".

#include "vantile/record/table.h"

namespace vn {

inline bool hasCrosstabDataOfDesign(const VnTable& table) {
  return !table.crosstabData.empty() && table.crosstabData.front().starts_with('@');
}

}  // namespace vn
