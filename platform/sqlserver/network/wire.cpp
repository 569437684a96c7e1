#include "platform/sqlserver/network/wire.h"

#include <poll.h>

#include <algorithm>
#include <chrono>

#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/network/watchdog.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

constexpr std::chrono::milliseconds waitInterval(100);

// After these the connection cannot be used any more, which Wire reports in its own words.
constexpr int lossErrors[] = {SYBEREAD, SYBEWRIT, SYBESEOF, SYBEDDNE, SYBEBTOK, SYBETIME, SYBEATTNACK};

}  // namespace

Wire::~Wire() {
  if (handle_) sybDb().dbclose(handle_);
}

void Wire::take(WireClient& client) {
  isStopped_ = false;
  WireClient* const previous = std::exchange(client_, &client);
  if (!previous || previous == &client) return;

  // The rows belong to the other client, and so do their messages.
  client_ = previous;
  previous->bufferResults();
  client_ = &client;
}

void Wire::release(const WireClient& client) {
  if (client_ == &client) client_ = nullptr;
}

bool Wire::sendBatch(const std::string& sql) {
  hasError_ = lacksTransaction_ = false;
  sybDb().dbfreebuf(handle_);
  const bool isSent = sybDb().dbcmd(handle_, sql.c_str()) == SUCCEED && sybDb().dbsqlsend(handle_) == SUCCEED;
  if (isSent) return waitForAnswer();
  reportLoss();
  return false;
}

bool Wire::waitForAnswer() {
  constexpr int patientIntervals = 10;
  pollfd socket{.fd = sybDb().dbiordesc(handle_), .events = POLLIN, .revents = 0};
  for (int interval = 1; client_->keepWaiting || interval <= patientIntervals; interval++) {
    if (poll(&socket, 1, int(waitInterval.count())) != 0) break;
    if (interval == patientIntervals && transactions_.isChangingData()) freeRowsOfOthers();
    if (!mustStop()) continue;
    cancel();
    reportTimeout();
    return false;
  }

  // An answer that breaks off in the description of its columns counts as a success for the library.
  const bool hasSucceeded = sybDb().dbsqlok(handle_) == SUCCEED;
  if (reportLoss()) return false;
  return hasSucceeded || !(hasError_ || reportRefusedCommit());
}

bool Wire::reportRefusedCommit() {
  const bool isExplained = std::exchange(lacksTransaction_, false);
  if (isExplained || !transactions_.isCommitting() || transactions_.catchesErrors()) return false;

  hasError_ = true;
  transactions_.doubt();
  if (client_ && client_->process) {
    reportLibraryError(client_->process, EXSERVER, int(ErrorCode::libraryFailure),
                       "The server has refused the COMMIT without giving a reason.");
  }
  return true;
}

std::vector<std::weak_ptr<Wire>>& Wire::wiresOfThread() {
  static thread_local std::vector<std::weak_ptr<Wire>> wires;
  std::erase_if(wires, [](const std::weak_ptr<Wire>& wire) { return wire.expired(); });
  return wires;
}

// The server locks a row until it is sent. If it is for another connection of this program, which reads only as the user scrolls, a change
// of that row would wait forever. Connections whose client is waiting itself are in use further up the stack.
void Wire::freeRowsOfOthers() const {
  for (const std::weak_ptr<Wire>& entry : wiresOfThread()) {
    const std::shared_ptr<Wire> other = entry.lock();
    if (other && other.get() != this && other->isReceiving() && !other->client_->keepWaiting) other->client_->bufferResults();
  }
}

bool Wire::stopsWaiting() {
  if (!client_ || !client_->keepWaiting) return false;
  const auto now = std::chrono::steady_clock::now();
  if (now - lastQuestion_ < waitInterval) return false;
  lastQuestion_ = now;
  if (!mustStop()) return false;

  cancel();
  reportTimeout();
  return true;
}

// If a COMMIT were cancelled, nobody could tell whether it had taken effect. The library's own questions commit nothing.
bool Wire::mustStop() const {
  const bool mayCommit = client_ && client_->process && transactions_.isCommitting();
  return client_ && client_->keepWaiting && !isStopped_ && !mayCommit && !client_->keepWaiting();
}

// The library calls this once a second while it waits for the rest of a result. It sends the cancel itself once it has returned here, and
// then reads on until the server has confirmed it.
int Wire::checkInterrupt(void* handle) {
  auto* const process = static_cast<DBPROCESS*>(handle);
  auto* const wire = reinterpret_cast<Wire*>(sybDb().dbgetuserdata(process));
  if (!wire || wire->isCancelling_ || !wire->mustStop()) return 0;

  wire->isCancelling_ = true;
  sybDb().dbcancel(process);
  wire->isCancelling_ = false;
  wire->reportTimeout();
  return 0;
}

void Wire::reportTimeout() {
  hasError_ = isStopped_ = true;
  transactions_.doubt();
  if (client_ && client_->process) reportError(client_->process, ServerError(ErrorCode::timedOut));
}

void Wire::cancel() {
  if (sybDb().dbdead(handle_)) return;

  isCancelling_ = true;
  {
    constexpr std::chrono::seconds patience(5);
    const Watchdog watchdog(sybDb().dbiordesc(handle_), patience);
    sybDb().dbcancel(handle_);
  }
  isCancelling_ = false;
  hasError_ = false;
}

bool Wire::reportLoss() {
  if (!sybDb().dbdead(handle_)) return false;

  // Nothing that was sent after the loss has arrived.
  const bool isNew = !std::exchange(isLossKnown_, true);
  std::string_view text = "Connect again.";
  if (isNew && transactions_.mayCommit()) {
    text = "The changes may or may not be saved. Connect again and look.";
  } else if (isNew && transactions_.level() > 0) {
    text = "The changes of the open transaction are not saved. Connect again.";
  } else if (isNew && transactions_.isChangingData()) {
    text = "The last statement may or may not have been carried out. Connect again and look.";
  }
  transactions_.loseConnection();
  hasError_ = true;
  if (client_ && client_->process) reportError(client_->process, ServerError(ErrorCode::connectionLost, {text}));
  return true;
}

// A COMMIT or ROLLBACK without a transaction is no failure to the client. But if there was one, it has been lost.
void Wire::receiveMessage(int number, int state, int severity, std::string_view text) {
  const auto code = ErrorCode(number);
  const bool findsNoTransaction = code == ErrorCode::commitWithoutBegin || code == ErrorCode::rollbackWithoutBegin;
  if (findsNoTransaction) {
    lacksTransaction_ = true;
    transactions_.noteMissingTransaction();
  } else if (severity > maxInformationSeverity) {
    hasError_ = true;
    if (client_ && client_->process) transactions_.doubt();
  }
  if (!client_ || !client_->process) return;

  // Other servers that speak the protocol give information a severity of 10.
  if (severity == maxInformationSeverity) severity = 0;
  reportServerMessage(client_->process, number, state, severity, CodePage::active().fromUtf8(text));
}

void Wire::receiveError(int severity, int number, std::string_view text) {
  // A character or a number that had to be replaced does not end the rows.
  if (severity > EXCONVERSION) hasError_ = true;
  const bool isLoss = std::ranges::count(lossErrors, number) > 0;
  if (isLoss || !client_ || !client_->process) return;

  const auto code = number == SYBERPND ? ErrorCode::resultsPending : ErrorCode::libraryFailure;
  reportLibraryError(client_->process, severity, int(code), CodePage::active().fromUtf8(text));
}

}  // namespace platform::sqlserver
