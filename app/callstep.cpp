// The step --call, which calls a method of the open Vantile as a script would, and prints what it returns.
#include <charconv>
#include <cmath>
#include <cstddef>
#include <cstdio>
#include <iterator>
#include <string>
#include <vector>

#include "app/arguments.h"
#include "app/callwords.h"
#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "app/steps.h"

namespace app {

namespace {

// The arguments of one call, and the object that stands for the connection if one of them is a transaction.
class CallArguments {
 public:
  CallArguments(Session& session, const VmMethod& method, const std::vector<CallParameter>& parameters) {
    for (const CallParameter& matched : parameters) {
      if (matched.parameter.kind == VMP_TRANSACTION) {
        addTransaction(session);
      } else if (matched.parameter.kind != VMP_REMAINING) {
        values_.push_back(argumentFor(matched));
      } else if (method.function == VN_Retrieve) {
        values_ = retrievalValues(session, matched.words);
      } else {
        for (const std::string& word : matched.words) values_.push_back(argumentFor({matched.parameter, Words(&word, 1)}));
      }
    }
  }

  std::vector<ScriptValue>& values() { return values_; }

 private:
  void addTransaction(Session& session) {
    if (!transaction_) transaction_.reset(vmObjectNew(VMO_TRANSACTION, 0, session.connection()));
    values_.push_back(ScriptValue::object(transaction_.get()));
  }

  ScriptObject transaction_{nullptr, vmObjectFree};
  std::vector<ScriptValue> values_;
};

void endTransactionAfterUpdate(Session& session, const VmValue& result) {
  if (!session.isConnected()) return;

  VmTransaction* const connection = session.connection();
  const bool isUpdated = !result.isNull && int(result.number) == VN_DONE;
  if (isUpdated && vmCommit(connection) == 0) return;

  const std::string error = toUtf8(vmErrorText(connection));
  vmRollback(connection);
  if (isUpdated) throw Failure{error, "The commit has failed, and what it had not saved was rolled back."};
}

std::string numberText(double number) {
  // Whole numbers up to this size are written out instead of getting an exponent.
  constexpr double maxPlainNumber = 1e18;
  if (std::abs(number) < maxPlainNumber && number == std::trunc(number)) return std::to_string(static_cast<long long>(number));

  char digits[32];
  return std::string(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

std::string momentText(const VnDateTime& moment) {
  char date[32] = "";
  char time[32] = "";
  if (moment.year != VN_NO_YEAR)
    std::snprintf(date, sizeof date, "%04d-%02d-%02d", moment.year + VN_BASE_YEAR, moment.month + 1, moment.day);
  if (moment.hour != VN_NO_HOUR) std::snprintf(time, sizeof time, "%02d:%02d:%02d", moment.hour, moment.minute, moment.second);
  return std::string(date) + (*date && *time ? " " : "") + time;
}

// Methods report a failure by a negative number, which the exported headers name, Modify by the text of its error, and Describe by a sign
// in the place of a value.
bool isFailure(const Session& session, const VmMethod& method, Words words, const VmValue& result) {
  if (method.function == VN_Modify) return result.bytes && *result.bytes;
  if (method.function == VN_Describe) return !session.describeIfValid(words[0]);
  const bool isStatus = result.type == VMT_INT16 || result.type == VMT_INT32;
  return isStatus && !result.isNull && result.number < 0;
}

// Steps run without a screen, so the clipboard that they use ends with them.
void reportOwnClipboard(const VmMethod& method, Words words, const VmValue& result) {
  const std::string savedToClipboard = std::to_string(VNSAVE_CLIPBOARD - 1);
  if (method.function == VN_ImportClipboard && int(result.number) == VNIE_EMPTY)
    std::fputs("Steps cannot read the clipboard of your desktop. Save its text in a .txt file, and import that.\n", stderr);
  if (method.function == VN_SaveAs && words.size() > 1 && words[1] == savedToClipboard)
    std::fputs("Steps cannot write to the clipboard of your desktop. Only the steps after this one find the rows there.\n", stderr);
}

std::string valueText(const VmValue& value) {
  if (value.isNull) return nullWord;
  if (value.type == VMT_BOOLEAN) return value.number != 0 ? "true" : "false";
  if (value.type == VMT_DATE || value.type == VMT_TIME || value.type == VMT_DATETIME) return momentText(value.moment);
  return value.bytes ? toUtf8(value.bytes) : numberText(value.number);
}

// A blob goes to its file, and the line repeats the word that names the file.
void printByReference(const CallParameter& matched, const VmValue& value) {
  if (matched.parameter.kind != VMP_BLOB || value.isNull) {
    std::puts(valueText(value).c_str());
    return;
  }

  const std::string file = blobFileOf(matched.words[0]);
  if (!vmWriteFile(toFileName(file).c_str(), value.bytes, value.size))
    throw Failure{"'" + file + "' cannot be written", "Check that its folder exists and that you may write there."};
  std::puts(matched.words[0].c_str());
}

}  // namespace

void checkCall(Words words) { matchWords(findMethod(words[0]), words.subspan(1)); }

void call(Session& session, Words words) { callMethod(session, findMethod(words[0]), words.subspan(1)); }

void callMethod(Session& session, const VmMethod& method, Words words) {
  session.mayHaveRows = true;
  const std::vector<CallParameter> parameters = matchWords(method, words);
  const ScriptObject object(vmObjectNew(VMO_VANTILE, session.window(), nullptr), vmObjectFree);
  CallArguments arguments(session, method, parameters);
  const bool wasComplete = !isPartMissing();
  const ScriptCall frame = prepareCall(object.get(), arguments.values());

  const int status = method.function(frame.get(), int(arguments.values().size()));
  requireConnection();
  if (status != VM_CALL_DONE) throw Failure{"the window was closed during the call", "The earlier steps are complete."};
  const std::string error = takeDatabaseError();
  if (!error.empty()) std::fprintf(stderr, "%s\n", error.c_str());

  const VmValue& result = *vmCallValue(frame.get(), VM_RESULT);
  const bool isIncomplete = wasComplete && isPartMissing();
  if (session.failedCall.empty() && (!error.empty() || isIncomplete || isFailure(session, method, words, result)))
    session.failedCall = session.currentStep;
  reportOwnClipboard(method, words, result);
  if (method.function == VN_Update) endTransactionAfterUpdate(session, result);

  std::puts(valueText(result).c_str());
  for (std::size_t i = 0; i < parameters.size(); i++) {
    if (parameters[i].parameter.flags & VMP_BYREFERENCE) printByReference(parameters[i], *vmCallValue(frame.get(), int(i) + 1));
  }
}

}  // namespace app
