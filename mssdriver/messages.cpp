#include "mssdriver/messages.h"

#include "include/kqmss80.h"
#include "mbcs/mbcs.h"
#include "platform/files/library.h"

namespace mss {
namespace {

std::vector<MessageInbox*>& inboxes() {
  static std::vector<MessageInbox*> all;
  return all;
}

// Failures of the server's procedures that come without a severity.
constexpr std::string_view failures[] = {"Newname already exists in sysobjects.",
                                         "Object name cannot be changed because ",
                                         "User exists in current database.",
                                         "You do not own a table or column",
                                         "You cannot drop ",
                                         "Column or parameter #",
                                         "Database 'master' is "};

// What the server's procedures print when all went well.
constexpr std::string_view successes[] = {"Alias user added.",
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
                                          "Message unbound from constraint."};

bool beginsWithOne(std::string_view text, std::span<const std::string_view> beginnings) {
  return std::any_of(beginnings.begin(), beginnings.end(), [&](std::string_view each) { return text.starts_with(each); });
}

bool matters(const ServerMessage& message) {
  return message.severity != 0 || beginsWithOne(message.text, failures) || (message.number == 0 && !beginsWithOne(message.text, successes));
}

}  // namespace

MessageInbox::MessageInbox() { inboxes().push_back(this); }
MessageInbox::~MessageInbox() { std::erase(inboxes(), this); }

void deliverMessage(const void* process, ServerMessage message) {
  if (!matters(message)) return;
  const auto inbox = std::find_if(inboxes().begin(), inboxes().end(), [&](const MessageInbox* each) { return each->process_ == process; });
  if (inbox == inboxes().end()) return;
  std::optional<ServerMessage>& worst = (*inbox)->worst_;
  if (!worst || message.severity > worst->severity) worst = std::move(message);
}

bool isIgnorable(int number) { return number == 3902 || number == 3903 || number == 4035; }

std::string driverMessage(unsigned id) { return platform::Library::loadLibrary("kqmss80")->loadString(id); }

void fail(DbTransaction& block, std::string text, int code) {
  constexpr std::size_t longest = 254;  // what callers have room for
  if (text.size() > longest) text.resize(mbcs::charStart(text, longest));
  block.messageText = std::move(text);
  block.returnCode = code;
}

void reportServerMessage(DbTransaction& block, const std::optional<ServerMessage>& message) {
  if (message) return fail(block, message->text, message->number == 0 ? failed : message->number);
  if (!block.messageText.empty() || block.returnCode != 0) return;
  fail(block, "A SQLServer request resulted in a bad return code or status but no error message was returned");
}

}  // namespace mss

int _dbwinMessageHandler(void* connection, int number, int /*state*/, int severity, const char* text) {
  constexpr int arithmeticOverflow = 3606, divisionByZero = 3607;
  if (number == arithmeticOverflow || number == divisionByZero) severity = 10;
  mss::deliverMessage(number == 4002 ? nullptr : connection, {number, severity, text});
  return 0;
}

int _dbwinErrorHandler(void* connection, int severity, int number, int /*systemNumber*/, const char* text, const char* /*systemText*/) {
  constexpr int timeOut = 10024, withoutConnection[] = {10000, 10003, 10004, 10029, 10040};
  const bool noConnection = std::find(std::begin(withoutConnection), std::end(withoutConnection), number) != std::end(withoutConnection);
  mss::deliverMessage(noConnection ? nullptr : connection, {number, severity, text});
  return number == timeOut ? 1 : 2;  // go on waiting, or give up
}
