#include "vantile/render/print.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/tokenizer.h"
#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"
#include "vantile/record/messages.h"
#include "vantile/render/contentwidth.h"
#include "vantile/render/pageinfo.h"
#include "vantile/render/paintbands.h"
#include "vantile/render/printersettings.h"
#include "vantile/rows/notifications.h"

namespace vn {

using namespace platform;
using namespace vm;

PageRange::PageRange(std::string_view text, int parity) : parity_(parity) {
  Tokenizer tokens(text);
  while (const auto first = tokens.take(TokenKind::integer)) {
    const bool isInterval = tokens.take(TokenKind::symbol, "-");
    const auto last = isInterval ? tokens.take(TokenKind::integer) : first;
    if (!last) return;
    intervals_.push_back({parseLeadingInteger(first->text), parseLeadingInteger(last->text)});

    // After a single page the comma is optional.
    const bool hasComma = tokens.take(TokenKind::symbol, ",");
    if (isInterval && !hasComma) return;
  }
}

bool PageRange::contains(int page) const {
  if (parity_ == (page % 2 == 0 ? oddPages : evenPages)) return false;

  const auto containsPage = [page](const Interval& interval) { return interval.first <= page && page <= interval.last; };
  return intervals_.empty() || std::ranges::any_of(intervals_, containsPage);
}

namespace {

// The resources of the dialog that displays the progress.
constexpr int progressDialogId = 6;
constexpr int progressTextId = 133;

constexpr std::size_t maxDocumentNameLength = 31;

int divideRoundingUp(int dividend, int divisor) { return (dividend + divisor - 1) / divisor; }

// The values of page(), pagecount(), pageacross() and pagecountacross() on one sheet.
struct SheetNumbers {
  int page = 1;
  int pageCount = 1;
  int pageAcross = 1;
  int pageCountAcross = 1;
};

// The LayoutInfo of a printout. Questions that do not concern the paper are passed on to the window.
class PaperInfo : public PageInfo {
 public:
  PaperInfo(VnInstance& vantile, const Target& paper) : PageInfo(vantile), paper_(paper) {}

  void setSheet(const SheetNumbers& sheet) { sheet_ = sheet; }

  double page(long) const override { return sheet_.page; }
  double pageCount(long) const override { return sheet_.pageCount; }
  double pageAcross() const override { return sheet_.pageAcross; }
  double pageCountAcross() const override { return sheet_.pageCountAcross; }
  VnDateTime now() const override { return startTime_; }

  long currentRow() const override { return layoutInfoOf(vantile_).currentRow(); }
  std::optional<std::string> editText() const override { return layoutInfoOf(vantile_).editText(); }
  std::optional<std::string> describe(std::string_view request) const override { return layoutInfoOf(vantile_).describe(request); }

 private:
  Target target() const override { return paper_; }

  const Target& paper_;
  const VnDateTime startTime_ = currentDateTime();
  SheetNumbers sheet_;
};

// A page that is wider than the paper is cut into "strips", each on a sheet of its own. With newspaper columns it is the other way round:
// one printed page holds several pages of the layout side by side.
class Job {
 public:
  enum class Status { ok, cancelled, failed };

  Job(VnInstance& vantile, PrinterDc& document);

  Status status() const { return status_; }
  void cancel() { status_ = Status::cancelled; }

  // Whether the margins, headers and footer leave any space for rows.
  bool hasSpaceForRows() const { return paper_.page.cy > 0; }

  void openProgressDialog(const Printer& printer);

  // Starts the document, prints all pages and ends it.
  void printDocument();

  void printAllPages();

 private:
  void divideSheet();
  int pageCount() { return divideRoundingUp(int(layoutOf(vantile_, paper_)->pages().size()), columnCount_); }
  void printCopy(int copy);
  void showProgress(int page, int copy);
  void printSheet(int page, int strip);
  void paintColumn(const Layout& layout, const Page& page, int column, int strip);

  VnInstance& vantile_;
  PrinterDc& dc_;
  const Target paper_;
  PaperInfo info_;
  const PageRange range_;
  const int copyCount_;

