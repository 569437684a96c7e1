// The C functions of include/kqvm80.h for databases and text conversion. They are thin wrappers around Transaction and CodePage.

#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>

#include "hostapi/database/transaction.h"
#include "hostapi/queryoutput.h"
#include "include/kqvm80.h"
#include "platform/support/cstring.h"
#include "platform/text/codepage.h"
#include "platform/text/foreigntext.h"

namespace {

using vm::Transaction;

// The opaque handle that C callers hold is the address of a Transaction.
Transaction& fromHandle(VmTransaction* transaction) { return *reinterpret_cast<Transaction*>(transaction); }

using platform::textOrEmpty;

// The caller releases the copy with free().
char* mallocCopy(const std::string& text) {
  char* const copy = static_cast<char*>(std::malloc(text.size() + 1));
  if (copy) std::memcpy(copy, text.c_str(), text.size() + 1);
  return copy;
}

}  // namespace

VmTransaction* vmConnect(const char* server, const char* database, const char* login, const char* password) {
  Transaction::Settings settings;
  settings.dbms = "MSS";
  settings.serverName = textOrEmpty(server);
  settings.database = textOrEmpty(database);
  settings.logId = textOrEmpty(login);
  settings.logPass = textOrEmpty(password);

  // Without a login, the server is asked to trust the user of the operating system.
  if (!login) settings.dbParm = "secure=1";

  // The handle is returned even if connecting fails, so that the caller can ask for the reason.
  auto* const transaction = new Transaction(std::move(settings));
  transaction->connect();
  return reinterpret_cast<VmTransaction*>(transaction);
}

int vmSetDBparm(VmTransaction* transaction, const char* settings) {
  return fromHandle(transaction).changeSettings(textOrEmpty(settings)) ? 0 : fromHandle(transaction).returnCode();
}

void vmDisconnect(VmTransaction* transaction) { delete &fromHandle(transaction); }

int vmExecute(VmTransaction* transaction, const char* sql) {
  return fromHandle(transaction).run(textOrEmpty(sql)) ? 0 : fromHandle(transaction).returnCode();
}

int vmQuery(VmTransaction* transaction, const char* sql, void (*line)(void*, const char*), void* receiver) {
  Transaction& database = fromHandle(transaction);

  // The receiver may use the connection for another statement, which ends this one.
  const auto passOn = [&](const std::string& text) {
    line(receiver, text.c_str());
    return database.hasResult();
  };
  return vm::queryLines(database, textOrEmpty(sql), passOn) ? 0 : database.returnCode();
}

int vmRunBatch(VmTransaction* transaction, const char* sql, void (*line)(void*, const char*), void* receiver) {
  const auto passOn = [&](const std::string& text) {
    line(receiver, text.c_str());
    return true;
  };
  return vm::runBatch(fromHandle(transaction), textOrEmpty(sql), passOn) ? 0 : fromHandle(transaction).returnCode();
}

int vmCommit(VmTransaction* transaction) { return fromHandle(transaction).commit() ? 0 : fromHandle(transaction).returnCode(); }
int vmRollback(VmTransaction* transaction) { return fromHandle(transaction).rollback() ? 0 : fromHandle(transaction).returnCode(); }
const char* vmErrorText(VmTransaction* transaction) { return fromHandle(transaction).message().c_str(); }

char* vmFromUtf8(const char* text) { return mallocCopy(platform::CodePage::active().fromUtf8(textOrEmpty(text))); }
char* vmFromForeignText(const char* text) {
  std::string converted;
  return platform::appendForeignText(converted, textOrEmpty(text)) ? mallocCopy(converted) : nullptr;
}
char* vmToUtf8(const char* text) { return mallocCopy(platform::CodePage::active().toUtf8(textOrEmpty(text))); }
