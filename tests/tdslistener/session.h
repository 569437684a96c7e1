#pragma once
// The conversation with one client: its login, batches, calls and cancels, which the embedded server answers.

#include <cstddef>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/handlers.h"
#include "tests/tdslistener/messages.h"
#include "tests/tdslistener/values.h"

namespace tds {

// What a test wants to happen to a connection. The texts are parts of a statement or of the name of a procedure.
struct Faults {
  // Ends the connection instead of running the statement.
  std::string dropBefore{};

  // Runs the statement, and ends the connection instead of answering.
  std::string dropAfter{};

  // A file whose lines name more moments at which a connection ends, such as "after commit tran" or "before login". Each line counts once,
  // and only after those above it. One such as "await INSERT" does nothing else.
  std::string dropFile{};

  // Ends the connection after the first bytes of the answer. Their number follows this text in the statement.
  std::string cutAt{};

  // Answers nothing from the statement on.
  std::string silentAt{};

  // Runs a batch only up to this text, and answers that the statement there has failed, without a message.
  std::string refuse{};

  // Prints this text in answer to each batch that contains it, as a trigger does.
  std::string printAt{};

  // Sends a row before the answer to each batch that contains this text, as a trigger with a query does.
  std::string rowAt{};

  // Reads this text in a batch as null.
  std::string nullFor{};

  // Ends the connection after so many rows of a result.
  long dropAtRow = 0;

  // After each statement that contains the first text, another user runs the second one, as soon as the client's transaction allows it.
  std::string rivalAfter{};
  std::string rivalStatement{};
};

struct SessionOptions {
  // The name of the embedded server.
  std::string server{};

  // Whoever knows this password logs in as the owner of the server's folder.
  std::string ownerPassword{};

  // The version that the server claims to have, or an empty text for that of the embedded server.
  std::string version{};

  // Columns of this name are computed, says a server that claims to have a version.
  std::string computedColumn{};

  // Every message of a client becomes a line of this file.
  std::string logFile{};

  // If this names a file, its lock stands for those of rows: an UPDATE waits while another connection is sending rows.
  std::string lockFile{};

  Faults faults{};
};

// The handlers of the client library belong to a process, so there can be only one session in each.
class Session {
 public:
  Session(int socket, const SessionOptions& options);

  // Answers the client until it closes the connection, which ends the process.
  [[noreturn]] void serve();

 private:
  enum Token {
    returnStatus = 0x79,
    metadata = 0x81,
    error = 0xAA,
    information = 0xAB,
    returnValue = 0xAC,
    loginAccepted = 0xAD,
    row = 0xD1,
    environmentChange = 0xE3,
    done = 0xFD,
    doneProcedure = 0xFE,
    doneInProcedure = 0xFF
  };
  enum DoneStatus { final = 0, moreFollow = 1, failed = 2, hasCount = 16, cancelled = 32 };

  void answerPrelogin();
  void answerLogin(std::string_view login);
  void answerBatch(const std::string& sql);
  void answerCall(std::string_view call);
  void answerCursorCall(const std::string& name, const std::vector<NamedArgument>& arguments);
  std::string_view withoutHeaders(std::string_view request) const;
  void log(std::string_view kind, std::string_view text);

  // Removes the first line of the file `dropFile` and returns what it says, unless it is meant for a later message.
  Faults takeDropOfFile(std::string_view message) const;

  // Runs a batch and writes what becomes of each statement.
  void run(std::string_view sql, Token doneToken);
  void writeResults(bool hasStarted);
  void receiveStep(const platform::sqlserver::BatchStep& step);
  std::vector<platform::sqlserver::Column> writeMetadata(const std::vector<platform::sqlserver::Column>& columns);
  platform::sqlserver::Value padded(const platform::sqlserver::Column& column, const platform::sqlserver::Value& value) const;
  long writeRows(const std::vector<platform::sqlserver::Column>& columns);
  void writeRowOfTrigger();
  void writeReturnStatus(long status);
  void writeOutput(int ordinal, const platform::sqlserver::Column& column, const platform::sqlserver::Value& value);
  void writeMessage(int number, int state, int severity, std::string_view text);

  // Answers a request with an error and nothing else.
  void refuse(int number, std::string_view text, Token doneToken);

  // Writes the end of the statement that has just run. `count` is -1 if it has no number of rows.
  void writeStatementEnd(int status, long count);

  // Writes a token that ends a statement, a procedure or the reply.
  void writeDone(Token token, int status, long count = 0);

  // Call this before writing any other token. The last end then says that something follows.
  void continueReply();
  void finishReply();

  // Runs a batch without answering, and returns whether its first result has a row.
  bool returnsRow(std::string_view sql);

  void runRivalStatement();

  // Whether the client has asked to end the statement. This reads its message.
  bool isCancelled();

  int socket_;
  int rowLock_ = -1;
  const SessionOptions& options_;
  ReplyWriter reply_;
  std::unique_ptr<platform::sqlserver::DbProcess> process_;
  std::unique_ptr<platform::sqlserver::DbProcess> rival_;
  bool mustRunRival_ = false;

  // Whether double quotes enclose names. Newer servers have this option.
  bool hasQuotedNames_ = false;

  bool isCancelled_ = false;

  // 1 while a remote call runs a batch, else 0.
  std::size_t callDepth_ = 0;

  // What the embedded server has done last.
  platform::sqlserver::BatchStep step_{};

  // Where the status of the last end of a statement is in the reply, or 0 if other tokens have followed it.
  std::size_t lastDoneStatus_ = 0;

  bool dropsReply_ = false;
  bool refusesRest_ = false;

  // The open cursors by their handles.
  std::map<int, std::unique_ptr<platform::sqlserver::ServerCursor>> cursors_;
  int lastCursorHandle_ = 0;
};

}  // namespace tds
