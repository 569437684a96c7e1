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
  block_.state = DbTransaction::idle;
  *block_.connection->sessionBusy = false;
}

bool ServerWait::keepWaiting() {
  const std::chrono::seconds limit(block_.connection->timeoutSeconds);
  if (limit.count() > 0 && std::chrono::steady_clock::now() - begin_ >= limit) block_.state = DbTransaction::cancelled;
  if (block_.idleCallback) block_.idleCallback();
  platform::pumpMessages();

  // Nested requests that were refused have left their answers.
  block_.operation = operation_;
  block_.returnCode = 0;
  block_.messageText.clear();
  return !wasCancelled();
}

}  // namespace mss
