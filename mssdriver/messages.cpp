#include "mssdriver/messages.h"

#include <algorithm>
#include <span>
#include <string_view>
#include <vector>

#include "hostapi/database/printedtexts.h"
#include "include/kqmss80.h"
#include "mbcs/mbcs.h"
#include "platform/files/library.h"
#include "platform/sqlserver/errorcode.h"

namespace mss {
namespace {

using platform::sqlserver::ErrorCode;

std::vector<MessageInbox*>& openInboxes() {
  static std::vector<MessageInbox*> inboxes;
  return inboxes;
}

// A system procedure reports with PRINT, whose messages have neither a number nor a severity. Only the beginning of the text shows
// whether it has failed or succeeded.
constexpr std::string_view failurePrefixes[] = {
    "Newname already exists in sysobjects.",
    "Object name cannot be changed because ",
    "User exists in current database.",
    "You do not own a table or column",
    "You cannot drop ",
    "Column or parameter #",
    "Database 'master' is ",
};
constexpr std::string_view successPrefixes[] = {
    "Alias user added.",
    "New group added.",
    "New language inserted.",
    "New login created.",
    "New remote login created.",
    "Segment created.",
    "Server added.",
    "Type added.",
    "Disk' device added.",
    "Diskette' device added.",
    "Tape' device added.",
    "New user added.",
    "The new default has been bound to columns(s) of the specified user datatype.",
    "The new rule has been bound to columns(s) of the specified user datatype.",
    "Database owner changed.",
    "Group changed.",
    "Configuration option changed. Run the RECONFIGURE command to install.",
    "New common key added.",
    "Run the CHECKPOINT command in the database that was changed.",
    "Default database changed.",
    "Alias user dropped.",
    "Device dropped.",
    "Group has been dropped.",
    "Common keys dropped.",
    "Foreign keys dropped.",
    "Dependent foreign keys were also dropped.",
    "Primary key for the table or view dropped.",
    "Language deleted.",
    "Login dropped.",
    "Remote login dropped.",
    "Segment dropped.",
    "Server dropped.",
    "Type has been dropped.",
    "User has been dropped for current database.",
    "User has been dropped from current database.",
    "Segment extended.",
    "Syslogs moved.",
    "Password changed.",
    "New primary key added.",
    "Object name has been changed.",
    "Language alias reset.",
    "Columns of the user datatype specified had their defaults unbound.",
    "Columns of the user datatype specified had their rules unbound.",
    "User datatype has been changed.",
    "Index name has been changed.",
    "Column name has been changed.",
    "New foreign key added.",
    "Foreign key dropped.",
    "There is no current remote procedure call.",
    "Password correctly set",
    "Account unlocked.",
    "Account locked.",
    "The message has been inserted.",
    "'Channel' device added.",
    "Dumping transaction log in telsecurity with no_log...",
    "Message bound to constraint.",
    "Message deleted.",
    "Column changed.",
    "Role updated.",
    "Message unbound from constraint.",
};

bool startsWithAny(std::string_view text, std::span<const std::string_view> prefixes) {
  return std::ranges::any_of(prefixes, [&](std::string_view prefix) { return text.starts_with(prefix); });
}

// A text that a procedure prints and that is in neither list counts as a failure, so that no failure is ever taken for a success.
bool isFailure(const ServerMessage& message, bool isFromTrigger) {
  if (message.severity != 0) return true;

  const bool isPrinted = message.number == 0;
  if (isPrinted && isFromTrigger) return false;
  return startsWithAny(message.text, failurePrefixes) || (isPrinted && !startsWithAny(message.text, successPrefixes));
}

// Returns whether a statement of the user's has sent this message to say how far it is, by PRINT or RAISERROR.
bool isInformation(const ServerMessage& message) {
  constexpr int maxInformationSeverity = 10;
  const bool isPrinted = message.number == 0 && message.severity == 0;
  const bool isRaised = message.number >= int(ErrorCode::raisedByUser) && message.severity <= maxInformationSeverity;
  return (isPrinted || isRaised) && !startsWithAny(message.text, failurePrefixes);
}

// These messages belong to the login in progress, whatever connection handle comes with them.
bool concernsLogin(int messageNumber) {
  constexpr ErrorCode loginErrors[] = {ErrorCode::loginFailed,   ErrorCode::libraryOutOfMemory, ErrorCode::loginRefused,
                                       ErrorCode::unknownServer, ErrorCode::tooManyConnections, ErrorCode::cannotOpenConnection};
  return std::ranges::count(loginErrors, ErrorCode(messageNumber)) > 0;
}

void receive(const void* process, ServerMessage message) {
  const void* const recipient = concernsLogin(message.number) ? nullptr : process;
  MessageInbox::deliver(recipient, std::move(message));
}

}  // namespace

MessageInbox::MessageInbox() { openInboxes().push_back(this); }
MessageInbox::~MessageInbox() { std::erase(openInboxes(), this); }

std::optional<ServerMessage> MessageInbox::take() {
  plan_.clear();
  return std::exchange(mostSevere_, std::nullopt);
}

void MessageInbox::deliver(const void* process, ServerMessage message) {
  const auto inbox = std::ranges::find(openInboxes(), process, &MessageInbox::process_);
  if (inbox == openInboxes().end()) return;

  const auto code = ErrorCode(message.number);
  if (code >= ErrorCode::firstPlanLine && code <= ErrorCode::lastPlanLine) {
    (*inbox)->plan_ += message.text + "\r\n";
    return;
  }
  if (isInformation(message) && vm::PrintedTexts::add(message.text)) return;
  if (!isFailure(message, (*inbox)->expectsTriggers_)) return;

  std::optional<ServerMessage>& mostSevere = (*inbox)->mostSevere_;
  if (!mostSevere || message.severity > mostSevere->severity) mostSevere = std::move(message);
}

bool isIgnorable(int messageNumber) {
  const auto code = ErrorCode(messageNumber);
  return code == ErrorCode::commitWithoutBegin || code == ErrorCode::rollbackWithoutBegin || code == ErrorCode::backupProgress;
}

std::string driverString(unsigned id) { return platform::Library::loadLibrary("kqmss80")->loadString(id); }
std::string driverMessage(DriverMessage message) { return driverString(unsigned(message)); }

std::string driverMessage(DriverMessage message, std::string_view argument) {
  constexpr std::size_t placeholderLength = 2;
  std::string text = driverMessage(message);
  const std::size_t offset = text.find('%');
  return offset == std::string::npos ? text : text.replace(offset, placeholderLength, argument);
}

void fail(DbTransaction& block, std::string text, int returnCode) {
  // Hosts copy the message into a buffer of fixed size.
  constexpr std::size_t maxMessageLength = 254;
  if (text.size() > maxMessageLength) text.resize(mbcs::charStart(text, maxMessageLength));

  block.messageText = std::move(text);
  block.returnCode = returnCode;
}

void reportServerMessage(DbTransaction& block, const std::optional<ServerMessage>& message) {
  if (message) return fail(block, message->text, message->number == 0 ? dbFailed : message->number);

  const bool hasFailed = !block.messageText.empty() || block.returnCode != dbSuccess;
  if (!hasFailed) fail(block, "A SQLServer request resulted in a bad return code or status but no error message was returned");
}

void returnText(DbTransaction& block, std::string text) {
  block.resultText = std::move(text);
  block.result = toDbArgument(block.resultText.c_str());
}

}  // namespace mss

int _dbwinMessageHandler(void* connection, int number, int /*state*/, int severity, const char* text) {
  // The server sends these two without a severity, but the value that it delivers with them is wrong.
  constexpr int warningSeverity = 10;
  const auto code = mss::ErrorCode(number);
  if (code == mss::ErrorCode::overflowWarning || code == mss::ErrorCode::divisionByZeroWarning) severity = warningSeverity;

  mss::receive(connection, {number, severity, text});
  return 0;
}

int _dbwinErrorHandler(void* connection, int severity, int number, int /*systemNumber*/, const char* text, const char* /*systemText*/) {
  constexpr int keepWaiting = 1;
  constexpr int failCurrentCall = 2;

  mss::receive(connection, {number, severity, text});
  return mss::ErrorCode(number) == mss::ErrorCode::timedOut ? keepWaiting : failCurrentCall;
}
