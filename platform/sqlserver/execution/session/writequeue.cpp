#include "platform/sqlserver/execution/session/writequeue.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <functional>
#include <thread>

namespace platform::sqlserver {
namespace {

using std::chrono::milliseconds;

// How long a statement waits for writers in other processes, and after which part of that time it joins the queue.
constexpr milliseconds lockTimeout(10'000);
constexpr milliseconds timeBeforeQueue(400);

// The pauses between two attempts double until they reach the longest. A process in the queue looks more often, so that the lock is not
// left unused when its turn comes.
constexpr std::chrono::microseconds firstSleep(200);
constexpr std::chrono::microseconds longestSleep(10'000);
constexpr std::chrono::microseconds sleepInQueue(1'000);

// This is rare enough to leave the lock to the longest waiting process, which looks a thousand times a second.
constexpr milliseconds timeBetweenTriesOutOfTurn(250);

// Each database has its own range of offsets in the server's folder, with one byte for each millisecond.
constexpr int bitsOfTime = 44;
constexpr std::size_t databaseRanges = 1 << 18;

}  // namespace

WriteQueue::WriteQueue(const std::filesystem::path& serverFolder)
    : folder_(open(serverFolder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {}

WriteQueue::~WriteQueue() {
  if (folder_ >= 0) close(folder_);
}

void WriteQueue::beginWait(const std::string& database) {
  isWaiting_ = true;
  waitStart_ = Clock::now();
  nextSleep_ = firstSleep;
  nextTryOutOfTurn_ = waitStart_ + timeBetweenTriesOutOfTurn;
  firstOffset_ = off_t(std::hash<std::string>()(database) % databaseRanges) << bitsOfTime;
}

void WriteQueue::endWait() {
  isWaiting_ = false;
  if (isQueued_) lockOwnPlace(F_UNLCK);
  isQueued_ = false;
}

bool WriteQueue::isSomebodyAhead() const {
  struct flock others {};
  others.l_type = F_WRLCK;
  others.l_whence = SEEK_SET;
  others.l_start = offsetOf(Clock::now() - lockTimeout);
  others.l_len = offsetOf(waitStart_) - others.l_start;
  return others.l_len > 0 && fcntl(folder_, F_OFD_GETLK, &others) == 0 && others.l_type != F_UNLCK;
}

bool WriteQueue::mayTry() {
  const Clock::time_point now = Clock::now();
  if (now < nextTryOutOfTurn_ && isSomebodyAhead()) return false;
  nextTryOutOfTurn_ = now + timeBetweenTriesOutOfTurn;
  return true;
}

bool WriteQueue::sleep() {
  const Clock::duration waited = Clock::now() - waitStart_;
  if (waited >= lockTimeout) return false;

  if (!isQueued_ && waited >= timeBeforeQueue) {
    lockOwnPlace(F_RDLCK);
    isQueued_ = true;
  }
  std::this_thread::sleep_for(isQueued_ ? sleepInQueue : nextSleep_);
  nextSleep_ = std::min(2 * nextSleep_, longestSleep);
  return true;
}

off_t WriteQueue::offsetOf(Clock::time_point time) const {
  return firstOffset_ + std::max<off_t>(0, std::chrono::duration_cast<milliseconds>(time.time_since_epoch()).count());
}

// Failing to lock costs no more than the place in the queue.
void WriteQueue::lockOwnPlace(short lockType) const {
  struct flock place {};
  place.l_type = lockType;
  place.l_whence = SEEK_SET;
  place.l_start = offsetOf(waitStart_);
  place.l_len = 1;
  fcntl(folder_, F_OFD_SETLK, &place);
}

}  // namespace platform::sqlserver
