// The step --import, which appends the rows of a text file or a dBase file.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <optional>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "app/steps.h"

namespace app {

namespace {

bool isInCodePage(const char* utf8) {
  try {
    rowsToCodePage(utf8);
    return true;
  } catch (const Failure&) {
    return false;
  }
}

// Returns the number of the first row with a text that cannot be converted to the active code page. Where a byte order mark begins the
// file, the reader converts the items itself, and stops in front of such a row.
long rowThatCannotBeConverted(const std::string& file, bool hasByteOrderMark) {
  const std::string name = toFileName(file);
  VnImportSource source{.source = name.c_str(), .firstRow = 1, .item = nullptr, .state = nullptr};
  long row = 1;
  if (txt_import_begin(&source) != VN_OK) return row;

  do {
    while (txt_import_get_item(&source) == VN_OK && (hasByteOrderMark || isInCodePage(source.item))) continue;
    if (source.item) break;
    row++;
  } while (txt_import_next_row(&source) == VN_OK);
  txt_import_end(&source);
  return row;
}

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

  try {
    return rowsToCodePage(textOfFile(text));
  } catch (const Failure& failure) {
    const long row = rowThatCannotBeConverted(file, text.starts_with(byteOrderMark));
    throw Failure{"row " + std::to_string(row) + ": " + failure.reason, failure.advice};
  }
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

// Reads the items of a file of one kind.
struct FileReader {
  int (*begin)(VnImportSource*);
  int (*nextItem)(VnImportSource*);
  int (*nextRow)(VnImportSource*);
  int (*end)(VnImportSource*);
};
constexpr FileReader textReader = {txt_import_begin, txt_import_get_item, txt_import_next_row, txt_import_end};
constexpr FileReader dbaseReader = {dbf_import_begin, dbf_import_get_item, dbf_import_next_row, dbf_import_end};

constexpr int mostFieldsOfDbase = 255;

// Finds the first item of a file for which `matches(number, text)` returns true. Returns the number of its row, or 0 if there is none.
template <class Condition>
long findItem(const std::string& file, const FileReader& reader, int lastItem, Condition matches) {
  const std::string name = toFileName(file);
  VnImportSource source{.source = name.c_str(), .firstRow = 1, .item = nullptr, .state = nullptr};
  if (reader.begin(&source) != VN_OK) return 0;

  long row = 0;
  bool isFound = false;
  do {
    row++;
    for (int item = 1; !isFound && item <= lastItem && reader.nextItem(&source) == VN_OK; item++) isFound = matches(item, source.item);
  } while (!isFound && reader.nextRow(&source) == VN_OK);
  reader.end(&source);
  return isFound ? row : 0;
}

// The items behind the last column are left out. They may be there because a tab inside a text has not been put in quotes.
void reportSurplusItems(const Session& session, const std::string& file, const FileReader& reader) {
  const int columnCount = std::atoi(session.describe("vantile.column.count").c_str());

  // The reader of dBase files goes on with empty items behind the last one.
  const int lastItem = columnCount + mostFieldsOfDbase;
  const long row = findItem(file, reader, lastItem, [&](int number, const char* text) { return number > columnCount && *text; });
  if (row > 0) std::fprintf(stderr, "Row %ld has more items than there are columns. The last ones were left out.\n", row);
}

// The texts of an old program can have letters of another code page, which only a person notices. Those that stand in the file as they were
// imported have not been converted.
void reportUnnamedCodePage(const std::string& file) {
  constexpr char dbase2 = 2;
  constexpr std::size_t codePageOffset = 29;
  std::ifstream stream(file, std::ios::binary);
  const std::string bytes{std::istreambuf_iterator<char>(stream), {}};
  if (bytes.size() <= codePageOffset || (bytes[0] != dbase2 && bytes[codePageOffset] != 0)) return;

  std::string example;
  const long row = findItem(file, dbaseReader, mostFieldsOfDbase, [&](int, const char* text) {
    example = text;
    const bool hasLetters = std::ranges::any_of(example, [](char byte) { return static_cast<unsigned char>(byte) >= 0x80; });
    return hasLetters && bytes.find(example) != bytes.npos;
  });
  if (row == 0) return;
  std::fprintf(stderr,
               "The file does not name its code page, so its texts were read in yours, which is 1252 unless win.ini has another iCodePage. "
               "Check the letters, as in row %ld: '%s'.\n",
               row, toUtf8(example.c_str()).c_str());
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
  if (result > 0 && !text) reportUnnamedCodePage(words[0]);
  if (result > 0) reportSurplusItems(session, words[0], lowerCaseExtension(words[0]) == ".dbf" ? dbaseReader : textReader);
}

}  // namespace app
