// The steps that write files: --rows, --html, --paint, --print and --save.
#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <iterator>
#include <string>
#include <string_view>
#include <system_error>

#include "app/definitionfile.h"
#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "app/steps.h"

namespace app {

namespace {

constexpr const char* checkFile =
    "Check that its folder exists and has free space, that you may write in it, and that it is an ordinary file.";

// Ends each row of tab-separated text with LF instead of CR LF. A value that contains a tab or a line break is enclosed in double quotes,
// in which a quote is doubled; such values stay as they are.
std::string withUnixLineEnds(const std::string& rows) {
  std::string text;
  bool isQuotedValue = false;
  bool isInsideQuotes = false;
  bool isStartOfValue = true;
  for (const char character : rows) {
    if (isStartOfValue) isQuotedValue = character == '"';
    if (isQuotedValue && character == '"') isInsideQuotes = !isInsideQuotes;
    isStartOfValue = !isInsideQuotes && (character == '\t' || character == '\n');
    if (isInsideQuotes || character != '\r') text += character;
  }
  return text + '\n';
}

// Says what lies beyond the edge of the paper. The result is empty if everything has space there.
std::string exceedPageMessage(const Session& session) {
  char* const message = vnGetExceedPageMessage(session.window());
  const std::string text = message ? toUtf8(message) : "";
  vnStgFree(session.window(), message);
  return text;
}

// A job that has not begun lacked rows, space for them, or a printer. If its file cannot be written, it ends later. A letter also fails if
// it has left out what lies beyond the edge of the paper.
Failure printFailure(const Session& session, const std::string& file, bool hasBegun) {
  constexpr const char* addPrinter = "There is no printer: the section [devices] of your win.ini removes them all. Delete \"PDF=\" there.";

  const std::string problem = exceedPageMessage(session);
  const std::string databaseError = takeDatabaseError();
  if (!databaseError.empty()) return {file + " could not be printed", databaseError};
  if (hasBegun && !problem.empty()) return {file + " is incomplete", problem};
  return {file + " could not be printed", !problem.empty() ? problem : hasBegun ? checkFile : addPrinter};
}

// Nested reports are retrieved while they are drawn if an item has changed one of their arguments.
void requireNestedReports() {
  requireConnection();
  const std::string error = takeDatabaseError();
  if (!error.empty()) throw Failure{"the result is incomplete: " + error, checkSelect};
  requireAllParts();
}

// Saving the rows to a temporary storage loads the nested reports that nobody has needed yet. If one fails, no file has been replaced.
void loadNestedReports(const Session& session) {
  if (session.describe("vantile.nested") != "yes") return;

  VnStorage* storage = nullptr;
  KQStgCreateDocfile(/*file=*/nullptr, 0, 0, &storage);
  vnSaveDataStorage(storage, session.window());
  KQStgRelease(storage);
  requireNestedReports();
}

// `type` is a VnSaveType, which is negative for column headings.
template <int type>
bool saveWithType(Session& session, const std::string& file) {
  return vnSendMessage(session.window(), VNM_SAVEAS, type, reinterpret_cast<VnParam>(toFileName(file).c_str())) >= 0;
}

template <int type>
bool saveReport(Session& session, const std::string& file) {
  loadNestedReports(session);
  return saveWithType<type>(session, file);
}

// The file "-" is the standard output.
void writeText(const std::string& file, const std::string& text) {
  if (file == "-") {
    std::fwrite(text.data(), 1, text.size(), stdout);
  } else if (!vmWriteFile(toFileName(file).c_str(), text.data(), text.size())) {
    throw Failure{"the file " + file + " could not be written", checkFile};
  }
}

bool saveImage(Session& session, const std::string& file) {
  const LibraryEntry entry = libraryEntryOf(file);
  return vnSaveWindow(session.window(), entry.library.c_str(), entry.name.c_str()) == VN_DONE;
}

struct FileFormat {
  std::string_view extension;
  bool (*save)(Session& session, const std::string& file);
};

// Text has no headings, so that --import reads it back.
constexpr FileFormat fileFormats[] = {
    {".txt", saveWithType<VNSAVE_TEXT>},      {".csv", saveWithType<-VNSAVE_CSV>},       {".xls", saveWithType<-VNSAVE_EXCEL5>},
    {".slk", saveWithType<-VNSAVE_SYLK>},     {".wks", saveWithType<-VNSAVE_WKS>},       {".wk1", saveWithType<-VNSAVE_WK1>},
    {".dif", saveWithType<-VNSAVE_DIF>},      {".dbf", saveWithType<VNSAVE_DBASE3>},     {".sql", saveWithType<-VNSAVE_SQL>},
    {".hvr", saveReport<VNSAVE_REPORT>},      {".wmf", saveReport<VNSAVE_METAFILE>},     {".vno", saveImage},
    {".htm", saveWithType<VNSAVE_HTMLTABLE>}, {".html", saveWithType<VNSAVE_HTMLTABLE>},
};

const FileFormat& formatOf(const std::string& file) {
  const std::string extension = lowerCaseExtension(file);
  const auto format = std::ranges::find(fileFormats, std::string_view(extension), &FileFormat::extension);
  if (format != std::end(fileFormats)) return *format;

  std::string known;
  for (const FileFormat& other : fileFormats) known.append(" ").append(other.extension);
  throw Failure{"the name of the file does not tell its format", "End it with one of these:" + known};
}

// The library reports only that a save has failed. `error`, the errno that it has left, counts only if it can come from writing.
std::string causeOfFailedSave(const std::filesystem::path& file, int error) {
  std::error_code ignored;
  if (file.has_parent_path() && !std::filesystem::exists(file.parent_path(), ignored)) return ": its folder does not exist";
  if (std::filesystem::is_directory(file, ignored)) return ": it is a folder";

  constexpr int writeErrors[] = {ENOSPC, EDQUOT, EFBIG, EACCES, EPERM, EROFS, EIO};
  return std::ranges::count(writeErrors, error) > 0 ? std::string(": ") + std::strerror(error) : "";
}

// Without --retrieve a file would get headings and no rows, in place of the rows that it may have had.
void requireRows(const Session& session) {
  const bool isEmpty = vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0) == 0;
  if (isEmpty && !session.mayHaveRows && !session.isSavedReport() && hasSource(session))
    throw Failure{"there are no rows yet", "Put --retrieve before this step."};
}

// A file without the text of the letter would replace a good one.
void requireText(const Session& session) {
  const std::string problem = session.unreadDocument();
  if (!problem.empty()) throw Failure{"the letter is incomplete", problem};
}

// Copies a file to the first free name of letter.vn.old, letter.vn.old2 and so on.
void keepAsOldFile(const std::string& file) {
  std::error_code error;
  if (!std::filesystem::exists(file, error)) return;

  std::string copy = file + ".old";
  for (int number = 2; std::filesystem::exists(copy, error); number++) copy = file + ".old" + std::to_string(number);
  if (std::filesystem::copy_file(file, copy, error)) return;

  std::error_code ignored;
  std::filesystem::remove(copy, ignored);
  throw Failure{"the file as it was could not be kept as " + copy + ": " + error.message(), checkFile};
}

}  // namespace

