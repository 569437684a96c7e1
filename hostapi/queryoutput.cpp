#include "hostapi/queryoutput.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "hostapi/database/printedtexts.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "hostapi/writers/tableformat.h"

namespace vm {
namespace {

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

// Does the same as queryLines, and passes on the printed texts as well.
bool printLines(Transaction& database, const std::string& sql, const LineReceiver& passOn) {
  PrintedTexts printed;
  const auto passOnPrinted = [&] {
    bool wantsMore = true;
    for (const std::string& text : printed.take()) wantsMore = passOn(text) && wantsMore;
    return wantsMore;
  };

  const bool hasSucceeded = queryLines(database, sql, [&](const std::string& line) { return passOnPrinted() && passOn(line); });
  passOnPrinted();
  return hasSucceeded;
}

// A batch runs within a transaction. Another one that it leaves open would let a ROLLBACK of the next batch undo nothing of this one.
bool endsItsTransactions(Transaction& database) {
  // A batch that creates a database runs without one, and may have begun its own.
  database.adoptOpenTransaction();
  if (database.block().openTransactions <= 1) return true;

  database.fail(dbFailed, "the transaction that it has begun was never ended by a COMMIT or ROLLBACK.");
  return false;
}

}  // namespace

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

bool runBatch(Transaction& database, const std::string& sql, const LineReceiver& passOn) {
  if (printLines(database, sql, passOn) && endsItsTransactions(database) && database.commit()) return true;

  const int code = database.returnCode();
  const std::string text = database.message();
  database.rollback();
  database.fail(code, text);
  return false;
}

}  // namespace vm
