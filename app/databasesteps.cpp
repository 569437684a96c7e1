// The steps that talk to the database: --sql, --retrieve and --update.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <system_error>
#include <utility>
#include <vector>

#include "app/arguments.h"
#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "app/scriptbatches.h"
#include "app/steps.h"
#include "app/windowlists.h"

namespace app {

namespace {

// `returnCode` is that of the function that has failed.
std::string adviceAfterRollback(int returnCode) {
  // The text of this error says what has become of the changes. After a COMMIT, nobody knows.
  constexpr int connectionLost = 10005;
  if (returnCode == connectionLost) return "The earlier steps are complete.";

  return "What this step had not committed was rolled back. Correct it and continue from here; the earlier steps are complete.";
}

// Returns whether the retrieve has succeeded. The method passes numbers with all their digits.
bool callRetrieve(VnWindow window, std::vector<ScriptValue>& arguments) {
  const ScriptObject vantile(vmObjectNew(VMO_VANTILE, window, nullptr), vmObjectFree);
  const ScriptCall call = prepareCall(vantile.get(), arguments);
  return VN_Retrieve(call.get(), int(arguments.size())) == VM_CALL_DONE && vmCallValue(call.get(), VM_RESULT)->number >= 0;
}

// Throws if the database has failed. Returns false if the retrieve has ended for any other reason.
bool retrieveAndCommit(Session& session, std::vector<ScriptValue> arguments) {
  const VnWindow window = session.window();
  VmTransaction* const connection = session.connection();
  vnSetTrans(window, connection);
  refreshLists(window);
  forgetMissingPart();

  // The rows may come from a procedure that also changes data.
  // The retrieve itself succeeds even if the statement of a nested report fails.
  const bool isRetrieved = callRetrieve(window, arguments);
  std::string error = takeDatabaseError();
  if (isRetrieved && error.empty() && vmCommit(connection) == 0) return true;

  if (error.empty()) error = toUtf8(vmErrorText(connection));
  vmRollback(connection);
  if (!error.empty()) throw Failure{error, checkSelect};
  return false;
}

void printLine(void*, const char* line) { std::puts(toUtf8(line).c_str()); }

void runBatch(Session& session, const std::string& batch) {
  VmTransaction* const connection = session.connection();
  const int returnCode = vmRunBatch(connection, toCodePage(batch).c_str(), printLine, nullptr);
  if (returnCode != 0) throw Failure{toUtf8(vmErrorText(connection)), adviceAfterRollback(returnCode)};
}

}  // namespace

void runSql(Session& session, Words words) { runBatch(session, words[0]); }

void runScript(Session& session, Words words) {
  std::error_code ignored;
  if (std::filesystem::is_directory(words[0], ignored)) throw Failure{"it is a folder", "Name the file of the script."};

  std::ifstream file(words[0], std::ios::binary);
  const std::string bytes{std::istreambuf_iterator<char>(file), {}};
  if (!file || bytes.find('\0') != bytes.npos) throw Failure{"it is not a text that can be read", "Check its name, and save it in UTF-8."};

  const std::string script = textOfFile(bytes);
  convertLines(script, toCodePage);  // Nothing is run if the code page lacks a character of a later batch.
  for (const SqlBatch& batch : splitIntoBatches(script)) {
    try {
      runBatch(session, batch.text);
    } catch (const Failure& failure) {
      throw Failure{"batch from line " + std::to_string(batch.line) + ": " + failure.reason, failure.advice};
    }
  }
}

bool hasSource(const Session& session) { return hasSource(session.window()); }

void retrieve(Session& session) {
  session.mayHaveRows = true;
  if (!retrieveAndCommit(session, argumentValues(session, std::exchange(session.arguments, {}))))
    throw Failure{"no rows could be retrieved", checkSelect};
}

bool retrieveWithUser(Session& session) {
  if (session.describe("vantile.nouserprompt") == "yes") {
    retrieve(session);
    return true;
  }

  const std::vector<std::string> texts = std::exchange(session.arguments, {});
  return retrieveAndCommit(session, texts.empty() ? std::vector<ScriptValue>() : argumentValues(session, texts));
}

// Without a screen nobody scrolls, so a retrieve as needed would leave all later steps with only its first rows.
void retrieveAllRows(Session& session) {
  const bool isAsNeeded = session.describe("vantile.retrieve.asneeded") == "yes";
  if (isAsNeeded) vnModify(session.window(), "vantile.retrieve.asneeded=no");
  retrieve(session);
  if (isAsNeeded) vnModify(session.window(), "vantile.retrieve.asneeded=yes");
  requireAllParts();
}

std::string describeUnsavedColumns(const std::string& columns) {
  if (columns.empty()) return "";
  return "The definition does not let these columns be saved: " + columns +
         ". Give them update=yes, or leave them empty if they are not in the table that is saved.";
}

void update(Session& session) {
  const std::string columns = session.unsavedColumns();
  if (!columns.empty()) throw Failure{"nothing was saved", describeUnsavedColumns(columns)};
  saveChanges(session);
}

void saveChanges(Session& session) {
  const VnWindow window = session.window();
  VmTransaction* const connection = session.connection();
  vnSetTrans(window, connection);

  // The rows count as saved only when the commit has succeeded too.
  constexpr VnParam keepModifiedFlags = 1;
  const bool isSent = vnSendMessage(window, VNM_UPDATE, 0, keepModifiedFlags) == VN_OK;
  const int returnCode = isSent ? vmCommit(connection) : 0;
  if (isSent && returnCode == 0) {
    vnClearOriginalValues(window);
    return;
  }

  std::string error = takeDatabaseError();
  if (error.empty()) error = toUtf8(vmErrorText(connection));
  vmRollback(connection);
  throw Failure{error.empty() ? "the changes could not be sent" : error, adviceAfterRollback(returnCode), returnCode};
}

}  // namespace app
