#include "mssdriver/serverwait.h"

#include "mssdriver/connection.h"
#include "platform/window/queue.h"

namespace mss {

ServerWait::ServerWait(DbTransaction& block)
    : block_(block), isAsync_(block.async && block.connection->async), operation_(block.operation) {
  if (!isAsync_) return;

  block_.state = DbTransaction::waiting;
  *block_.connection->sessionBusy = true;
  block_.connection->process->setWait([this] { return keepWaiting(); });
}

ServerWait::~ServerWait() {
  if (!isAsync_) return;

  block_.connection->process->setWait(nullptr);
  *block_.connection->sessionBusy = false;
  block_.state = DbTransaction::idle;
}

bool ServerWait::hasTimedOut() const {
  const std::chrono::seconds limit(block_.connection->timeoutSeconds);
  return limit.count() > 0 && std::chrono::steady_clock::now() - startTime_ >= limit;
}

bool ServerWait::keepWaiting() {
  constexpr int ctrlC = 3;

  if (hasTimedOut()) block_.state = DbTransaction::cancelled;
  if (block_.idleCallback) block_.idleCallback();
  if (platform::pumpMessagesUntilCharacter(ctrlC)) block_.state = DbTransaction::cancelled;

  // The host may have made requests in the meantime. They were refused, and their outcome must not be taken for that of the statement.
  block_.operation = operation_;
  block_.returnCode = dbSuccess;
  block_.messageText.clear();
  return !wasCancelled();
}

QuestionLimit::QuestionLimit(const DbConnection& connection, std::chrono::seconds usualPatience) : process_(*connection.process) {
  using Clock = std::chrono::steady_clock;
  const auto patience = connection.timeoutSeconds > 0 ? std::chrono::seconds(connection.timeoutSeconds) : usualPatience;
  if (patience.count() > 0) process_.setWait([end = Clock::now() + patience] { return Clock::now() < end; });
}

QuestionLimit::~QuestionLimit() { process_.setWait(nullptr); }

}  // namespace mss
