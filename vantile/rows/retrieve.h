#pragma once

#include <span>
#include <string>

#include "hostapi/dbblock.h"
#include "hostapi/transaction.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

struct Connection {
  Transaction* given = nullptr;
  Transaction::Settings own{};
};                                              // without a given one an own is opened for each retrieve and update
Connection& connectionOf(VnInstance& vantile);  // `vnSetTrans`, `vnSetDBvendor` and the others
class Retrieval {
 public:
  enum State { idle, fetching, pending };  // pending: as needed, more can be had
  State state() const;
  long start(std::span<const DbValue> arguments, bool yields);  // rows; -1: refused, cancelled or failed
  bool more(bool all = false);
  void cancel();  // from anywhere; the fetch sees it at its next row
  void finish();  // what is pending is given up
};
Retrieval& retrievalOf(VnInstance& vantile);
std::string retrieveText(const VnInstance& vantile, std::span<const DbValue> arguments, const Transaction& database);

}  // namespace vn
