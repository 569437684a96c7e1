#pragma once
// Lets processes write to a database in the order in which they have begun to wait. SQLite gives its write lock to whoever asks at the
// right moment, so a program that writes all the time would shut out the others. Short waits stay as SQLite has them, because a strict
// order would leave the lock unused while the next process wakes up.
//
// Whoever has waited for some time joins the queue, by locking one byte of the server's folder. The byte's offset is the time at which the
// wait began, so the operating system keeps the order, and removes a process that ends. A process that has been stopped, or whose
// wait callback is busy, keeps its place, so the others try out of turn from time to time.

#include <sys/types.h>

#include <chrono>
#include <filesystem>
#include <string>

namespace platform::sqlserver {

class WriteQueue {
 public:
  explicit WriteQueue(const std::filesystem::path& serverFolder);
  WriteQueue(const WriteQueue&) = delete;
  ~WriteQueue();

  // A wait begins before the first attempt to get the write lock, and ends when the lock has been taken or the process has given up.
  void beginWait(const std::string& database);
  void endWait();
  bool isWaiting() const { return isWaiting_; }

  // True if another process in the queue has waited for longer.
  bool isSomebodyAhead() const;

  // Returns whether this process may ask for the lock now. If not, it must sleep first.
  bool mayTry();

  // Sleeps until it is time to try again, and joins the queue if the wait has become long. Returns false if it has timed out.
  bool sleep();

 private:
  using Clock = std::chrono::steady_clock;

  off_t offsetOf(Clock::time_point time) const;
  void lockOwnPlace(short lockType) const;

  const int folder_;

  bool isWaiting_ = false;
  bool isQueued_ = false;
  Clock::time_point waitStart_;
  std::chrono::microseconds nextSleep_{};
  Clock::time_point nextTryOutOfTurn_;
  off_t firstOffset_ = 0;
};

}  // namespace platform::sqlserver
