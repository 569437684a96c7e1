#pragma once

#include <string>
#include <vector>

#include "hostapi/transaction.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/row.h"
#include "vantile/rows/rows.h"

namespace vn {

struct Sending {
  enum Kind { remove, removeOldKey, insert, update } kind;
  Rows::Buffer buffer;
  long index;
  RowId row;
};
std::vector<Sending> planUpdate(const VnInstance& vantile, const Rows& rows);  // all that will be sent, in its order
std::string statementOf(const Sending& sending, const VnInstance& vantile, const Rows& rows,
                        const Transaction& database);                    // empty: nothing to send
int update(VnInstance& vantile, bool accept = true, bool reset = true);  // 0, -1
int reselect(VnInstance& vantile, long row);

}  // namespace vn
