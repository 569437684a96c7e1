#pragma once
// The wait for the server. An asynchronous one leaves the host at work: its windows are served, and a nested request may cancel.

#include <chrono>

#include "hostapi/database/dbblock.h"

namespace mss {

class ServerWait {  // lives while a statement runs
 public:
  explicit ServerWait(DbTransaction& block);
  ~ServerWait();
  ServerWait(const ServerWait&) = delete;
  bool wasCancelled() const { return block_.state == DbTransaction::cancelled; }  // also when its time was up

 private:
  bool keepWaiting();

  DbTransaction& block_;
  const bool isAsync_;
  const int operation_;
  const std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now();
};

}  // namespace mss
