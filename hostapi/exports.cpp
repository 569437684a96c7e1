// The C functions of include/kqvm80.h for databases and text conversion. They are thin wrappers around Transaction and CodePage.

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/database/transaction.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "hostapi/writers/tableformat.h"
#include "include/kqvm80.h"
#include "platform/support/cstring.h"
#include "platform/text/codepage.h"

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

// A null value gives the empty text.
std::string formatColumnValue(const DbColumnInfo& column) {
  const DbValue& value = column.value;
  if (const auto* text = std::get_if<std::string>(&value)) return column.valueType == DbValueType::binary ? vm::toHexLiteral(*text) : *text;
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return std::to_string(*integer);
  if (const auto* real = std::get_if<double>(&value)) return vm::formatNumberLiteral(*real);
  if (const auto* decimal = std::get_if<vm::Decimal>(&value)) return decimal->toString();
  std::string dateTimeText;
  if (const auto* dateTime = std::get_if<VnDateTime>(&value)) vm::appendIsoDateTime(dateTimeText, *dateTime);
  return dateTimeText;
}

template <typename ColumnToText>
std::string tabSeparatedLine(const std::vector<DbColumnInfo>& columns, ColumnToText columnToText) {
  std::string line;
  for (const DbColumnInfo& column : columns) {
    if (&column != &columns.front()) line += '\t';
    vm::appendTabSeparatedItem(line, columnToText(column));
  }
  return line;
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
  database.prepare(textOrEmpty(sql));

  // The receiver may use the connection for another statement, which ends this one.
  const auto passOn = [&](const std::string& text) {
    line(receiver, text.c_str());
    return database.hasResult();
  };

  // The statement may produce several result sets. Each is passed on as a line of names, if it has any, followed by its rows.
  bool hasResult = database.describe();
  bool isComplete = true;
  while (hasResult && database.execute()) {
    const std::vector<DbColumnInfo>& columns = database.columns();
    const bool hasNames = std::ranges::any_of(columns, [](const DbColumnInfo& column) { return !column.name.empty(); });
    if (hasNames) isComplete = passOn(tabSeparatedLine(columns, [](const DbColumnInfo& column) { return column.name; }));
    while (isComplete && database.fetch()) isComplete = passOn(tabSeparatedLine(columns, formatColumnValue));
    hasResult = isComplete && database.returnCode() == dbNoMoreRows && database.nextResult();
  }
  if (!isComplete) {
    database.cancel();
    database.fail(dbFailed, "The remaining rows are missing, because their receiver has used the connection for another statement.");
  }
  return database.returnCode() == dbNoMoreResults ? 0 : database.returnCode();
}

int vmCommit(VmTransaction* transaction) { return fromHandle(transaction).commit() ? 0 : fromHandle(transaction).returnCode(); }
int vmRollback(VmTransaction* transaction) { return fromHandle(transaction).rollback() ? 0 : fromHandle(transaction).returnCode(); }
const char* vmErrorText(VmTransaction* transaction) { return fromHandle(transaction).message().c_str(); }

char* vmFromUtf8(const char* text) { return mallocCopy(platform::CodePage::active().fromUtf8(textOrEmpty(text))); }
char* vmToUtf8(const char* text) { return mallocCopy(platform::CodePage::active().toUtf8(textOrEmpty(text))); }
