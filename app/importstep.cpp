// The step --import, which appends the rows of a text file or a dBase file.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <optional>
#include <sstream>
#include <string>
#include <utility>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "app/steps.h"

namespace app {

namespace {

// Returns the content of a text file in the active code page. The file has that already, or UTF-8 as --rows writes it. Returns nullopt for
// any other file.
std::optional<std::string> readTextFile(const std::string& file) {
  if (lowerCaseExtension(file) != ".txt") return std::nullopt;

  std::ifstream stream(file, std::ios::binary);
  std::ostringstream contents;
  contents << stream.rdbuf();
  std::string text = std::move(contents).str();
  if (text.empty() || text.find('\0') != text.npos) return std::nullopt;
  if (!isMeantAsUtf8(text)) return text;

  return convertLines(textOfFile(text), rowsToCodePage);
}

// Rejects the first item that does not fit, without any question to the user, and remembers which one it was.
class RefusedItemWatcher {
 public:
  RefusedItemWatcher(VnWindow window, int firstRow)
      : window_(window), firstRow_(std::max(firstRow, 1)), oldRowCount_(vnSendMessage(window, VNM_ROWCOUNT, 0, 0)) {
    setNotificationListener([this](int notice) {
      if (notice == VNN_ITEMERROR) onItemError();
    });
  }
  ~RefusedItemWatcher() { setNotificationListener({}); }
  RefusedItemWatcher(const RefusedItemWatcher&) = delete;

  const std::string& description() const { return description_; }

  // The number in the file of the row behind those that have been imported so far.
  VnParam nextRow() const { return firstRow_ + vnSendMessage(window_, VNM_ROWCOUNT, 0, 0) - oldRowCount_; }

 private:
  void onItemError() {
    enum { rowArgument, columnArgument, textArgument };
    description_ = "row " + std::to_string(firstRow_ - 1 + vnGetEventArg(window_, rowArgument) - oldRowCount_) + ": '" +
                   toUtf8(vnGetEventText(window_, textArgument)) + "' does not fit into " + toUtf8(vnGetEventText(window_, columnArgument));
    vnSetRC(window_, VNR_ERROR_NOMESSAGE);
  }

  const VnWindow window_;
  const int firstRow_;
  const VnParam oldRowCount_;
  std::string description_;
};

// The database numbers the rows of an identity column anew, whatever the file says.
void reportNewNumbers(const Session& session, VnParam importedCount) {
  const VnParam rowCount = vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0);
  const auto hasNumber = [&](int column) {
    for (VnParam row = rowCount - importedCount + 1; row <= rowCount; row++)
      if (vnGetItemLength(session.window(), int(row), column, VNB_PRIMARY, /*original=*/0) > 0) return true;
    return false;
  };
  const int count = std::atoi(session.describe("vantile.column.count").c_str());
  for (int column = 1; column <= count; column++) {
    const std::string number = "#" + std::to_string(column);
    if (session.describe(number + ".identity") != "yes" || !hasNumber(column)) continue;
    std::fprintf(
        stderr,
        "The database will number the imported rows anew in column %s. Other tables that use the numbers of the file must change too.\n",
        session.describe(number + ".name").c_str());
  }
}

void reportMemos(const std::string& file) {
  constexpr int dbaseWithMemos = 0x83;
  if (std::ifstream(file, std::ios::binary).get() != dbaseWithMemos) return;
  std::fputs("The memo fields are empty in the imported rows, because their texts are in another file, which is not read.\n", stderr);
}

struct ImportFailure {
  VnImportError error;
  const char* reason;
  const char* advice;
};
constexpr ImportFailure importFailures[] = {
    {VNIE_BADCOLUMNS, "no row can be imported", "The definition needs a \"table(\" with columns."},
    {VNIE_CANNOTOPEN, "the file cannot be read", "Check its name, and that you may read it."},
    {VNIE_DAMAGED, "the file is damaged, in UTF-16, or has letters that the code page lacks",
     "Get another copy of the file, convert a text to UTF-8, or replace these letters."},
    {VNIE_BADEXTENSION, "only .txt and .dbf files can be imported", "Save the rows as tab-separated text or as dBase III."},
    {VNIE_BADVERSION, "the file is not one of dBase II or III", "Have the program that wrote it save it as dBase III."},
};

}  // namespace

// A file without rows is no failure.
void importFile(Session& session, Words words) {
  session.mayHaveRows = true;
  const std::optional<std::string> text = readTextFile(words[0]);
  const std::string file = text ? "" : toFileName(words[0]);
  VnImportRequest request{};
  request.kind = text ? VNIMPORT_STRING : VNIMPORT_FILE;
  request.source = text ? text->c_str() : file.c_str();
  request.firstRow = session.firstImportedRow;

  session.lendConnection();
  const RefusedItemWatcher refusedItem(session.window(), session.firstImportedRow);
  const bool mayPrompt = session.describe("vantile.nouserprompt") == "no";
  vnModify(session.window(), "vantile.nouserprompt=yes");
  const VnParam result = vnSendMessage(session.window(), VNM_IMPORT, 0, reinterpret_cast<VnParam>(&request));
  if (mayPrompt) vnModify(session.window(), "vantile.nouserprompt=no");

  if (result == VNIE_REFUSED) throw Failure{refusedItem.description(), "Check the column's type, length and validation rule."};
  const std::string row = result == VNIE_DAMAGED ? "row " + std::to_string(refusedItem.nextRow()) + ": " : "";
  if (result == VNIE_DAMAGED && text)
    throw Failure{row + "a quote is not closed where its item ends", "Put the whole item in quotes, and double each quote inside it."};
  const auto failure = std::ranges::find(importFailures, result, &ImportFailure::error);
  if (failure != std::end(importFailures)) throw Failure{row + failure->reason, failure->advice};

  // Only a crosstab takes no row of a file that has some.
  if (result == 0) throw Failure{"the rows of a crosstab are computed, so none can be added", "Import them into the table that it reads."};
  if (result > 0) reportNewNumbers(session, result);
  if (result > 0 && !text) reportMemos(words[0]);
}

}  // namespace app
