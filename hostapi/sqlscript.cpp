#include "hostapi/sqlscript.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/database/printedtexts.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "hostapi/writers/tableformat.h"
#include "mbcs/mbcs.h"

namespace vm {
namespace {

// ---- Results as text ----

// A null value gives the empty text.
std::string formatColumnValue(const DbColumnInfo& column) {
  const DbValue& value = column.value;
  if (const auto* text = std::get_if<std::string>(&value)) return column.valueType == DbValueType::binary ? toHexLiteral(*text) : *text;
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return std::to_string(*integer);
  if (const auto* real = std::get_if<double>(&value)) return formatNumberLiteral(*real);
  if (const auto* decimal = std::get_if<Decimal>(&value)) return decimal->toString();
  std::string dateTimeText;
  if (const auto* dateTime = std::get_if<VnDateTime>(&value)) appendIsoDateTime(dateTimeText, *dateTime);
  return dateTimeText;
}

template <typename ColumnToText>
std::string tabSeparatedLine(const std::vector<DbColumnInfo>& columns, ColumnToText columnToText) {
  std::string line;
  for (const DbColumnInfo& column : columns) {
    if (&column != &columns.front()) line += '\t';
    appendTabSeparatedItem(line, columnToText(column));
  }
  return line;
}

// ---- Batches ----

struct SqlBatch {
  std::string_view text;

  // The number of its first line in the script, counted from 1.
  long line;
};

struct SqlBatches {
  std::vector<SqlBatch> batches{};

  // The number of the first line that begins with the word "go" without being only that word, or 0.
  long unclearLine = 0;
};

constexpr std::string_view whiteSpace = " \t\r\n";
constexpr std::string_view batchEnd = "go";

std::string_view trimmed(std::string_view text) {
  const std::size_t begin = std::min(text.find_first_not_of(whiteSpace), text.size());
  return text.substr(begin, text.find_last_not_of(whiteSpace) + 1 - begin);
}

// Returns the offset of the next line that does not begin within a quoted text or a comment.
std::size_t nextPlainLine(std::string_view script, std::size_t offset) {
  while (offset < script.size() && script[offset] != '\n') {
    const std::size_t next = skipQuoted(script, offset);
    offset = next == offset ? offset + mbcs::charSize(script, offset) : next;
  }
  return std::min(offset + 1, script.size());
}

bool isAnyOf(std::string_view token, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](std::string_view word) { return equalsIgnoringAsciiCase(token, word); });
}

// If the batch begins with a COMMIT or ROLLBACK and has other statements behind it, returns the length of the first. Otherwise returns 0.
// A further word on the same line could be the name of a savepoint, and does not count as a statement.
std::size_t lengthOfLeadingTransactionEnd(std::string_view batch) {
  const std::vector<std::string_view> tokens = tokensOf(batch);
  if (tokens.empty() || !isAnyOf(tokens[0], {"commit", "rollback"})) return 0;

  std::size_t next = tokens.size() > 1 && isAnyOf(tokens[1], {"tran", "transaction", "work"}) ? 2 : 1;
  const bool hasSemicolon = next < tokens.size() && tokens[next] == ";";
  if (hasSemicolon) next++;
  if (next == tokens.size()) return 0;

  const std::size_t end = tokens[next - 1].data() + tokens[next - 1].size() - batch.data();
  const std::string_view gap = batch.substr(end, tokens[next].data() - batch.data() - end);
  return hasSemicolon || gap.find('\n') != std::string_view::npos ? end : 0;
}

SqlBatches splitIntoBatches(std::string_view script) {
  SqlBatches result;
  std::size_t begin = 0;
  long beginLine = 1;
  const auto lineNumberAt = [&](std::size_t offset) { return beginLine + std::ranges::count(script.substr(begin, offset - begin), '\n'); };
  const auto addBatchUpTo = [&](std::size_t end) {
    std::size_t firstWord = script.find_first_not_of(whiteSpace, begin);
    if (firstWord >= end) return;

    // What follows the end of an earlier batch's transaction is a batch of its own, and thus committed or rolled back as a whole.
    while (const std::size_t length = lengthOfLeadingTransactionEnd(script.substr(firstWord, end - firstWord))) {
      result.batches.push_back({script.substr(firstWord, length), lineNumberAt(firstWord)});
      firstWord = script.find_first_not_of(whiteSpace, firstWord + length);
    }
    result.batches.push_back({script.substr(firstWord, end - firstWord), lineNumberAt(firstWord)});
  };

  for (std::size_t line = 0; line < script.size(); line = nextPlainLine(script, line)) {
    const std::size_t end = std::min(script.find('\n', line), script.size());
    const std::string_view text = trimmed(script.substr(line, end - line));
    if (!isKeywordAt(text, 0, batchEnd)) continue;

    if (text.size() > batchEnd.size()) {
      result.unclearLine = lineNumberAt(line);
      return result;
    }
    addBatchUpTo(line);
    beginLine = lineNumberAt(end);
    begin = end;
  }
  addBatchUpTo(script.size());
  return result;
}

