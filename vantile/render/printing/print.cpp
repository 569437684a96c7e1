#include "vantile/render/printing/print.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "hostapi/pagerange.h"
#include "hostapi/printersetup.h"
#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/window/input.h"
#include "platform/window/typeahead.h"
#include "vantile/children/nestedloader.h"
#include "vantile/record/messages.h"
#include "vantile/render/layout/loadreports.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/printing/sheets.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

// The resources of the dialog that displays the progress.
constexpr int progressDialogId = 6;
constexpr int progressTextId = 133;

constexpr std::size_t maxDocumentNameLength = 31;

class Job {
 public:
  enum class Status { ok, cancelled, failed };

  Job(VnInstance& vantile, PrinterDc& document);

  Status status() const { return status_; }
  void cancel() { status_ = Status::cancelled; }

  bool hasSpaceForRows() const { return sheets_.hasSpaceForRows(); }

  void openProgressDialog(const Printer& printer);

  // Starts the document, prints all pages and ends it.
  void printDocument();

  void printAllPages();

 private:
  int pageCount() const { return sheets_.pageCount(); }
  void printCopy(int copy);
  void showProgress(int page, int copy);
  void printSheet(Sheet sheet);

  VnInstance& vantile_;
  PrinterDc& dc_;
  const Sheets sheets_;
  const PageRange range_;
  const int copyCount_;

  // The errors of nested reports before the job. Any further one ends it.
  const long formerErrors_;

  int printedSheets_ = 0;
  Status status_ = Status::ok;
  Dialog progressDialog_;
};

Job::Job(VnInstance& vantile, PrinterDc& document)
    : vantile_(vantile),
      dc_(document),
      sheets_(vantile, document.device(), Target::paper),
      range_(vantile.print.pageRange, vantile.print.pageRangeInclude),
      copyCount_(std::max(vantile.print.copies, 1)),
      formerErrors_(nestedErrorCount(vantile)) {}

Param progressDialogProc(Dialog dialog, unsigned message, Param wParam, Param) {
  if (message == WM_INITDIALOG) {
    // The text of the resource only says how wide the dialog has to be.
    dialog.setDlgItemText(progressTextId, "");
    return 1;
  }
  if (message != WM_COMMAND || loWord(wParam) != IDCANCEL) return 0;

  dialog.parameter<Job>().cancel();
  dialog.destroyWindow();
  return 1;
}

void Job::openProgressDialog(const Printer& printer) {
  const DialogTemplate dialogTemplate(*Library::loadLibrary("kqvne80"), progressDialogId);

  // The dialog takes the focus and later gives it back, and the owner is notified of both.
  callForeign(vantile_, [&] { progressDialog_ = createDialog(dialogTemplate, windowOf(vantile_), progressDialogProc, param(this)); });
  progressDialog_.setWindowText(message(Message::printJob, {printer.device, printer.port}));
}

void Job::showProgress(int page, int copy) {
  if (!progressDialog_.isWindow()) return;

  const bool countsCopies = copyCount_ > 1 && vantile_.print.collate;
  const std::string text =
      countsCopies ? message(Message::preparingCopy, {page, pageCount(), copy}) : message(Message::preparingPage, {page, pageCount()});
  progressDialog_.setDlgItemText(progressTextId, text);
}

void Job::printDocument() {
  const std::string name = vantile_.print.documentName.substr(0, maxDocumentNameLength);
  if (dc_.startDoc(name.empty() ? "Vantile" : name) <= 0) status_ = Status::failed;

  printAllPages();

  if (status_ != Status::ok) {
    dc_.abortDoc();
  } else if (dc_.endDoc() <= 0) {
    status_ = Status::failed;
  }
  if (progressDialog_.isWindow()) callForeign(vantile_, [&] { progressDialog_.destroyWindow(); });
}

void Job::printAllPages() {
  notify(vantile_, printStart, pageCount());

  // Copies that are not collated are made by the printer, so only the last is printed here.
  const int passes = vantile_.print.collate ? copyCount_ : 1;
  for (int remaining = passes - 1; remaining >= 0 && status_ == Status::ok; remaining--) printCopy(copyCount_ - remaining);

  notify(vantile_, printEnd, printedSheets_);
}

// The owner may change the rows during the job, so the pages are counted again before each page.
void Job::printCopy(int copy) {
  for (int page = 1; status_ == Status::ok && page <= pageCount(); page++) {
    if (!range_.contains(page)) continue;
    const bool ownerSkipsPage = notify(vantile_, printPage, page, copy) != 0;
    if (ownerSkipsPage) continue;

    showProgress(page, copy);

    // Without a dialog, the keyboard would belong to another window meanwhile, and what the user types on would be stored there.
    const bool keysMustWait = !progressDialog_.isWindow();
    const bool applicationQuits = !callForeign(vantile_, [&] { return pumpMessagesExceptKeys([&] { return keysMustWait; }); });
    if (applicationQuits) cancel();
    loadNestedReports(vantile_, sheets_.target());
    if (nestedErrorCount(vantile_) != formerErrors_ || !fetchRemainingRows(vantile_)) status_ = Status::cancelled;

    for (int strip = 0; strip < sheets_.stripCount() && status_ == Status::ok; strip++) printSheet({page - 1, strip});
  }
}

