#pragma once
// Keeps the client responsive during a long statement. The server runs on the client's thread, so SQLite is made to call back at short
// intervals, and this class passes that on to the client's wait callback, which can cancel the statement.

#include <chrono>
#include <functional>
#include <string_view>

#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {

// Returns false to cancel the running statement. It may be empty.
using WaitCallback = std::function<bool()>;

class WaitMonitor {
 public:
  explicit WaitMonitor(Sqlite& sqlite) : sqlite_(sqlite) {}

  // Call this whenever a connection hands work to SQLite. `callback` is null or must stay valid until the next call.
  void start(const WaitCallback* callback);

  // Call this at the start of a batch. The clock runs on from one of its statements to the next.
  void restartClock() { lastCall_ = Clock::now(); }

  // Calls the callback if a tenth of a second has passed since it was last called. Returns false if it cancels.
  bool shouldContinue();

  bool wasCancelled() const { return wasCancelled_; }

  // True while the callback runs, in the middle of a statement. SQLite must not be called then.
  bool isCallingBack() const { return isCallingBack_; }

  // Runs a statement that commits or rolls back. If that were cancelled, nobody could tell whether it had taken effect.
  void runUninterrupted(std::string_view sql);

 private:
  using Clock = std::chrono::steady_clock;

  Sqlite& sqlite_;
  const WaitCallback* callback_ = nullptr;
  Clock::time_point lastCall_;
  bool wasCancelled_ = false;
  bool isCallingBack_ = false;
};

}  // namespace platform::sqlserver
