#include "richtext/window/printing/printprogress.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/printing/printer.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int printDialogId = 130;
enum PrintDialogControl { pageStatusId = 131, documentNameId, printerNameId };

// Puts `value` in the place of the first conversion, such as "%u". The pattern may come from the caller, so printf must not see it.
std::string fillPlaceholder(std::string pattern, std::string_view value) {
  for (std::size_t start = pattern.find('%'); start != pattern.npos; start = pattern.find('%', start + 1)) {
    const std::size_t end = pattern.find_first_not_of("0123456789hl", start + 1);
    if (end == pattern.npos) break;
    if (pattern[end] != '%') return pattern.replace(start, end - start + 1, value);
    pattern.erase(start, end - start);
  }
  return pattern;
}

struct ProgressDisplay {
  // The windows must not stay behind if the engine is destroyed in the middle of a job.
  ~ProgressDisplay() {
    disabled.enableWindow(true);
    dialog.destroyWindow();
  }

  PrintingScope printing{};
  std::shared_ptr<PrinterDc> ownDc{};
  PrinterDc* dc = nullptr;
  Window dialog{};
  bool isCallersDialog = false;
  Window disabled{};
  Window status{};
  int page = 0;
  std::string pageFormat{};
  std::function<bool()> shouldContinue{};
};

// A caller copies the pointer before it runs foreign code, which may close the display.
struct ProgressState {
  std::shared_ptr<ProgressDisplay> display{};
};

std::shared_ptr<ProgressDisplay>& progressDisplayOf(Engine& engine) { return engine.state.get<ProgressState>().display; }

// The preview may be repainted in the middle of a job. Its page is no part of the job, so it is neither counted nor cancelled.
std::shared_ptr<ProgressDisplay> displayOfPrintedPage(Engine& engine) { return engine.previewDc ? nullptr : progressDisplayOf(engine); }

Window createPrintDialog(Engine& engine, Window owner) {
  const std::string printerName = printerNameOf(engine);
  return createDialog(DialogTemplate(*Library::loadLibrary("kqrtc80"), printDialogId), owner, printDialogProc, param(&printerName));
}

void setPrintProgress(Engine& engine, bool alwaysDestroys, const PrintProgress* settings) {
  settings ? openPrintProgress(engine, *settings) : closePrintProgress(engine, alwaysDestroys);
}

const MessageTable printProgressMessages{
    on(msg::setPrintProgress, Guard::none, Reach::own, setPrintProgress),
    on(msg::showPrintedPage, Guard::none, Reach::own, showPrintedPage),
};

}  // namespace

void openPrintProgress(Engine& engine, const PrintProgress& settings) {
  closePrintProgress(engine, /*alwaysDestroys=*/true);

  const auto display = std::make_shared<ProgressDisplay>();
  display->ownDc = printerDcOf(engine);
  display->dc = settings.dc ? settings.dc : display->ownDc.get();
  display->shouldContinue = settings.shouldContinue ? settings.shouldContinue : pumpWhilePrinting;
  display->pageFormat = settings.pageFormat ? settings.pageFormat : loadLabel(Label::printPage);
  display->disabled = settings.disabled ? settings.disabled : getActiveWindow();
  display->dialog = settings.dialog ? settings.dialog : createPrintDialog(engine, display->disabled);
  display->isCallersDialog = bool(settings.dialog);
  display->status = settings.status ? settings.status : display->dialog.getDlgItem(pageStatusId);
  progressDisplayOf(engine) = display;

  const std::string name = settings.name ? fillPlaceholder(loadLabel(Label::printName), settings.name) : std::string();
  display->dialog.getDlgItem(documentNameId).setWindowText(name);
  showPrintedPage(engine, settings.page);
  if (display->dc) display->dc->setAbortProc(display->shouldContinue);
  display->dialog.showWindow(SW_SHOWNORMAL);
  display->disabled.enableWindow(false);
}

void closePrintProgress(Engine& engine, bool alwaysDestroys) {
  const std::shared_ptr<ProgressDisplay> display = std::exchange(progressDisplayOf(engine), nullptr);
  if (!display) return;

  if (display->dc) display->dc->setAbortProc(nullptr);
  if (display->isCallersDialog && isPrintingCancelled() && !alwaysDestroys) {
    display->dialog = {};
    display->disabled = {};
  }
}

void showPrintedPage(Engine& engine, int page) {
  const std::shared_ptr<ProgressDisplay> display = displayOfPrintedPage(engine);
  if (!display) return;

  display->page = page;
  display->status.setWindowText(fillPlaceholder(display->pageFormat, std::to_string(page)));
}

void showNextPrintedPage(Engine& engine) {
  if (progressDisplayOf(engine)) showPrintedPage(engine, progressDisplayOf(engine)->page + 1);
}

void pollPrintProgress(Engine& engine) {
  const std::shared_ptr<ProgressDisplay> display = displayOfPrintedPage(engine);
  if (display && !display->shouldContinue()) cancelPrinting();
}

bool isJobCancelled(Engine& engine) { return displayOfPrintedPage(engine) && isPrintingCancelled(); }

bool pumpWhilePrinting() {
  if (!isPrintingCancelled()) pumpMessages();
  return !isPrintingCancelled();
}

Param printDialogProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  if (message == WM_INITDIALOG) {
    if (lParam) dialog.setDlgItemText(printerNameId, fillPlaceholder(loadLabel(Label::printPort), object<std::string>(lParam)));
    return true;
  }
  if (message != WM_COMMAND || loWord(wParam) != IDCANCEL) return false;

  cancelPrinting();
  dialog.getParent().enableWindow(true);
  dialog.endDialog(IDCANCEL);
  return true;
}

}  // namespace richtext
