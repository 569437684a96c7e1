#pragma once
// Lets processes write to a database in the order in which they have begun to wait. SQLite gives its write lock to whoever asks at the
// right moment, so a program that writes all the time would shut out the others. Short waits stay as SQLite has them, because a strict
// order would leave the lock unused while the next process wakes up.
//
// Whoever has waited for some time joins the queue, by locking one byte of the server's folder. The byte's offset is the time at which the
// wait began, so the operating system keeps the order, and removes a process that ends. A process that has been stopped is passed over once
// its wait would have timed out.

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

  // If `outer` waits for the same database, its place counts for this wait too. Call this after `beginWait` if `outer` belongs to the same
  // thread: its wait callback has led to this wait, so it cannot take its turn before this one has ended.
  void sharePlaceOf(const WriteQueue& outer);

  // True if another process in the queue has waited for longer. This one must not ask for the lock then.
  bool isSomebodyAhead() const;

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

  // The time that decides about the place in the queue. It is that of `waitStart_` unless the place is shared.
  Clock::time_point placeTime_;

  std::chrono::microseconds nextSleep_{};
  off_t firstOffset_ = 0;
};

}  // namespace platform::sqlserver
