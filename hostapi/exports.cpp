// What a program calls: a plain face for the objects of this library.
#include <cstdlib>

#include "hostapi/database/transaction.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "platform/text/codepage.h"

namespace {

using vm::Transaction;

Transaction& of(VmTransaction* transaction) { return *reinterpret_cast<Transaction*>(transaction); }
std::string given(const char* text) { return text ? text : ""; }

char* copyOf(const std::string& text) {
  char* const copy = static_cast<char*>(std::malloc(text.size() + 1));
  if (copy) std::memcpy(copy, text.c_str(), text.size() + 1);
  return copy;
}

std::string textOf(const DbColumnInfo& column) {
  static const auto dateFormat = vm::DisplayFormat::compile(vm::DisplayFormat::Kind::dateTime, "yyyy-mm-dd hh:mm:ss");
  const DbValue& value = column.value;
  if (const auto* text = std::get_if<std::string>(&value)) return column.valueType == DbValueType::binary ? vm::toHexLiteral(*text) : *text;
  if (const auto* whole = std::get_if<std::int64_t>(&value)) return std::to_string(*whole);
  if (const auto* real = std::get_if<double>(&value)) return vm::formatGeneralNumber(*real);
  if (const auto* exact = std::get_if<vm::Decimal>(&value)) return exact->toString();
  if (const auto* date = std::get_if<VnDateTime>(&value)) return dateFormat->formatDateTime(*date).text;
  return {};
}

template <typename Text>
std::string lineOf(const std::vector<DbColumnInfo>& columns, Text text) {
  std::string line;
  for (const DbColumnInfo& column : columns) {
    if (&column != &columns.front()) line += '\t';
    vm::appendTabSeparatedItem(line, text(column));
  }
  return line;
}

}  // namespace

VmTransaction* vmConnect(const char* server, const char* database, const char* login, const char* password) {
  Transaction::Settings settings;
  settings.dbms = "MSS";
  settings.serverName = given(server);
  settings.database = given(database);
  settings.logId = given(login);
  settings.logPass = given(password);
  if (!login) settings.dbParm = "secure=1";
  auto* const transaction = new Transaction(std::move(settings));
  transaction->connect();
  return reinterpret_cast<VmTransaction*>(transaction);
}

void vmDisconnect(VmTransaction* transaction) { delete &of(transaction); }

int vmExecute(VmTransaction* transaction, const char* sql) { return of(transaction).run(given(sql)) ? 0 : of(transaction).returnCode(); }

int vmQuery(VmTransaction* transaction, const char* sql, void (*line)(void*, const char*), void* receiver) {
  Transaction& database = of(transaction);
  database.prepare(given(sql));
  bool hasResult = database.describe();
  while (hasResult && database.execute()) {
    const std::vector<DbColumnInfo>& columns = database.columns();
    if (!columns.empty()) line(receiver, lineOf(columns, [](const DbColumnInfo& column) { return column.name; }).c_str());
    while (database.fetch()) line(receiver, lineOf(columns, textOf).c_str());
    hasResult = database.returnCode() == dbNoMoreRows && database.nextResult();
  }
  return database.returnCode() == dbNoMoreResults ? 0 : database.returnCode();
}

int vmCommit(VmTransaction* transaction) { return of(transaction).commit() ? 0 : of(transaction).returnCode(); }
int vmRollback(VmTransaction* transaction) { return of(transaction).rollback() ? 0 : of(transaction).returnCode(); }
const char* vmErrorText(VmTransaction* transaction) { return of(transaction).message().c_str(); }

char* vmFromUtf8(const char* text) { return copyOf(platform::CodePage::active().fromUtf8(given(text))); }
char* vmToUtf8(const char* text) { return copyOf(platform::CodePage::active().toUtf8(given(text))); }
