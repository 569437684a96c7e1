#pragma once
// Changed rows go back to the database.

#include <vector>

#include "vantile/record/instance.h"
#include "vantile/rows/store/rows.h"

namespace vn {

struct PlannedStatement {
  enum Kind { remove, removeOldKey, insert, update } kind;
  Rows::Buffer buffer;
  long index;
  RowId row;
};
std::vector<PlannedStatement> planUpdate(const VnTable& table, const Rows& rows);  // all that will be sent, in its order
int updateDatabase(VnInstance& vantile, bool accept = true, bool reset = true);    // 0, -1; accept: what is being typed comes first
int reselectRow(VnInstance& vantile, long row);                                    // 1, -1; also takes back what was changed in the row

}  // namespace vn
