#include "platform/sqlserver/execution/session/waitmonitor.h"

#include <utility>

namespace platform::sqlserver {
namespace {

constexpr std::chrono::milliseconds callbackInterval(100);

// SQLite executes this many of its instructions in far less than the callback interval.
constexpr int instructionsBetweenChecks = 5000;

// SQLite interrupts the statement if this returns anything but 0.
int onProgress(void* monitor) { return static_cast<WaitMonitor*>(monitor)->shouldContinue() ? 0 : 1; }

}  // namespace

void WaitMonitor::start(const WaitCallback* callback) {
  wasCancelled_ = false;
  const WaitCallback* const active = callback && *callback ? callback : nullptr;

  // This runs for every fetched row, and most clients have no callback.
  if (!active && !callback_) return;

  callback_ = active;
  sqlite3_progress_handler(sqlite_.handle(), instructionsBetweenChecks, active ? onProgress : nullptr, this);
}

bool WaitMonitor::shouldContinue() {
  if (!callback_ || !*callback_ || Clock::now() - lastCall_ < callbackInterval) return true;

  lastCall_ = Clock::now();
  isCallingBack_ = true;
  wasCancelled_ = !(*callback_)();
  isCallingBack_ = false;
  return !wasCancelled_;
}

void WaitMonitor::runUninterrupted(std::string_view sql) {
  const WaitCallback* const suspended = std::exchange(callback_, nullptr);
  try {
    sqlite_.run(sql);
  } catch (...) {
    callback_ = suspended;
    throw;
  }
  callback_ = suspended;
}

}  // namespace platform::sqlserver
