#pragma once
// What the server and its client library say, and how it becomes the answer of a request.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"

namespace mss {

struct ServerMessage {
  int number = 0, severity = 0;
  std::string text{};
};

class MessageInbox {  // of one connection; keeps the worst message that came since the last look
 public:
  MessageInbox();
  ~MessageInbox();
  MessageInbox(const MessageInbox&) = delete;
  void listenTo(const void* process) { process_ = process; }  // until then it hears the login in progress
  bool isEmpty() const { return !worst_; }
  std::optional<ServerMessage> take() { return std::exchange(worst_, std::nullopt); }

 private:
  friend void deliverMessage(const void*, ServerMessage);
  const void* process_ = nullptr;
  std::optional<ServerMessage> worst_;
};

void deliverMessage(const void* process, ServerMessage message);  // drops what only informs
bool isIgnorable(int number);                                     // an end of a transaction that was not open, and the like

constexpr int failed = 999;
std::string driverMessage(unsigned id);                                // from the library's strings
void fail(DbTransaction& block, std::string text, int code = failed);  // the request's answer
void reportServerMessage(DbTransaction& block,
                         const std::optional<ServerMessage>& message);  // none: says so, unless the request has its answer

}  // namespace mss
