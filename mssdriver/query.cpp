#include "mssdriver/query.h"

#include <algorithm>
#include <cstddef>
#include <variant>

#include "hostapi/database/sqltext.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "mssdriver/connection.h"
#include "mssdriver/execute.h"
#include "mssdriver/types.h"

namespace mss {
namespace {

using platform::sqlserver::DbProcess;

// Appends the rows of the current result to `records`. Returns false if one cannot be read.
bool readRecords(DbProcess& process, std::vector<Record>& records) {
  const int columnCount = int(process.columns().size());
  if (columnCount == 0) return true;

  for (int column = 1; column <= columnCount; column++) {
    if (!process.bind(column, platform::sqlserver::Bind::text)) return false;
  }

  platform::sqlserver::Row status = process.nextRow();
  for (; status == platform::sqlserver::rowRead; status = process.nextRow()) {
    Record& record = records.emplace_back();
    for (int column = 1; column <= columnCount; column++) {
      const auto* text = std::get_if<std::string>(&process.value(column));
      record.values.push_back(text ? std::optional(*text) : std::nullopt);
    }
  }
  return status == platform::sqlserver::noMoreRows;
}

// Returns false if a statement fails. The host's pending results are not disturbed: the batch is refused while there are any.
bool readBatch(DbProcess& process, std::string_view sql, std::vector<Record>& records) {
  process.command(sql);
  if (!process.execute()) return false;

  platform::sqlserver::Results status = process.results();
  while (status == platform::sqlserver::resultFound && readRecords(process, records)) status = process.results();
  if (status == platform::sqlserver::noMoreResults) return true;

  process.cancel();
  return false;
}

// Runs the statements up to the first that fails, and then undoes the others. The savepoint spares the host's own transaction.
bool runAsUnit(DbTransaction& block, std::span<const std::string> statements) {
  const DbProcess& process = *block.connection->process;
  const int countBefore = process.transactionCount();

  const auto run = [&](const std::string& statement) { return runCommand(block, statement); };
  if (run("begin tran save tran mss_unit") && std::ranges::all_of(statements, run) && run("commit tran")) return true;

  // Some failures have already ended the transaction.
  if (process.transactionCount() > countBefore) {
    query(block, "rollback tran mss_unit", OnFailure::ignore);
    query(block, "commit tran", OnFailure::ignore);
  }
  return false;
}

}  // namespace

std::string literalOf(std::string_view text, char quote) {
  std::string literal(1, quote);
  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    literal += text.substr(offset, mbcs::charSize(text, offset));
    if (text[offset] == quote) literal += quote;
  }
  return literal + quote;
}

std::string identifier(std::string_view name) { return isPlainName(name) ? std::string(name) : vm::bracketName(name); }

std::string qualifiedIdentifier(std::string_view owner, std::string_view name) {
  return owner.empty() ? identifier(name) : identifier(owner) + "." + identifier(name);
}

// Within a literal a name needs brackets only if it would otherwise be taken for a quoted or a qualified one.
std::string objectNameLiteral(std::string_view owner, std::string_view name) {
  const auto part = [](std::string_view text) {
    const bool isAmbiguous = text.starts_with('[') || text.starts_with('"') || mbcs::find(text, '.') != mbcs::npos;
    return isAmbiguous ? vm::bracketName(text) : std::string(text);
  };
  return literalOf(owner.empty() ? part(name) : part(owner) + "." + part(name));
}

std::string objectIdCall(std::string_view owner, std::string_view name) { return "OBJECT_ID(" + objectNameLiteral(owner, name) + ")"; }

bool Record::isNull(int column) const { return column < 1 || column > int(values.size()) || !values[column - 1]; }
std::string Record::text(int column) const { return isNull(column) ? std::string() : *values[column - 1]; }
std::string Record::unpaddedText(int column) const { return std::string(vm::trimTrailingBlanks(text(column))); }
long Record::number(int column) const { return vm::parseLeadingInteger(text(column)); }

std::optional<std::vector<Record>> query(DbTransaction& block, std::string_view sql, OnFailure onFailure) {
  std::vector<Record> records;
  const bool succeeded = readBatch(*block.connection->process, sql, records);
  const auto message = block.connection->inbox.take();
  if (succeeded && !message) return records;

  if (onFailure == OnFailure::report) reportServerMessage(block, message);
  return std::nullopt;
}

std::optional<std::string> queryValue(DbTransaction& block, std::string_view sql, OnFailure onFailure) {
  const auto records = query(block, sql, onFailure);
  if (!records || records->empty()) return std::nullopt;
  return records->back().text(1);
}

std::vector<std::string> firstColumnOf(const std::vector<Record>& records) {
  std::vector<std::string> texts;
  for (const Record& record : records) texts.push_back(record.text(1));
  return texts;
}

bool submit(DbTransaction& block, std::span<const std::string> statements) {
  if (block.collectMode == dbKeepStatements) {
    block.keptStatements.insert(block.keptStatements.end(), statements.begin(), statements.end());
    return true;
  }
  if (!requireConnection(block)) return false;
  if (statements.empty()) return true;
  return statements.size() == 1 ? runCommand(block, statements[0]) : runAsUnit(block, statements);
}

bool submit(DbTransaction& block, const std::string& statement) { return submit(block, std::span(&statement, 1)); }

void submitDespiteFailures(DbTransaction& block, std::span<const std::string> statements) {
  bool hasFailed = false;
  for (const std::string& statement : statements) {
    if (!hasFailed) {
      hasFailed = !submit(block, statement);
    } else if (block.connection && !*block.connection->sessionBusy) {
      query(block, statement, OnFailure::ignore);
    }
  }
}

InDatabase::InDatabase(DbTransaction& block, std::string_view database) : block_(block), entered_(database.empty()) {
  if (entered_) return;

  const auto current = queryValue(block, "select db_name()", OnFailure::report);
  if (!current) return;

  entered_ = *current == database || block.connection->process->use(database);
  const auto message = block.connection->inbox.take();
  if (!entered_) reportServerMessage(block, message);
  if (entered_ && *current != database) previous_ = current;
}

InDatabase::InDatabase(DbTransaction& block) : block_(block) {
  previous_ = queryValue(block, "select db_name()", OnFailure::report);
  entered_ = previous_.has_value();
}

InDatabase::~InDatabase() {
  if (!previous_ || !block_.connection) return;

  block_.connection->process->use(*previous_);
  block_.connection->inbox.take();
}

}  // namespace mss