std::string lowerCaseExtension(const std::string& file) {
  std::string extension = std::filesystem::path(file).extension().string();
  for (char& character : extension) character = char(std::tolower(static_cast<unsigned char>(character)));
  return extension;
}

void writeRows(Session& session, Words words) {
  requireRows(session);
  const bool hasRows = vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0) > 0;
  writeText(words[0], hasRows ? withUnixLineEnds(session.describe("vantile.data")) : "");
}

void writeHtml(Session& session, Words words) {
  requireRows(session);
  const std::string encoding = "<META CHARSET=\"UTF-8\">\r\n";
  writeText(words[0], encoding + session.describe("vantile.data.html"));
}

void paint(Session& session, Words words) {
  loadNestedReports(session);
  if (!vmSavePicture(session.window(), toFileName(words[0]).c_str()))
    throw Failure{"the picture " + words[0] + " could not be written", checkFile};
  requireNestedReports();
}

void print(Session& session, Words words) {
  // The print settings take this as no name, and choose one.
  if (words[0].empty()) throw Failure{"the name of the file is empty", "Write the name of a PDF file."};

  requireRows(session);
  loadNestedReports(session);
  const std::string setFileName = toCodePage("vantile.print.filename=" + quoteForModify(toUtf8(toFileName(words[0]).c_str())));
  constexpr VnParam withoutDialogs = 1;

  bool isEmpty = false;
  bool hasBegun = false;
  setNotificationListener([&](int notice) {
    // A letter whose file cannot be opened notifies only the end of the job.
    if (notice == VNN_PRINTSTART || notice == VNN_PRINTEND) hasBegun = true;
    if (notice == VNN_PRINTEND) isEmpty = vnGetEventArg(session.window(), 0) == 0;
  });
  const bool isPrinted =
      vnModify(session.window(), setFileName.c_str()) == 0 && vnSendMessage(session.window(), VNM_PRINT, withoutDialogs, 0) == VN_OK;
  setNotificationListener({});

  if (!isPrinted) throw printFailure(session, words[0], hasBegun);
  if (isEmpty) throw Failure{"no page was printed", "print.page.range and print.page.rangeinclude leave out all pages."};
  requireNestedReports();
  if (const std::string problem = exceedPageMessage(session); !problem.empty())
    std::fprintf(stderr, "kqrun: --print %s: %s\n", words[0].c_str(), problem.c_str());
}

void save(Session& session, Words words) {
  const std::string& file = words[0];
  const FileFormat& format = formatOf(file);
  if (format.extension != ".vno") requireRows(session);
  if (format.extension == ".vno" || format.extension == ".hvr") requireText(session);
  if (format.extension == ".wmf" && session.isLetter())
    throw Failure{"letters have no picture", "Write --print and the name of a PDF file instead."};

  errno = 0;
  if (format.save(session, file)) return requireNestedReports();

  const int error = errno;
  const std::string cause = causeOfFailedSave(file, error);
  const bool isEmptyCrosstab = session.describe("vantile.processing") == "4" && vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0) == 0;
  if (cause.empty() && isEmptyCrosstab && format.extension == ".hvr")
    throw Failure{"the crosstab has no result that could be saved",
                  "Write --retrieve before this step. If that fails, the SELECT does not fit the crosstab."};

  const std::string checkLimits = cause.empty() ? " The rows may also exceed a limit of the format; docs/exchange.md lists them." : "";
  throw Failure{"the file " + file + " could not be written" + cause, checkFile + checkLimits};
}

void saveLetter(Session& session) {
  const std::string& file = session.file();
  const std::string extension = lowerCaseExtension(file);
  if (extension == ".vno" || extension == ".hvr") return save(session, Words(&file, 1));

  requireText(session);
  std::string syntax = session.describe("vantile.syntax") + "\n";
  std::erase(syntax, '\r');
  if (!session.dataStatement().empty()) syntax += session.dataStatement() + "\n";

  // The text that replaces the file lacks its comments, and properties such as message.title.
  keepAsOldFile(file);
  writeText(file, syntax);
}

void flushOutput() {
  if (std::fflush(stdout) == 0 && !std::ferror(stdout)) return;
  throw Failure{std::string("the output could not be written: ") + std::strerror(errno),
                "The step itself is done. Check where the output goes."};
}

}  // namespace app
