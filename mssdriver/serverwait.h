#pragma once
// Keeps the application responsive while an asynchronous statement runs. The wait dispatches window messages and calls the block's idle
// callback. It cancels the statement when the user presses Ctrl+C, when the host requests a cancel, or when the time limit passes.

#include <chrono>

#include "hostapi/database/dbblock.h"
#include "platform/sqlserver/dblib.h"

namespace mss {

// Create a ServerWait before a statement is sent, and destroy it when the server has responded. On a synchronous connection it has no
// effect.
class ServerWait {
 public:
  explicit ServerWait(DbTransaction& block);
  ~ServerWait();
  ServerWait(const ServerWait&) = delete;

  bool wasCancelled() const { return block_.state == DbTransaction::cancelled; }

 private:
  // The client library calls this function about ten times a second, and interrupts the statement if it returns false.
  bool keepWaiting();

  bool hasTimedOut() const;

  DbTransaction& block_;
  const bool isAsync_;
  const DbOperation operation_;
  const std::chrono::steady_clock::time_point startTime_ = std::chrono::steady_clock::now();
};

// Create a QuestionLimit while the driver asks short questions, which any working server answers at once. A server that has not answered
// them after the time of DBGetTime is given up, on a synchronous connection too. Without that setting, `usualPatience` is the limit, and 0
// stands for none. No window messages are dispatched.
class QuestionLimit {
 public:
  explicit QuestionLimit(const DbConnection& connection, std::chrono::seconds usualPatience = std::chrono::seconds(0));
  ~QuestionLimit();
  QuestionLimit(const QuestionLimit&) = delete;

 private:
  platform::sqlserver::DbProcess& process_;
};

}  // namespace mss
