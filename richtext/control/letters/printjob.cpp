#include "richtext/control/letters/printjob.h"

#include <algorithm>
#include <cstddef>
#include <cstdio>
#include <memory>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

#include "hostapi/pagerange.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "platform/files/library.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"
#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/panes.h"

extern "C" {
platform::Param RTC_PrtAbortDlg(platform::Param dialog, unsigned message, platform::Param wParam, platform::Param lParam);
int RTC_PrtAbortProc(platform::Param dc, int code);
}

namespace richtext::control {
namespace {

using namespace platform;

enum PrintText : unsigned {
  pageProgressText = 524,
  jobCaptionText = 525,
  copyProgressText = 526,
  defaultJobName = 531,
  plainCaptionText = 532,
  errorCaption = 538,
  noSuchPagesText = 544
};

constexpr int cancelDialogId = 1006;
constexpr int progressItemId = 2100;

template <class... Arguments>
std::string formatPrintText(PrintText id, Arguments... arguments) {
  constexpr std::size_t maxLength = 1000;
  char text[maxLength];
  std::snprintf(text, sizeof text, loadText(id).c_str(), arguments...);
  return text;
}

// Lays the document out for the paper of a print job and for margins while the object lives.
class JobLayout {
 public:
  JobLayout(Control& control, const DevMode& mode, const PaperMargins& margins) : control_(control) {
    send(control.engine, msg::layOutForPaper, &margins);

    PrinterChoice choice;
    send(control.engine, msg::printer, &choice);
    const Device paper = choice.printer.deviceFor(mode);
    const Device* const current = send(control.engine, msg::printerDevice);
    if (current && current->physicalWidth == paper.physicalWidth && current->physicalHeight == paper.physicalHeight) return;

    formerChoice_ = choice;
    choice.mode = mode;
    send(control.engine, msg::choosePrinter, &choice);
  }

  ~JobLayout() {
    if (formerChoice_) send(control_.engine, msg::choosePrinter, formerChoice_->isDefault ? nullptr : &*formerChoice_);
    send(control_.engine, msg::layOutForPaper, nullptr);
  }

  JobLayout(const JobLayout&) = delete;

 private:
  Control& control_;
  std::optional<PrinterChoice> formerChoice_;
};

void showRow(Control& control, long row) {
  const std::shared_ptr<BoundRows> rows = control.rows;
  if (!rows) return;

  control.row = row;
  rows->showCurrentRow();
}

// Returns the number of pages of each document, as long as `goesOn` returns true. Without rows there is one document. Rows that are
// retrieved as needed are fetched on the way.
std::vector<int> paginateRows(Control& control, const std::function<bool()>& goesOn) {
  const std::shared_ptr<BoundRows> rows = control.rows;
  std::vector<int> pagesOfRows;
  for (long row = 1; row == 1 || (rows && rows->hasRow(row)); row++) {
    if (!goesOn()) break;

    showRow(control, row);
    send(control.engine, msg::paginate, nullptr);
    pagesOfRows.push_back(std::max(send(control.engine, msg::pageAndCount).y, 1));
  }
  return pagesOfRows;
}

class PrintJob {
 public:
  PrintJob(Control& control, PrintSettings settings, PrintDestination destination)
      : control_(control), settings_(std::move(settings)), destination_(std::move(destination)) {}

  // Returns whether all pages have been printed, with all that is on them.
  bool run();

  void cancel() { isCancelled_ = true; }
  bool isFor(const Control& control) const { return &control == &control_; }

  // Dispatches the waiting messages, and returns whether the job may go on.
  bool pollUser() {
    if (!isCancelled_ && !pumpMessages()) cancel();
    return goesOn();
  }

 private:
  bool goesOn() const { return !isCancelled_ && control_.exists(); }
  void openCancelDialog();
  void closeCancelDialog();
  bool printDocument();
  bool printRows();
  bool printSheet(const Sheet& sheet);
  void showProgress(const Sheet& sheet) const;

  Control& control_;

  // The window may outlive the control.
  const Window window_ = control_.window;

