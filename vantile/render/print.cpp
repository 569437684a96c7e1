#include "vantile/render/print.h"

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/tokenizer.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"
#include "vantile/record/messages.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/render/pageinfo.h"
#include "vantile/render/paintbands.h"
#include "vantile/render/printersettings.h"
#include "vantile/rows/notifications.h"

namespace vn {

using namespace platform;
using namespace vm;

PageRange::PageRange(std::string_view text, int include) : include_(include) {
  Tokenizer in(text);
  const auto number = [](const Token& token) { return parseLeadingInteger(token.text); };
  while (const auto from = in.take(TokenKind::integer)) {  // up to the first mistake
    const bool isRange = in.take(TokenKind::symbol, "-");
    const auto to = isRange ? in.take(TokenKind::integer) : from;
    if (!to) return;
    intervals_.emplace_back(number(*from), number(*to));
    if (!in.take(TokenKind::symbol, ",") && isRange) return;
  }
}

bool PageRange::contains(int page) const {
  if ((include_ == 1 && page % 2 == 1) || (include_ == 2 && page % 2 == 0)) return false;
  return intervals_.empty() ||
         std::any_of(intervals_.begin(), intervals_.end(), [&](const auto& part) { return part.first <= page && page <= part.second; });
}

namespace {

class PaperInfo : public PageInfo {  // what expressions learn on paper
 public:
  PaperInfo(VnInstance& vantile, const Target& paper) : PageInfo(vantile), paper_(paper) {}
  int number = 1, count = 1, across = 1, countAcross = 1;  // of the page being printed

  double page(long) const override { return number; }
  double pageCount(long) const override { return count; }
  double pageAcross() const override { return across; }
  double pageCountAcross() const override { return countAcross; }
  VnDateTime now() const override { return started_; }
  long currentRow() const override { return window().currentRow(); }
  std::optional<std::string> editText() const override { return window().editText(); }
  std::optional<std::string> lookupDisplay(long row, int column) const override { return window().lookupDisplay(row, column); }
  std::optional<std::string> describe(std::string_view request) const override { return window().describe(request); }

 private:
  Target target() const override { return paper_; }
  const LayoutInfo& window() const { return layoutInfoOf(vantile_); }
  const Target& paper_;
  const VnDateTime started_ = currentDateTime();
};

class Job {
 public:
  Job(VnInstance& vantile, PrinterDc& document)
      : vantile_(vantile),
        dc_(document),
        paper_(paperTarget(vantile, document.device())),
        info_(vantile, paper_),
        range_(vantile.print.pageRange, vantile.print.pageRangeInclude),
        copies_(std::max(vantile.print.copies, 1)) {
    arrangeSheet();
  }
  enum State { printing, cancelled, failed };
  State state() const { return state_; }
  void cancel() { state_ = cancelled; }
  bool hasRoom() const { return paper_.page.cy > 0; }
  void showProgress(const Printer& printer);
  void printDocument();
  void printAllPages();

 private:
  void arrangeSheet();
  int pageCount() { return (int(layoutOf(vantile_, paper_)->pages().size()) + columns_ - 1) / columns_; }
  void printCopy(int copy);
  void printSheet(int page, int strip);
  void paint(const Layout& layout, const Page& page, int column, int strip);
  void letMessagesRun();
  void tellProgress(int page, int copy);

