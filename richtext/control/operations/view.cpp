#include "richtext/control/operations/view.h"

#include <algorithm>
#include <climits>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/fields.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/selection.h"
#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

struct OpenPreview {
  // The bars that it has replaced.
  std::vector<Bar> bars{};

  // The margins that were set for the control, and those with which the preview shows the pages unless the user changes them.
  PaperMargins pageMargins{};
  Margins shownMargins{};

  std::shared_ptr<const DocumentOrientation> orientation{};
};

struct ViewState {
  std::optional<OpenPreview> preview{};

  // The text was opened from a file or pasted with its page.
  bool hasOwnMargins = false;

  // The window was resized while the text could not follow it.
  bool isFitDeferred = false;
};

// The engine moves the caret to the start when the text gets another width, and counts new margins as a change. This undoes both.
class LayoutChange {
 public:
  explicit LayoutChange(Control& control) : control_(control), wasChanging_(std::exchange(control.isChangingLayout, true)) {
    send(control_.engine, msg::pushView);
  }

  ~LayoutChange() {
    send(control_.engine, msg::popView);
    control_.isChangingLayout = wasChanging_;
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

void scrollVertically(const Control& control, int request) { control.engine.sendMessage(platform::WM_VSCROLL, request); }

// Scrolling takes the caret along. Returns false if the caret is on the last line afterwards, or could not be moved.
bool pageDown(Control& control) {
  const int oldLine = caretOf(control).line;
  scrollVertically(control, platform::SB_PAGEDOWN);
  const int line = caretOf(control).line;
  return line > oldLine && line < send(control.engine, msg::lineCount) - 1;
}

// For msg::goToPage.
constexpr int lastPage = INT_MAX;

// The preview shows the page of the caret. Returns false if there is no page in that direction.
bool turnPreviewedPage(const Control& control, int direction) {
  const auto [page, count] = send(control.engine, msg::pageAndCount);
  const int wanted = page + direction;
  if (wanted < 0 || wanted >= count) return false;

  send(control.engine, msg::goToPage, wanted + 1);
  return true;
}

enum class RowNotification { ifChanged, always };

// Returns false if no rows are shown, or if the text typed into a field was refused.
bool changeRow(Control& control, long row, RowNotification notification) {
  const std::shared_ptr<BoundRows> rows = control.rows;
  const FieldWatch watch(control);
  if (!rows || !closeFieldEdit(control)) return false;

  send(control.engine, msg::goToStart);
  const long previous = std::exchange(control.row, std::max(row, 1L));
  rows->showCurrentRow();
  if (control.row != previous || notification == RowNotification::always) control.audience->rowChanged(control.row);
  return true;
}

long rowOrOne(const Control& control) { return control.rows ? control.row : 1; }

void showWithMargins(const Control& control, OpenPreview& preview, const PaperMargins& margins) {
  send(control.engine, msg::layOutForPaper, &margins);
  preview.pageMargins = margins;
  preview.shownMargins = engineMargins(control);
}

void openPreview(Control& control) {
  const FieldWatch watch(control);
  if (!closeFieldEdit(control)) return;

  send(control.engine, msg::split, false);
  send(control.engine, msg::routeTo, Pane::body);
  OpenPreview preview{.orientation = std::make_shared<const DocumentOrientation>(control)};
  showWithMargins(control, preview, control.audience->pageMargins());
  for (const Bar bar : {Bar::iconBar, Bar::ruler, Bar::tabBar}) {
    if (barWindow(control, bar)) preview.bars.push_back(bar);
    showBar(control, bar, false);
  }

  // The preview shows the page of the caret, and begins with the first.
  send(control.engine, msg::goToStart);
  send(control.engine, msg::paginate, nullptr);
  send(control.engine, msg::togglePreview);
  control.state<ViewState>().preview = std::move(preview);
}

// Returns the margins that the user has changed in the preview.
PaperMargins changedMargins(const Control& control, const OpenPreview& preview) {
  constexpr int Margins::*sides[] = {&Margins::left, &Margins::right, &Margins::top, &Margins::bottom};
  const Margins now = engineMargins(control);
  PaperMargins changed;
  for (std::size_t index = 0; index < std::size(sides); index++) {
    if (now.*sides[index] != preview.shownMargins.*sides[index]) changed.*paperSides[index] = now.*sides[index];
  }
  return changed;
}

// Puts back what openPreview has replaced, once the engine has left its preview. Returns whether that was due.
bool restoreAfterPreview(Control& control) {
  std::optional<OpenPreview>& open = control.state<ViewState>().preview;
  if (!open || !control.exists() || send(control.engine, msg::isPreviewing)) return false;

  const OpenPreview preview = *std::exchange(open, std::nullopt);
  const Routed routed(control.engine, Pane::body);
  const PaperMargins changed = changedMargins(control, preview);
  if (changed != PaperMargins{}) control.audience->setPageMargins(changed);
  for (const Bar bar : preview.bars) showBar(control, bar, true);
  send(control.engine, msg::layOutForPaper, nullptr);
  fitTextIfDeferred(control);
  return true;
}

// The user can close the preview without the control's help. The engine then takes the focus.
void noticeClosedPreview(Control& control) {
  if (restoreAfterPreview(control)) control.audience->previewChanged(false);
}

const ListenerTable viewListeners{
    {Notification::printingHeader, notePreviewedPage},
    {Notification::printingFooter, notePreviewedPage},
    {Notification::focusGained, noticeClosedPreview},

    // Each pane notifies only what changes at its own caret, and the user may have come from another pane. This follows the row above it,
    // which brings back the bars that the preview has replaced.
    {Notification::focusGained, refreshBars},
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
  control.state<ViewState>().hasOwnMargins = false;
  const PaperMargins margins = control.audience->pageMargins();
  if (margins != PaperMargins{}) setEngineMargins(control, marginsFrom(margins, engineMargins(control)));
}

void keepMarginsOfText(Control& control) { control.state<ViewState>().hasOwnMargins = true; }

void fitTextToWindow(Control& control) {
  if (control.keepsWrapWidth) return;

  const bool canFit = send(control.engine, msg::wraps.isOn) && !send(control.engine, msg::isPreviewing);
  control.state<ViewState>().isFitDeferred = !canFit;
  if (!canFit) return;

  const LayoutChange change(control);
  send(control.engine, msg::setTextWidth, 0);
}

void fitTextIfDeferred(Control& control) {
  if (control.state<ViewState>().isFitDeferred) fitTextToWindow(control);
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

void scrollLines(Control& control, int lines) {
  const long long steps = std::min<long long>(std::llabs(lines), send(control.engine, msg::lineCount));
  for (long long step = 0; step < steps && control.exists(); step++)
    scrollVertically(control, lines > 0 ? platform::SB_LINEDOWN : platform::SB_LINEUP);
}

long scrollNextPage(Control& control) {
  const FieldWatch watch(control);
  const bool isPreviewing = send(control.engine, msg::isPreviewing);
  const bool isAtEnd = isPreviewing ? !turnPreviewedPage(control, 1) : !pageDown(control);
  const std::shared_ptr<BoundRows> rows = control.rows;
  if (isAtEnd && rows && rows->hasRow(control.row + 1)) scrollNextRow(control);
  return rowOrOne(control);
}

long scrollPriorPage(Control& control) {
  const FieldWatch watch(control);
  if (send(control.engine, msg::isPreviewing)) {
    const bool leavesRow = !turnPreviewedPage(control, -1) && control.row > 1;
    if (leavesRow && scrollPriorRow(control) != failed) send(control.engine, msg::goToPage, lastPage);
    return rowOrOne(control);
  }

  const bool leavesRow = caretOf(control).line == 0 && control.row > 1;
  if (leavesRow && scrollPriorRow(control) != failed) {
    while (pageDown(control)) continue;
  }
  scrollVertically(control, platform::SB_PAGEUP);
  return rowOrOne(control);
}

long scrollNextRow(Control& control) { return changeRow(control, control.row + 1, RowNotification::ifChanged) ? control.row : failed; }

long scrollPriorRow(Control& control) { return changeRow(control, control.row - 1, RowNotification::ifChanged) ? control.row : failed; }

int scrollToRow(Control& control, long row) {
  const bool isDone = row >= 0 && changeRow(control, row, RowNotification::always);
  return isDone && control.row > 0 ? succeeded : failed;
}

void showPreview(Control& control, bool shows) {
  if (send(control.engine, msg::isPreviewing) != shows) shows ? openPreview(control) : void(send(control.engine, msg::togglePreview));
  restoreAfterPreview(control);
  control.audience->previewChanged(send(control.engine, msg::isPreviewing));
}

void followPageMargins(Control& control) {
  std::optional<OpenPreview>& preview = control.state<ViewState>().preview;
  const PaperMargins wanted = control.audience->pageMargins();
  if (preview && preview->pageMargins != wanted) {
    showWithMargins(control, *preview, wanted);
  } else if (!preview && !control.state<ViewState>().hasOwnMargins) {
    setMarginsOfNewText(control);
  }
}

bool hasBar(Control& control, Bar bar) {
  const std::optional<OpenPreview>& preview = control.state<ViewState>().preview;
  return preview ? std::ranges::find(preview->bars, bar) != preview->bars.end() : bool(barWindow(control, bar));
}

void setBar(Control& control, Bar bar, bool shows) {
  std::optional<OpenPreview>& preview = control.state<ViewState>().preview;
  if (!preview) return showBar(control, bar, shows);

  std::erase(preview->bars, bar);
  if (shows) preview->bars.push_back(bar);
}

void showHeaderAndFooter(Control& control, bool shows) {
  const Panes panes = panesOf(control);
  if (!panes.header) return;

  if (send(control.engine, msg::isPreviewing)) showPreview(control, false);
  send(control.engine, msg::split, shows);
  for (const Window pane : {panes.header, panes.footer}) send(pane, msg::setTextWidth, 0);
}

}  // namespace richtext::control
