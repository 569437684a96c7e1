// Rows are put in order, changed and written down.
#include <climits>
#include <cstdio>
#include <filesystem>

#include "app/notifications.h"
#include "app/steps.h"

namespace app {

namespace {

int numberOf(const std::string& text) {
  char* end = nullptr;
  const long number = strtol(text.c_str(), &end, 10);
  if (text.empty() || *end || number < 0 || number > INT_MAX)
    throw Failure{"'" + text + "' is not the number of a row", "Rows count from 1."};
  return int(number);
}

int existingRow(const Session& session, const std::string& text) {
  const int row = numberOf(text);
  const auto count = long(vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0));
  if (row >= 1 && row <= count) return row;
  throw Failure{"there is no row " + text,
                count ? "Rows count from 1 to " + std::to_string(count) + "." : "No rows are there; --retrieve gets them."};
}

int columnOf(const Session& session, const std::string& name) {
  const int column = vnGetColumnNumber(session.window(), fromUtf8(name).c_str());
  if (column > 0) return column;
  throw Failure{"there is no column '" + name + "'", "The definition lists its columns in \"table(\"."};
}

VnParam sendText(const Session& session, unsigned message, const std::string& text) {
  return vnSendMessage(session.window(), message, 0, reinterpret_cast<VnParam>(fromUtf8(text).c_str()));
}

std::string withPlainLineEnds(std::string text) {
  std::erase(text, '\r');
  return text.empty() ? text : text + '\n';
}

}  // namespace

void sortRows(Session& session, Words words) {
  if (sendText(session, VNM_SETSORT, words[0]) < 0)
    throw Failure{"'" + words[0] + "' does not say how to sort", "Write expressions with A or D behind them: \"city A, amount D\""};
  vnSendMessage(session.window(), VNM_SORT, 0, 0);
  vnGroupCalc(session.window());
}

void filterRows(Session& session, Words words) {
  if (sendText(session, VNM_SETFILTER, words[0]) < 0)
    throw Failure{"'" + words[0] + "' is not a condition",
                  "Write what shall hold for the rows that stay: \"amount > 1000 and city = 'Wien'\""};
  vnSendMessage(session.window(), VNM_FILTER, 0, 0);
}

void setItem(Session& session, Words words) {
  const int row = existingRow(session, words[0]), column = columnOf(session, words[1]);
  const std::string value = fromUtf8(words[2]);
  if (vnSetItemText(session.window(), row, column, value.empty() ? nullptr : value.c_str()) != 1)
    throw Failure{"'" + words[2] + "' does not fit into " + words[1], "The definition says what the column takes."};
}

void insertRow(Session& session, Words words) {
  const int before = numberOf(words[0]);
  vnSendMessage(session.window(), VNM_INSERTROW, 0, before ? existingRow(session, words[0]) : 0);
}

void deleteRow(Session& session, Words words) { vnSendMessage(session.window(), VNM_DELETEROW, 0, existingRow(session, words[0])); }

void writeRows(Session& session, Words words) {
  const std::string text = withPlainLineEnds(session.describe("vantile.data"));
  if (words[0] == "-") {
    fwrite(text.data(), 1, text.size(), stdout);
    return;
  }
  const std::string unfinished = words[0] + ".new";  // a file that is there stays until the new one is complete
  FILE* const file = fopen(unfinished.c_str(), "wb");
  bool isWritten = file && fwrite(text.data(), 1, text.size(), file) == text.size();
  if (file) isWritten = fclose(file) == 0 && isWritten;
  std::error_code failed;
  if (isWritten) std::filesystem::rename(unfinished, words[0], failed);
  if (isWritten && !failed) return;
  std::filesystem::remove(unfinished, failed);
  throw Failure{"the file " + words[0] + " could not be written",
                "Check that its folder is there and has room, and that you may write in it."};
}

}  // namespace app