  // At most one of the two counts is greater than 1. `sliceWidth_` is the width in pixels of a column or a strip.
  int columnCount_ = 1;
  int stripCount_ = 1;
  int sliceWidth_ = 0;

  int printedSheets_ = 0;
  Status status_ = Status::ok;
  Dialog progressDialog_;
};

Job::Job(VnInstance& vantile, PrinterDc& document)
    : vantile_(vantile),
      dc_(document),
      paper_(paperTarget(vantile, document.device())),
      info_(vantile, paper_),
      range_(vantile.print.pageRange, vantile.print.pageRangeInclude),
      copyCount_(std::max(vantile.print.copies, 1)) {
  divideSheet();
}

void Job::divideSheet() {
  const int sheetWidth = std::max(paper_.page.cx, 1);
  const int requestedColumns = vantile_.print.columns;
  if (requestedColumns <= 1) {
    sliceWidth_ = sheetWidth;
    stripCount_ = std::max(divideRoundingUp(contentWidth(vantile_, paper_), sheetWidth), 1);
    return;
  }

  const int requestedWidth = paper_.scale.toPixelsX(vantile_.print.columnsWidth);
  sliceWidth_ = requestedWidth > 0 ? std::min(requestedWidth, sheetWidth) : std::max(sheetWidth / requestedColumns, 1);

  // Columns that would begin beyond the edge of the paper are not used, because their rows would be lost.
  columnCount_ = std::min(requestedColumns, divideRoundingUp(sheetWidth, sliceWidth_));
}

Param progressDialogProc(Dialog dialog, unsigned message, Param wParam, Param) {
  if (message == WM_INITDIALOG) return 1;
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
    const bool applicationQuits = !callForeign(vantile_, [] { return pumpMessages(); });
    if (applicationQuits) cancel();

    for (int strip = 0; strip < stripCount_ && status_ == Status::ok; strip++) printSheet(page, strip);
  }
}

void Job::printSheet(int page, int strip) {
  const std::shared_ptr<const Layout> layout = layoutOf(vantile_, paper_);
  const std::span<const Page> pages = layout->pages();
  const std::size_t first = std::size_t(page - 1) * std::size_t(columnCount_);
  if (first >= pages.size()) return;

  dc_.startPage();
  for (int column = 0; column < columnCount_ && first + column < pages.size(); column++) {
    paintColumn(*layout, pages[first + column], column, strip);
  }
  if (dc_.endPage() < 0) {
    status_ = Status::failed;
  } else {
    printedSheets_++;
  }
}

// Paints one page of the layout. Without newspaper columns `column` is 0.
void Job::paintColumn(const Layout& layout, const Page& page, int column, int strip) {
  info_.setSheet({.page = divideRoundingUp(page.numberInSection, columnCount_),
                  .pageCount = divideRoundingUp(int(info_.PageInfo::pageCount(page.firstRow)), columnCount_),
                  .pageAcross = strip + 1,
                  .pageCountAcross = stripCount_});

  // A column is clipped by the right margin only, so that a title can extend over all columns.
  const Rect& margins = paper_.margins;
  const Rect area{margins.left + column * sliceWidth_, margins.top, paper_.device.horzRes - margins.right,
                  paper_.device.vertRes - margins.bottom};

  View& view = viewOf(vantile_);
  Evaluation evaluation(vantile_, view, info_);
  PaintContext context{.dc = dc_, .vantile = vantile_, .view = view, .target = paper_, .evaluation = evaluation, .dirtyRegion = area};
  paintBands(context, layout, {.deviceRect = area, .scrollY = page.top, .scrollX = strip * sliceWidth_, .newspaperColumn = column});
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
  const std::unique_ptr<PrinterDc> document = printer->createDC(paperSettings(vantile));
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

  auto job = std::make_shared<Job>(vantile, document);
  if (!job->hasSpaceForRows()) return VNE_FAILED;
  return runJob(vantile, std::move(job), &Job::printAllPages, getFocus()) == Job::Status::ok ? VN_OK : VNE_FAILED;
}

}  // namespace vn
