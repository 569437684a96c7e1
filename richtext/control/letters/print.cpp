#include "richtext/control/letters/print.h"

#include <functional>
#include <memory>
#include <optional>

#include "platform/support/cstring.h"
#include "richtext/control/audience.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/letters/printjob.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/files.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/preview.h"

namespace richtext::control {
namespace {

using namespace platform;

// A Vantile numbers the orientations the other way round.
constexpr int landscapeInVantile = 1;
constexpr int portraitInVantile = 2;

// The settings are read once the preview is closed, because the user may have changed the margins in it.
bool printOutsidePreview(Control& control, const std::function<bool()>& print) {
  if (isPrinting() || !closeFieldEdit(control)) return false;

  const bool wasPreviewing = send(control.engine, msg::isPreviewing);
  if (wasPreviewing) showPreview(control, false);
  const bool isPrinted = !isPrinting() && print();
  if (wasPreviewing) showPreview(control, true);
  return isPrinted;
}

// The job has a device of its own, because that of the engine ends when another printer is chosen.
bool printOnEnginePrinter(Control& control, const PrintSettings& settings) {
  PrinterChoice choice;
  if (!send(control.engine, msg::printerDevice) || !send(control.engine, msg::printer, &choice)) return false;

  DevMode mode = choice.mode.value_or(choice.isDefault ? Printer::currentMode() : DevMode{});
  mode.copies = 1;
  const std::unique_ptr<PrinterDc> dc = choice.printer.createDC(mode);
  return runPrintJob(control, settings, {.dc = *dc, .device = choice.printer.device, .port = choice.printer.port});
}

int printControl(Control& control, None, const RtcPrintInfo* given) {
  if (control.inVantile && !unreadDocumentText(control).empty()) return failed;

  // The next print, which the user may start with a key, is not to repeat what is given for this one.
  const auto print = [&] {
    PrintSettings job = control.printSettings;
    job.margins = control.audience->pageMargins();
    if (given) {
      job.range = textOrEmpty(given->pageRange);
      job.copies = given->copies;
      job.parity = RTC_ALLPAGES;
      job.collate = given->collate != 0;
      job.quiet = given->quiet != 0;
    }
    const DocumentOrientation orientation(control);
    return printOnEnginePrinter(control, job);
  };
  const bool isPrinted = printOutsidePreview(control, print);
  const bool isQuiet = given ? given->quiet != 0 : control.printSettings.quiet;
  return isPrinted && (isQuiet || !showMissingPages(control)) ? succeeded : failed;
}

// Lets a Vantile print a document on the landscape paper for which it was written, while the object lives.
class VantileOrientation {
 public:
  explicit VantileOrientation(const Control& control) : window_(control.window), isTurned_(isForLandscapePaper(control)) {
    if (isTurned_) setOrientation(landscapeInVantile);
  }

  ~VantileOrientation() {
    if (isTurned_) setOrientation(0);
  }

  VantileOrientation(const VantileOrientation&) = delete;

 private:
  void setOrientation(int orientation) const {
    RtcPrintInfo info{};
    vnrte_print_info(window_.id(), &info);
    info.orientation = orientation;
    vnrte_print_info_set(window_.id(), &info);
  }

  const Window window_;
  const bool isTurned_;
};

bool printOnVantilePrinter(Control& control, bool isQuiet, PrinterDc* openJob) {
  const VnWindow vantile = control.window.id();
  const auto prepareJob = [&] {
    const VantileOrientation orientation(control);
    return vnWinProc(vantile, VNM_PRINT, isQuiet, pack(openJob));
  };
  const Param dc = control.inVantile ? prepareJob() : 0;
  if (dc == 0 || dc == VNE_FAILED) return false;

  // Asking for the margins would invalidate the texts of `info`.
  const PaperMargins margins = control.audience->pageMargins();
  RtcPrintInfo info{};
  vnrte_print_info(vantile, &info);
  const PrintSettings settings{.range = info.pageRange,
                               .name = info.documentName,
                               .margins = margins,
                               .copies = info.copies,
                               .parity = info.parity,
                               .collate = info.collate != 0,
                               .quiet = isQuiet || info.intoOpenJob || info.vantileIsQuiet};
  const bool isPrinted = runPrintJob(control, settings, {*unpack<PrinterDc*>(dc), info.device, info.port, info.intoOpenJob != 0});
  if (info.intoOpenJob || info.vantileIsQuiet) forgetMissingPages(control);
  vnrte_printingmore_off(vantile);
  vnrte_print_cleanup(vantile);
  return isPrinted;
}

// Returns the printer and the paper that the control's Vantile names, or nullopt if there is no such printer.
std::optional<PrinterChoice> printerOfVantile(const Control& control, bool isForLandscape) {
  RtcPrintInfo info{};
  vnrte_print_info(control.window.id(), &info);
  const std::optional<Printer> printer = Printer::byName(textOrEmpty(info.device));
  if (!printer) return std::nullopt;

  DevMode mode = Printer::currentMode();
  if (info.orientation == landscapeInVantile || isForLandscape) mode.orientation = DMORIENT_LANDSCAPE;
  if (info.orientation == portraitInVantile) mode.orientation = DMORIENT_PORTRAIT;
  if (info.paperSize != 0) mode.paperSize = info.paperSize;
  return PrinterChoice{.printer = *printer, .mode = mode};
}

const MessageTable printMessages{
    on(RTCM_PRINT, printControl),
    on(VNM_PRINT, printVantile),
};

}  // namespace

int printVantile(Control& control, bool isQuiet, PrinterDc* openJob) {
  const bool isPrinted = printOutsidePreview(control, [&] { return printOnVantilePrinter(control, isQuiet, openJob); });
  return isPrinted && (isQuiet || !showMissingPages(control)) ? VN_OK : VNE_FAILED;
}

void followVantilePaper(Control& control) {
  const std::optional<PrinterChoice> wanted =
      printerOfVantile(control, send(control.engine, msg::isPreviewing) && isForLandscapePaper(control));
  if (!wanted || pageProgressOf(control).isPrinting) return;

  PrinterChoice current;
  send(control.engine, msg::printer, &current);
  if (current.printer.device == wanted->printer.device && current.mode == wanted->mode) return;

  send(control.engine, msg::choosePrinter, &*wanted);
  fitTextToWindow(control);
}

}  // namespace richtext::control
