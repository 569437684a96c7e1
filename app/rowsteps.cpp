// The steps that sort, filter and change the rows in memory.
#include <charconv>
#include <string>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/scriptvalue.h"
#include "app/steps.h"

namespace app {

namespace {

int existingRow(const Session& session, const std::string& text) {
  const int row = parseRowNumber(text);
  const VnParam count = vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0);
  if (row >= 1 && row <= count) return row;
  throw Failure{"there is no row " + text,
                count ? "Rows count from 1 to " + std::to_string(count) + "." : "There are no rows; --retrieve fetches them."};
}

int existingColumn(const Session& session, const std::string& name) {
  const int column = vnGetColumnNumber(session.window(), toCodePage(name).c_str());
  if (column > 0) return column;
  throw Failure{"there is no column '" + name + "'", "The definition lists its columns in \"table(\"."};
}

// On the command line, numbers have a decimal point under all language settings. Returns the text as the user's settings write it, unless
// it is no such number or the column holds no numbers.
std::string toUserNotation(const Session& session, int column, std::string text) {
  const std::string type = session.describe("#" + std::to_string(column) + ".coltype");
  const bool isNumeric = !type.starts_with("char") && !type.starts_with("date") && !type.starts_with("time");
  const std::size_t point = text.rfind('.');

  // A criterion can have a comparison in front of its number.
  const std::string number = text.substr(text.find_last_of("<>= ") + 1);
  if (!isNumeric || point == text.npos || !ScriptValue::parseNumber(number)) return text;

  const std::string example = session.describe("evaluate('string(1.5)', 0)");
  return text.replace(point, 1, example.substr(1, example.size() - 2));
}

void refuseForCrosstab(const Session& session) {
  if (session.describe("vantile.processing") == "4")
    throw Failure{"the rows of a crosstab are computed, so none can be inserted or deleted", "Change the table that it reads."};
}

VnParam sendText(const Session& session, VnMessage message, const std::string& text) {
  return vnSendMessage(session.window(), message, 0, reinterpret_cast<VnParam>(toCodePage(text).c_str()));
}

// A saved report retrieves a nested one that the step brings into view, or to which it passes other arguments.
void lendConnectionToNestedReports(Session& session) {
  if (session.describe("vantile.nested") == "yes") session.lendConnection();
}

}  // namespace

int parseRowNumber(const std::string& text) {
  const char* const end = text.data() + text.size();
  int number = 0;
  const auto result = std::from_chars(text.data(), end, number);
  if (result.ec != std::errc() || result.ptr != end || number < 0)
    throw Failure{"'" + text + "' is not the number of a row", "Rows count from 1."};
  return number;
}

void sortRows(Session& session, Words words) {
  lendConnectionToNestedReports(session);
  if (sendText(session, VNM_SETSORT, words[0]) == VNE_FAILED)
    throw Failure{"'" + words[0] + "' is not a valid sort order", "Write expressions, each followed by A or D: \"city A, amount D\""};
  vnSendMessage(session.window(), VNM_SORT, 0, 0);
  vnGroupCalc(session.window());
}

void filterRows(Session& session, Words words) {
  lendConnectionToNestedReports(session);
  if (sendText(session, VNM_SETFILTER, words[0]) == VNE_FAILED)
    throw Failure{"'" + words[0] + "' is not a condition",
                  "Write a condition that the remaining rows must meet: \"amount > 1000 and city = 'Wien'\""};
  vnSendMessage(session.window(), VNM_FILTER, 0, 0);
}

void setItem(Session& session, Words words) {
  const int row = existingRow(session, words[0]);
  const int column = existingColumn(session, words[1]);
  const std::string value = toCodePage(toUserNotation(session, column, words[2]));
  lendConnectionToNestedReports(session);
  if (vnSetItemText(session.window(), row, column, value.empty() ? nullptr : value.c_str()) != VN_DONE)
    throw Failure{"'" + words[2] + "' does not fit into " + words[1], "Check the column's type, length and validation rule."};
}

void insertRow(Session& session, Words words) {
  refuseForCrosstab(session);
  constexpr int atEnd = 0;
  const int before = parseRowNumber(words[0]) == atEnd ? atEnd : existingRow(session, words[0]);
  session.lendConnection();
  session.mayHaveRows = true;
  if (vnSendMessage(session.window(), VNM_INSERTROW, 0, before) < 1)
    throw Failure{"no row can be inserted", "The definition needs a \"table(\" with columns."};
}

void deleteRow(Session& session, Words words) {
  refuseForCrosstab(session);
  lendConnectionToNestedReports(session);
  vnSendMessage(session.window(), VNM_DELETEROW, 0, existingRow(session, words[0]));
}

}  // namespace app