bool containsAnyOf(std::string_view batch, std::initializer_list<std::string_view> keywords) {
  return std::ranges::any_of(keywords, [&](std::string_view keyword) {
    return findKeyword(batch, keyword, 0, KeywordScope::includingParentheses) != std::string_view::npos;
  });
}

// Whether the batch has to run in no other transactions than its own. One that only ends them relies on that around the batch.
bool beginsTransactions(std::string_view batch) {
  return containsAnyOf(batch, {"begin tran", "begin transaction", "begin distributed", "set implicit_transactions", "@@trancount"});
}

// Whether the script itself says what happens after a failure in a transaction.
bool setsXactAbort(std::string_view script) { return containsAnyOf(script, {"xact_abort"}); }

}  // namespace

// ---- Results ----

bool queryLines(Transaction& database, const std::string& sql, const LineReceiver& passOn) {
  database.prepare(sql);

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
  return database.returnCode() == dbNoMoreResults || database.returnCode() == dbSuccess;
}

// ---- Scripts ----

bool SqlScript::run(const std::string& script) {
  setsXactAbort_ = setsXactAbort(script);
  const SqlBatches parts = splitIntoBatches(script);
  if (parts.unclearLine > 0) {
    database_.fail(dbFailed, "line " + std::to_string(parts.unclearLine) +
                                 ": a line that begins with the word \"go\" ends a batch and can have nothing else, so nothing was run. "
                                 "Put brackets around a name: [go].");
    return false;
  }

  for (const SqlBatch& batch : parts.batches) {
    if (!isInTransaction_) transactionLine_ = batch.line;
    if (!runBatch(std::string(batch.text))) return failAtLine(batch.line);
  }
  return endsTransaction() || failAtLine(transactionLine_);
}

bool SqlScript::runSingleBatch(const std::string& batch) {
  setsXactAbort_ = setsXactAbort(batch);
  return runBatch(batch) && endsTransaction();
}

bool SqlScript::runBatch(const std::string& batch) {
  // The transaction of this object would be one more than the batch expects, and its ROLLBACK would undo what earlier calls have changed.
  const bool decidesItself = isInTransaction_ || beginsTransactions(batch);
  if (decidesItself && !isInTransaction_ && !database_.commit()) return giveUp();

  // A server on the network goes on after a failure, and a COMMIT would save the transaction without the failed statement.
  const bool needsXactAbort = !setsXactAbort_ && (decidesItself || containsAnyOf(batch, {"commit", "rollback"}));
  if (!setXactAbort(needsXactAbort)) return giveUp();

  if (decidesItself) database_.setAutoCommit(true);
  const bool hasSucceeded = printLines(batch);
  if (decidesItself) database_.setAutoCommit(false);
  if (!hasSucceeded) return giveUp();

  isInTransaction_ = decidesItself && database_.block().openTransactions > 0;
  return isInTransaction_ || database_.commit() || giveUp();
}

// The statement must not begin a transaction, in which the batch could not create a database.
bool SqlScript::setXactAbort(bool on) {
  if (on == isXactAbortOn_) return true;

  database_.setAutoCommit(true);
  const bool hasSucceeded = database_.run(on ? "set xact_abort on" : "set xact_abort off");
  database_.setAutoCommit(false);
  if (hasSucceeded) isXactAbortOn_ = on;
  return hasSucceeded;
}

bool SqlScript::printLines(const std::string& batch) {
  PrintedTexts printed;
  const auto passOnPrinted = [&] {
    bool wantsMore = true;
    for (const std::string& text : printed.take()) wantsMore = passOn_(text) && wantsMore;
    return wantsMore;
  };

  const bool hasSucceeded = queryLines(database_, batch, [&](const std::string& line) { return passOnPrinted() && passOn_(line); });
  passOnPrinted();
  return hasSucceeded;
}

bool SqlScript::endsTransaction() {
  if (!isInTransaction_) {
    setXactAbort(false);
    return true;
  }

  database_.fail(dbFailed, "the transaction that it has begun was never ended by a COMMIT or ROLLBACK.");
  return giveUp();
}

// Rolls back, and keeps the reason for that.
bool SqlScript::giveUp() {
  const int code = database_.returnCode();
  const std::string text = database_.message();
  database_.rollback();
  setXactAbort(false);
  database_.fail(code, text);
  isInTransaction_ = false;
  return false;
}

bool SqlScript::failAtLine(long line) {
  database_.fail(database_.returnCode(), "batch from line " + std::to_string(line) + ": " + database_.message());
  return false;
}

}  // namespace vm