  const PrintSettings settings_;
  const PrintDestination destination_;
  Dialog cancelDialog_;
  const Window formerFocus_ = getFocus();
  bool wasDisabled_ = false;
  bool isCancelled_ = false;

  // Something lies beyond the edge of the paper.
  bool isIncomplete_ = false;

  int printedSheets_ = 0;
};

struct LastPrint {
  // Something was beyond the edge of the paper.
  bool wasCutOff = false;

  // The number of pages, if none of them was to be printed and the user has not been told yet.
  std::optional<int> unchosenPages{};
};

// Only one job runs at a time, because its cancel dialog lets the user reach all other windows.
PrintJob* runningJob = nullptr;

Param cancelDialogProc(Dialog dialog, unsigned message, Param, Param) {
  if (message == WM_INITDIALOG) return 1;
  if (message != WM_COMMAND) return 0;

  if (runningJob) runningJob->cancel();
  dialog.destroyWindow();
  return 1;
}

void PrintJob::openCancelDialog() {
  const auto& [dc, device, port, isOpenJob] = destination_;
  cancelDialog_ = createDialog(DialogTemplate(*Library::loadLibrary("kqrtc80"), cancelDialogId), control_.window, cancelDialogProc, 0);
  const bool isNamed = !device.empty() && !port.empty();
  cancelDialog_.setWindowText(isNamed ? formatPrintText(jobCaptionText, device.c_str(), port.c_str()) : loadText(plainCaptionText));
  cancelDialog_.setDlgItemText(progressItemId, "");

  // What the user typed now would appear on the remaining pages, or be stored in whichever row is being printed.
  wasDisabled_ = window_.enableWindow(false);
}

void PrintJob::closeCancelDialog() {
  if (!wasDisabled_) window_.enableWindow(true);
  if (cancelDialog_.isWindow()) cancelDialog_.destroyWindow();
  if (formerFocus_.isWindow()) formerFocus_.setFocus();
}

void PrintJob::showProgress(const Sheet& sheet) const {
  const bool countsCopies = settings_.collate && settings_.copies > 1;
  const long total = pageProgressOf(control_).total;
  cancelDialog_.setDlgItemText(progressItemId,
                               formatPrintText(countsCopies ? copyProgressText : pageProgressText, long(sheet.number), total, sheet.copy));
}

bool PrintJob::printSheet(const Sheet& sheet) {
  pageProgressOf(control_).page = sheet.number;
  if (control_.row != sheet.row) showRow(control_, sheet.row);
  if (!control_.audience->mayPrint(sheet.number)) return goesOn();

  if (cancelDialog_.isWindow()) {
    showProgress(sheet);
    pollUser();
  }

  // The owner or the user may have moved to another row meanwhile.
  if (control_.row != sheet.row) showRow(control_, sheet.row);
  if (const std::shared_ptr<BoundRows> rows = control_.rows) rows->recompute();

  // If rows have been deleted during the job, the last of the others must not be printed in their place.
  if (control_.rows && std::max(control_.row, 1L) != sheet.row) return goesOn();

  PrinterDc& dc = destination_.dc;
  PrintRequest request{.dc = &dc, .firstPage = sheet.page, .lastPage = sheet.page};
  const bool isPrinted =
      goesOn() && dc.startPage() > 0 && send(control_.engine, msg::print, printIntoDc, &request) && goesOn() && dc.endPage() > 0;
  isIncomplete_ |= request.isIncomplete;
  if (isPrinted) printedSheets_++;
  return isPrinted;
}

bool PrintJob::printRows() {
  const std::vector<int> pagesOfRows = paginateRows(control_, [this] { return cancelDialog_.isWindow() ? pollUser() : goesOn(); });
  const int pageCount = std::accumulate(pagesOfRows.begin(), pagesOfRows.end(), 0);
  pageProgressOf(control_).total = pageCount;
  control_.audience->printStarts(pageCount);
  if (!goesOn()) return false;
  if (!vm::PageRange(settings_.range, settings_.parity).containsAnyOf(pageCount)) control_.state<LastPrint>().unchosenPages = pageCount;
  return forEachSheet(pagesOfRows, settings_, [this](const Sheet& sheet) { return printSheet(sheet); });
}

// The device of a Vantile is destroyed with its window, and must not be touched then.
bool PrintJob::printDocument() {
  if (destination_.isOpenJob) return printRows();

  PrinterDc& dc = destination_.dc;
  if (!goesOn() || dc.startDoc(settings_.name.empty() ? loadText(defaultJobName) : settings_.name) <= 0) return false;
  if (printRows() && goesOn()) return dc.endDoc() > 0;

  if (control_.exists()) dc.abortDoc();
  return false;
}

bool PrintJob::run() {
  // The owner may destroy the window, and with it the device, when the dialog opens.
  const DevMode mode = destination_.dc.mode();
  const long formerRow = control_.row;
  const RedrawPause pause(control_.engine);
  const Routed routed(control_.engine, Pane::body);
  pageProgressOf(control_) = {.page = 1, .total = 1, .isPrinting = true};

  if (!settings_.quiet) openCancelDialog();

  bool isPrinted = false;
  {
    const JobLayout layout(control_, mode, settings_.margins);
    isPrinted = printDocument();
  }
  if (!settings_.quiet) closeCancelDialog();
  pageProgressOf(control_) = {};
  showRow(control_, formerRow);
  control_.state<LastPrint>().wasCutOff = isPrinted && isIncomplete_;
  control_.audience->printEnds(printedSheets_);
  return isPrinted && !isIncomplete_;
}

int cancelJobOf(Control& control) {
  if (!runningJob || !runningJob->isFor(control)) return VNE_FAILED;

  runningJob->cancel();
  return VN_DONE;
}

const MessageTable jobMessages{
    on(RTCM_WASPRINTCUTOFF, [](Control& control) { return control.state<LastPrint>().wasCutOff; }),
    on(VNM_PRINTCANCEL, cancelJobOf),
};

}  // namespace

bool forEachSheet(std::span<const int> pagesOfRows, const PrintSettings& settings, const std::function<bool(const Sheet&)>& print) {
  const vm::PageRange range(settings.range, settings.parity);
  const int copies = std::max(settings.copies, 1);
  const int sets = settings.collate ? copies : 1;

  for (int copy = 1; copy <= sets; copy++) {
    Sheet sheet{.copy = copy};
    for (const int pageCount : pagesOfRows) {
      for (sheet.page = 1; sheet.page <= pageCount; sheet.page++, sheet.number++) {
        const int repeats = range.contains(sheet.number) ? copies / sets : 0;
        for (int repeat = 0; repeat < repeats; repeat++) {
          if (!print(sheet)) return false;
        }
      }
      sheet.row++;
    }
  }
  return true;
}

bool isPrinting() { return runningJob != nullptr; }

bool runPrintJob(Control& control, const PrintSettings& settings, const PrintDestination& destination) {
  control.state<LastPrint>() = {};
  PrintJob job(control, settings, destination);
  runningJob = &job;
  const bool isPrinted = job.run();
  runningJob = nullptr;
  return isPrinted;
}

bool showMissingPages(Control& control) {
  const std::optional<int> pageCount = std::exchange(control.state<LastPrint>().unchosenPages, std::nullopt);
  if (!pageCount || !control.exists()) return false;

  messageBox(control.window, formatPrintText(noSuchPagesText, long(*pageCount)), loadText(errorCaption), MB_ICONEXCLAMATION);
  return true;
}

void forgetMissingPages(Control& control) { control.state<LastPrint>().unchosenPages.reset(); }

}  // namespace richtext::control

platform::Param RTC_PrtAbortDlg(platform::Param dialog, unsigned message, platform::Param wParam, platform::Param lParam) {
  return richtext::control::cancelDialogProc(platform::Dialog(platform::Window(dialog)), message, wParam, lParam);
}

int RTC_PrtAbortProc(platform::Param, int) { return !richtext::control::runningJob || richtext::control::runningJob->pollUser(); }
