#pragma once
// One connection to a server on the network. It can run only one batch at a time, so the clients that share a session take turns: whoever
// wants to send makes the others read their remaining results into memory first.

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/network/library.h"
#include "platform/sqlserver/network/transactions.h"

namespace platform::sqlserver {

// Messages of the server up to this severity are no errors.
constexpr int maxInformationSeverity = 10;

// Whoever sends a batch and reads its results.
class WireClient {
 public:
  virtual ~WireClient() = default;

  // Reads all that the server still sends for this client into memory.
  virtual void bufferResults() = 0;

  // Whether there may be something to read.
  virtual bool isReceiving() const = 0;

  // The connection that the handlers are called with. Null for questions of the client library itself, whose messages are dropped.
  DbProcess* process = nullptr;

  // See DbProcess::setWait.
  std::function<bool()> keepWaiting{};
};

class Wire {
 public:
  // `login` is in UTF-8. Returns null after reporting the reason to the handlers.
  static std::shared_ptr<Wire> open(const Login& login, const std::string& server);

  Wire(const Wire&) = delete;
  ~Wire();

  DBPROCESS* handle() const { return handle_; }
  Transactions& transactions() { return transactions_; }

  // Makes `client` the one that sends and receives.
  void take(WireClient& client);

  // Call this before a client is destroyed.
  void release(const WireClient& client);

  // Whether results are pending. A new batch would make them move into memory.
  bool isReceiving() const { return client_ && client_->isReceiving(); }

  // Sends a batch, and waits for the first answer. Returns false if the first statement has failed or the wait was ended.
  bool sendBatch(const std::string& sql);
  bool waitForAnswer();

  // While results keep coming, this asks the client ten times a second whether it still wants them. If not, it stops the batch, reports
  // that and returns true.
  bool stopsWaiting();

  // Stops the batch and discards what the server still sends.
  void cancel();

  // Returns whether the connection is lost, after reporting that.
  bool reportLoss();

  // Call this when a statement has failed without an error, which a batch can have handled itself. But a COMMIT that has failed has saved
  // nothing. Returns whether the statement may be one, after reporting that.
  bool reportRefusedCommit();

  // Returns whether an error has arrived since the last call.
  bool takeError() { return std::exchange(hasError_, false); }

  // Called by the handlers.
  void receiveMessage(int number, int state, int severity, std::string_view text);
  void receiveError(int severity, int number, std::string_view text);

 private:
  Wire() = default;
  static int checkInterrupt(void* handle);

  // The connections that this thread has opened. Some may be closed.
  static std::vector<std::weak_ptr<Wire>>& wiresOfThread();

  void freeRowsOfOthers() const;
  bool mustStop() const;
  void reportTimeout();

  DBPROCESS* handle_ = nullptr;
  WireClient* client_ = nullptr;
  Transactions transactions_{};
  std::chrono::steady_clock::time_point lastQuestion_{};
  bool hasError_ = false;

  // Whether the server has found no transaction to end, which explains a failure and is no error.
  bool lacksTransaction_ = false;
  bool isCancelling_ = false;

  // Whether the client has ended the wait for the running batch.
  bool isStopped_ = false;
  bool isLossKnown_ = false;
};

}  // namespace platform::sqlserver