void Job::printSheet(Sheet sheet) {
  if (sheet.page >= pageCount()) return;

  dc_.startPage();
  sheets_.paint(dc_, sheet, Rect{0, 0, dc_.device().horzRes, dc_.device().vertRes});
  if (dc_.endPage() < 0) {
    status_ = Status::failed;
  } else {
    printedSheets_++;
  }
}

// The reference is weak, so that the job counts as ended even if an exception has left it.
struct RunningJob {
  std::weak_ptr<Job> job;
};

std::shared_ptr<Job> runningJobOf(const VnInstance& vantile) {
  const auto* running = vantile.state.find<RunningJob>();
  return running ? running->job.lock() : nullptr;
}

// Calls `print` on the job while the Vantile's window is disabled. The job has ended by the time `previousFocus` gets the focus back.
Job::Status runJob(VnInstance& vantile, std::shared_ptr<Job> job, void (Job::*print)(), Window previousFocus) {
  vantile.state.get<RunningJob>().job = job;
  const Window window = windowOf(vantile);
  const bool wasDisabled = window.isWindow() && callForeign(vantile, [&] { return window.enableWindow(false); });

  ((*job).*print)();
  const Job::Status status = job->status();
  job.reset();

  callForeign(vantile, [&] {
    if (!wasDisabled && window.isWindow()) window.enableWindow(true);
    if (previousFocus.isWindow()) previousFocus.setFocus();
  });
  return status;
}

int reportPrintFailure(VnInstance& vantile, PrintDialogs dialogs, const std::string& text) {
  if (dialogs == PrintDialogs::shown) showMessageBox(vantile, text);
  return VNE_FAILED;
}

}  // namespace

std::optional<DevMode> settingsForJob(VnInstance& vantile, const Printer& printer, PrintDialogs dialogs) {
  constexpr int askedOrientation = 3;
  const DevMode mode = paperSettings(vantile);
  const bool prompts = vantile.print.prompt || vantile.print.orientation == askedOrientation;
  if (prompts && mayShowMessageBox(vantile)) {
    return callForeign(vantile, [&] { return askForJobSettings(windowOf(vantile), printer, mode); });
  }

  const std::optional<std::string> error = paperSizeError(printer, mode);
  if (!error) return mode;
  reportPrintFailure(vantile, dialogs, *error);
  return std::nullopt;
}

bool isPrinting(const VnInstance& vantile) { return runningJobOf(vantile) != nullptr; }

int cancelPrint(VnInstance& vantile) {
  const std::shared_ptr<Job> job = runningJobOf(vantile);
  if (!job) return VNE_FAILED;

  job->cancel();
  return VN_DONE;
}

int printJob(VnInstance& vantile, PrintDialogs dialogs) {
  // While a progress dialog is open, no Vantile of the process can start another job.
  static std::weak_ptr<Job> jobWithDialog;
  if (isPrinting(vantile) || !jobWithDialog.expired()) return VNE_FAILED;

  const std::optional<Printer> printer = printerOf(vantile);
  if (!printer) return reportPrintFailure(vantile, dialogs, message(Message::noPrinter));

  const std::optional<DevMode> settings = settingsForJob(vantile, *printer, dialogs);
  if (!settings) return VNE_FAILED;

  const std::unique_ptr<PrinterDc> document = printer->createDC(*settings);
  if (!loadNestedReports(vantile, paperTarget(vantile, document->device())) || !fetchRemainingRows(vantile)) return VNE_FAILED;
  auto job = std::make_shared<Job>(vantile, *document);
  if (!job->hasSpaceForRows()) return reportPrintFailure(vantile, dialogs, message(Message::bandsExceedPage));

  const Window previousFocus = getFocus();
  if (dialogs == PrintDialogs::shown && mayShowMessageBox(vantile)) {
    jobWithDialog = job;
    job->openProgressDialog(*printer);
  }

  const Job::Status status = runJob(vantile, std::move(job), &Job::printDocument, previousFocus);
  if (status == Job::Status::failed) return reportPrintFailure(vantile, dialogs, message(Message::printingFailed, {printer->device}));
  return status == Job::Status::ok ? VN_OK : VNE_FAILED;
}

int printInto(VnInstance& vantile, PrinterDc& document) {
  if (isPrinting(vantile)) return VNE_FAILED;

  if (!loadNestedReports(vantile, paperTarget(vantile, document.device())) || !fetchRemainingRows(vantile)) return VNE_FAILED;
  auto job = std::make_shared<Job>(vantile, document);
  if (!job->hasSpaceForRows()) return VNE_FAILED;
  return runJob(vantile, std::move(job), &Job::printAllPages, getFocus()) == Job::Status::ok ? VN_OK : VNE_FAILED;
}

}  // namespace vn
