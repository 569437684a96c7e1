#include "richtext/control/operations/pages.h"

#include <algorithm>
#include <climits>
#include <memory>
#include <utility>

#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/selection.h"

namespace richtext::control {
namespace {

struct LayoutState {
  // The text was opened from a file or pasted with its page.
  bool hasOwnMargins = false;

  // The window was resized while the text could not follow it.
  bool isFitDeferred = false;
};

// The engine moves the caret to the start when the text gets another width, where the bars follow it, and counts new margins as a change.
// This undoes all of that.
class LayoutChange {
 public:
  explicit LayoutChange(Control& control) : control_(control), wasChanging_(std::exchange(control.isChangingLayout, true)) {
    send(control_.engine, msg::pushView);
  }

  ~LayoutChange() {
    send(control_.engine, msg::popView);
    control_.isChangingLayout = wasChanging_;
    refreshBars(control_);
  }

  LayoutChange(const LayoutChange&) = delete;

 private:
  Control& control_;
  const bool wasChanging_;
};

int clampedPage(long long page) { return int(std::min<long long>(page, INT_MAX)); }

long documentCount(Control& control) {
  const std::shared_ptr<BoundRows> rows = control.rows;
  return rows ? std::max(rows->count(), 1L) : 1;
}

// Returns the caret's page and the number of pages of the document as it would be printed. The preview shows them like that already.
Pair caretPageAndCount(Control& control) {
  if (send(control.engine, msg::isPreviewing)) return send(control.engine, msg::pageAndCount);

  const DocumentOrientation orientation(control);
  const PaperMargins margins = control.audience->pageMargins();
  return send(control.engine, msg::pagesOnPaper, &margins);
}

PageProgress caretProgress(Control& control) {
  const auto [page, count] = caretPageAndCount(control);
  const long long rowsBefore = std::max(control.row - 1, 0L);
  return {.page = clampedPage(rowsBefore * count + page + 1), .total = clampedPage((long long)documentCount(control) * count)};
}

PageProgress currentProgress(Control& control) {
  return pageProgressOf(control).isPrinting ? pageProgressOf(control) : caretProgress(control);
}

void notePreviewedPage(Control& control) {
  if (!pageProgressOf(control).isPrinting && send(control.engine, msg::isPreviewing)) pageProgressOf(control) = caretProgress(control);
}

const ListenerTable pageListeners{
    {Notification::printingHeader, notePreviewedPage},
    {Notification::printingFooter, notePreviewedPage},
};

}  // namespace

Margins engineMargins(const Control& control) {
  const Pair leftTop = send(control.engine, msg::leftTopMargins);
  const Pair rightBottom = send(control.engine, msg::rightBottomMargins);
  return {.left = leftTop.x, .right = rightBottom.x, .top = leftTop.y, .bottom = rightBottom.y};
}

void setEngineMargins(Control& control, const Margins& margins) {
  const LayoutChange change(control);
  const Pair border = send(control.engine, msg::printOffset);
  send(control.engine, msg::setLeftTopMargins, Pair{std::max(margins.left, border.x), std::max(margins.top, border.y)});
  send(control.engine, msg::setRightBottomMargins, Pair{std::max(margins.right, 0), std::max(margins.bottom, 0)});
}

void setMarginsOfNewText(Control& control) {
  control.state<LayoutState>().hasOwnMargins = false;
  const PaperMargins margins = control.audience->pageMargins();
  if (margins != PaperMargins{}) setEngineMargins(control, marginsFrom(margins, engineMargins(control)));
}

void keepMarginsOfText(Control& control) { control.state<LayoutState>().hasOwnMargins = true; }

void updateMarginsOfText(Control& control) {
  if (!control.state<LayoutState>().hasOwnMargins) setMarginsOfNewText(control);
}

void fitTextToWindow(Control& control) {
  if (control.keepsWrapWidth) return;

  const bool canFit = send(control.engine, msg::wraps.isOn) && !send(control.engine, msg::isPreviewing);
  control.state<LayoutState>().isFitDeferred = !canFit;
  if (!canFit) return;

  const FieldEditPause pause(control, /*stores=*/false);
  const LayoutChange change(control);
  send(control.engine, msg::setTextWidth, 0);
}

void fitTextIfDeferred(Control& control) {
  if (control.state<LayoutState>().isFitDeferred) fitTextToWindow(control);
}

bool isForLandscapePaper(const Control& control) {
  RtcPrintInfo info{};
  if (control.inVantile) vnrte_print_info(control.window.id(), &info);
  const Pair paper = send(control.engine, msg::paperSize);
  return info.orientation == 0 && paper.x > paper.y;
}

DocumentOrientation::DocumentOrientation(const Control& control) : engine_(control.engine) {
  const platform::Device* const device = isForLandscapePaper(control) ? send(engine_, msg::printerDevice) : nullptr;
  if (!device || device->physicalWidth >= device->physicalHeight) return;

  PrinterChoice choice;
  send(engine_, msg::printer, &choice);
  formerChoice_ = choice;
  choice.mode = choice.mode.value_or(choice.isDefault ? platform::Printer::currentMode() : platform::DevMode{});
  choice.mode->orientation = platform::DMORIENT_LANDSCAPE;
  send(engine_, msg::choosePrinter, &choice);
}

DocumentOrientation::~DocumentOrientation() {
  if (formerChoice_) send(engine_, msg::choosePrinter, formerChoice_->isDefault ? nullptr : &*formerChoice_);
}

PageProgress& pageProgressOf(Control& control) { return control.state<PageProgress>(); }

int pageCount(Control& control) { return currentProgress(control).total; }

int pageNumber(Control& control) { return currentProgress(control).page; }

int caretPage(Control& control) { return caretPageAndCount(control).x + 1; }

}  // namespace richtext::control