  VnInstance& vantile_;
  PrinterDc& dc_;
  const Target paper_;
  PaperInfo info_;
  const PageRange range_;
  const int copies_;
  int columns_ = 1, width_ = 0, strips_ = 1;  // newspaper columns; the width of these or of a strip of what is wider than the paper
  int sheets_ = 0;
  State state_ = printing;
  Dialog progress_;
};

void Job::arrangeSheet() {
  const int across = std::max(paper_.page.cx, 1), wanted = vantile_.print.columns;
  if (wanted > 1) {
    const int given = paper_.scale.toPixelsX(vantile_.print.columnsWidth);
    width_ = given > 0 ? std::min(given, across) : std::max(across / wanted, 1);
    columns_ = std::min(wanted, (across + width_ - 1) / width_);  // one that lies beside the paper would take its rows with it
  } else {
    width_ = across;
    strips_ = std::max((contentWidth(vantile_, paper_) + across - 1) / across, 1);
  }
}

Param answerCancel(Dialog dialog, unsigned message, Param wParam, Param) {
  if (message == WM_INITDIALOG) return 1;
  if (message != WM_COMMAND || loWord(wParam) != IDCANCEL) return 0;
  dialog.parameter<Job>().cancel();
  dialog.destroyWindow();
  return 1;
}

void Job::showProgress(const Printer& printer) {
  progress_ = createDialog(DialogTemplate(*Library::loadLibrary("kqvne80"), 6), windowOf(vantile_), answerCancel, param(this));
  progress_.setWindowText(message(Message::printJob, {printer.device, printer.port}));
}

void Job::tellProgress(int page, int copy) {
  if (!progress_.isWindow()) return;
  const bool showsCopy = copies_ > 1 && vantile_.print.collate;
  progress_.setDlgItemText(
      133, showsCopy ? message(Message::preparingCopy, {page, pageCount(), copy}) : message(Message::preparingPage, {page, pageCount()}));
}

void Job::letMessagesRun() {
  if (!callForeign(vantile_, pumpMessages)) cancel();  // the program is to end
}

void Job::printDocument() {
  const std::string name = vantile_.print.documentName.substr(0, 31);
  if (dc_.startDoc(name.empty() ? "Vantile" : name) <= 0) state_ = failed;
  printAllPages();
  if (state_ != printing) {
    dc_.abortDoc();
  } else if (dc_.endDoc() <= 0) {
    state_ = failed;
  }
  if (progress_.isWindow()) progress_.destroyWindow();
}

void Job::printAllPages() {
  notify(vantile_, printStart, pageCount());
  const bool collates = vantile_.print.collate;  // otherwise the printer makes the copies
  for (int copy = collates ? 1 : copies_; copy <= copies_; copy++) printCopy(copy);
  notify(vantile_, printEnd, sheets_);
}

void Job::printCopy(int copy) {
  for (int page = 1; state_ == printing && page <= pageCount(); page++) {
    if (!range_.contains(page) || notify(vantile_, printPage, page, copy) != 0) continue;
    tellProgress(page, copy);
    letMessagesRun();
    for (int strip = 0; strip < strips_ && state_ == printing; strip++) printSheet(page, strip);
  }
}

void Job::printSheet(int page, int strip) {
  const std::shared_ptr<const Layout> layout = layoutOf(vantile_, paper_);  // of the rows as they are now
  const std::span<const Page> pages = layout->pages();
  const std::size_t first = std::size_t(page - 1) * std::size_t(columns_);
  if (first >= pages.size()) return;

  dc_.startPage();
  for (int column = 0; column < columns_ && first + column < pages.size(); column++) paint(*layout, pages[first + column], column, strip);
  if (dc_.endPage() < 0) {
    state_ = failed;
  } else {
    sheets_++;
  }
}

void Job::paint(const Layout& layout, const Page& page, int column, int strip) {
  const auto inSheets = [&](double pages) { return (int(pages) + columns_ - 1) / columns_; };
  info_.number = inSheets(page.numberInSection);
  info_.count = inSheets(info_.PageInfo::pageCount(page.firstRow));
  info_.across = strip + 1;
  info_.countAcross = strips_;

  const Rect& margins = paper_.margins;
  const int left = margins.left + column * width_, right = paper_.device.horzRes - margins.right;
  const Rect window{left, margins.top, std::min(left + width_, right), paper_.device.vertRes - margins.bottom};
  View& view = viewOf(vantile_);
  Evaluation at(vantile_, view, info_);
  PaintContext painting{.dc = dc_, .vantile = vantile_, .view = view, .target = paper_, .evaluation = at, .dirtyRegion = Region(window)};
  const auto saved = dc_.saveDC();
  paintBands(painting, layout, {.deviceRect = window, .scrollY = page.top, .scrollX = strip * width_, .newspaperColumn = column});
}

struct CurrentJob {
  std::weak_ptr<Job> job;
};
std::shared_ptr<Job> jobOf(const VnInstance& vantile) {
  const auto* current = vantile.state.find<CurrentJob>();
  return current ? current->job.lock() : nullptr;
}

// Nobody works in the window meanwhile.
Job::State carryOut(VnInstance& vantile, std::shared_ptr<Job> job, void (Job::*print)()) {
  vantile.state.get<CurrentJob>().job = job;
  const Window window = windowOf(vantile), focus = getFocus();
  const bool wasDisabled = window.isWindow() && window.enableWindow(false);
  ((*job).*print)();
  const Job::State state = job->state();
  job.reset();
  callForeign(vantile, [&] {
    if (!wasDisabled && window.isWindow()) window.enableWindow(true);
    if (focus.isWindow()) focus.setFocus();
  });
  return state;
}

int complain(VnInstance& vantile, bool quiet, const std::string& text) {
  if (!quiet) showMessageBox(vantile, text);
  return -1;
}

}  // namespace

bool isPrinting(const VnInstance& vantile) { return jobOf(vantile) != nullptr; }

int cancelPrint(VnInstance& vantile) {
  const std::shared_ptr<Job> job = jobOf(vantile);
  if (job) job->cancel();
  return job ? 1 : -1;
}

int printJob(VnInstance& vantile, bool quiet) {
  static std::weak_ptr<Job> jobWithDialog;  // one at a time in a process
  if (isPrinting(vantile) || !jobWithDialog.expired()) return -1;
  const std::optional<Printer> printer = printerOf(vantile);
  if (!printer) return complain(vantile, quiet, message(Message::noPrinter));
  const std::unique_ptr<PrinterDc> document = printer->createDC(paperSettings(vantile));
  auto job = std::make_shared<Job>(vantile, *document);
  if (!job->hasRoom()) return complain(vantile, quiet, message(Message::bandsExceedPage));

  if (!quiet && mayShowMessageBox(vantile)) {
    jobWithDialog = job;
    job->showProgress(*printer);
  }
  const Job::State state = carryOut(vantile, std::move(job), &Job::printDocument);
  return state == Job::printing    ? 0
         : state == Job::cancelled ? -1
                                   : complain(vantile, quiet, message(Message::printingFailed, {printer->device}));
}

int printInto(VnInstance& vantile, PrinterDc& document) {
  if (isPrinting(vantile)) return -1;
  auto job = std::make_shared<Job>(vantile, document);
  return job->hasRoom() && carryOut(vantile, std::move(job), &Job::printAllPages) == Job::printing ? 0 : -1;
}

}  // namespace vn
