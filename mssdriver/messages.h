#pragma once
// Collects the messages of the server and its client library, and sets the outcome of a request in the block.
// The client library passes all messages to two process-wide callbacks. These put each message into the inbox of its connection, where
// the handler of the current request looks after each call of the library.

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "hostapi/database/dbblock.h"

namespace mss {

struct ServerMessage {
  int number = 0;
  int severity = 0;
  std::string text{};
};

// Holds the most severe message that a connection has received since the last take().
class MessageInbox {
 public:
  // A new inbox receives the messages of the login in progress, which have no connection handle yet.
  MessageInbox();
  ~MessageInbox();
  MessageInbox(const MessageInbox&) = delete;

  // From now on the inbox receives the messages for this connection handle of the client library.
  void listenTo(const void* process) { process_ = process; }

  bool isEmpty() const { return !mostSevere_; }

  // The inbox must not be empty.
  int messageNumber() const { return mostSevere_->number; }

  // This also drops the lines of a plan, so that they do not pile up while SHOWPLAN is on.
  std::optional<ServerMessage> take();

  // Returns the lines of plans that have arrived since the last take() or takePlan(), each ended by CR LF.
  std::string takePlan() { return std::exchange(plan_, {}); }

  // While this exists, the texts that the server prints come from the triggers of a table, and are no failures.
  class TriggerScope {
   public:
    explicit TriggerScope(MessageInbox& inbox, bool mayPrint = true) : inbox_(inbox) { inbox_.expectsTriggers_ = mayPrint; }
    ~TriggerScope() { inbox_.expectsTriggers_ = false; }
    TriggerScope(const TriggerScope&) = delete;

   private:
    MessageInbox& inbox_;
  };

  // Puts a message into the inbox that listens to `process`. Messages that only confirm a success are dropped.
  static void deliver(const void* process, ServerMessage message);

 private:
  const void* process_ = nullptr;
  bool expectsTriggers_ = false;
  std::optional<ServerMessage> mostSevere_;
  std::string plan_;
};

// Returns whether a statement counts as successful despite a message with this number, such as a commit without a transaction.
bool isIgnorable(int messageNumber);

// The driver's own messages. The values are their ids in resources/kqmss80/strings.txt.
enum class DriverMessage : unsigned {
  catalogNotCreated = 50,
  invalidLogin = 100,
  invalidServer = 101,
  attributeTablesMissing = 102,
  resultSetNotFound = 103,
  typedPasswordsDiffer = 105,
  binaryTooLong = 107,
  severalBlobRows = 108,
  responsePending = 110,
  cancelled = 111,
  rowsPending = 112,
  notABlobColumn = 113,
  outputCountMismatch = 114,
  noReturnStatus = 116,
  decimalTooLong = 118,
  objectNotFound = 5022,

  // The texts of the administration objects.
  userCaption = 5000,
  groupCaption = 5001,
  loginCaption = 5002,
  propertiesLabel = 5003,
  groupLabel = 5004,
  userLabel = 5005,
  databaseLabel = 5006,
  membersLabel = 5007,
  aliasedLoginLabel = 5008,
  userNameRequired = 5009,
  groupNameRequired = 5010,
  databaseRequired = 5011,
  loginNameRequired = 5012,
  confirmUserDrop = 5013,
  confirmGroupDrop = 5014,
  confirmLoginDrop = 5015,
  loginLabel = 5016,
  passwordsDiffer = 5017,
  officerPasswordLabel = 5018,
  confirmPasswordLabel = 5019,
  invalidPassword = 5020,
  newPasswordLabel = 5021,
};

// Returns the text with this id in resources/kqmss80/strings.txt.
std::string driverString(unsigned id);

std::string driverMessage(DriverMessage message);

// Returns the message with `argument` in the place of its "%s" or "%u".
std::string driverMessage(DriverMessage message, std::string_view argument);

// Makes the current request fail with this message text and return code.
void fail(DbTransaction& block, std::string text, int returnCode = dbFailed);

// Makes the current request fail with the server's message. Without a message it fails with a general text, unless it has already failed.
void reportServerMessage(DbTransaction& block, const std::optional<ServerMessage>& message);

// Makes `text` the result of the current request.
void returnText(DbTransaction& block, std::string text);

}  // namespace mss
