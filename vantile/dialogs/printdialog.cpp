#include "vantile/dialogs/printdialog.h"

#include <optional>
#include <string>

#include "hostapi/pagerange.h"
#include "hostapi/printersetup.h"
#include "platform/controls/controls.h"
#include "platform/controls/filedialog.h"
#include "platform/window/input.h"
#include "vantile/dialogs/vantiledialog.h"
#include "vantile/record/livedocument.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/printing/sheets.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

class PrintDialog : public VantileDialog {
 public:
  PrintDialog() : VantileDialog({.templateId = 3502, .messageTitle = Message::error}) {}

  bool printsToFile() const { return printsToFile_; }

 private:
  enum ControlId {
    printerName = 3110,
    copiesEdit = 3111,
    allRadio = 3112,
    currentPageRadio = 3113,
    pagesRadio = 3114,
    pagesEdit = 3115,
    parityCombo = 3116,
    printerButton = 3117,
    toFileCheck = 3119,
    collateCheck = 3120,
  };

  void onStart(VnInstance& vantile) override {
    showPrinter(vantile);
    dialog.setDlgItemText(copiesEdit, "1");
    dialog.getDlgItem(copiesEdit).sendMessage(EM_SETSEL, 0, -1);
    dialog.checkRadioButton(allRadio, pagesRadio, allRadio);
    dialog.checkDlgButton(collateCheck, BST_CHECKED);

    // The preview of a rich text Vantile is that of its control, whose page is not known here.
    dialog.getDlgItem(currentPageRadio).enableWindow(isInPreview(vantile) && !liveDocumentOf(vantile));

    // The order is that of the values of "print.page.rangeinclude".
    const Window parity = dialog.getDlgItem(parityCombo);
    for (const Message text : {Message::allPagesInRange, Message::evenPages, Message::oddPages})
      parity.sendMessage(CB_ADDSTRING, 0, param(message(text).c_str()));
    parity.sendMessage(CB_SETCURSEL, 0);
  }

  void onCommand(VnInstance& vantile, int id, int code) override {
    if (id == pagesEdit && code == EN_CHANGE) dialog.checkRadioButton(allRadio, pagesRadio, pagesRadio);
    if (id == pagesRadio) enterPages();
    if (id == printerButton) setUpPrinter(vantile);
    if (id == IDOK && hasChosenPages(vantile)) {
      storeChoices(vantile);
      accept();
    }
  }

  // Returns nullopt if some rows are missing, and for a letter, which only its control can count.
  static std::optional<int> countPages(VnInstance& vantile, const Printer& printer) {
    if (liveDocumentOf(vantile) || !fetchRemainingRows(vantile)) return std::nullopt;
    return Sheets(vantile, printer.deviceFor(paperSettings(vantile)), Target::paper).pageCount();
  }

  // Returns false after refusing a text that names no page, or none that the report has.
  bool hasChosenPages(VnInstance& vantile) const {
    const vm::PageRange range(chosenPages(vantile), chosenParity());

    // An empty list would print every page, for which there is a button of its own.
    const bool namesPages = !range.isEmpty() || !dialog.isDlgButtonChecked(pagesRadio);
    if (namesPages && range.contains(1)) return true;

    const std::optional<Printer> printer = printerOf(vantile);
    const std::optional<int> pageCount = printer ? countPages(vantile, *printer) : std::nullopt;
    if (namesPages && (!pageCount || range.containsAnyOf(*pageCount))) return true;

    enterPages();
    pageCount ? showMessage(vantile, message(Message::noSuchPages, {*pageCount})) : messageBeep();
    return false;
  }

  void enterPages() const {
    const Window pages = dialog.getDlgItem(pagesEdit);
    pages.setFocus();
    pages.sendMessage(EM_SETSEL, 0, -1);
  }

  void showPrinter(const VnInstance& vantile) const {
    const std::optional<Printer> printer = printerOf(vantile);
    dialog.setDlgItemText(printerName, printer ? printer->device : "");
  }

  // A preview behind the dialog changes to the new paper.
  void setUpPrinter(VnInstance& vantile) const {
    if (!callForeign(vantile, [&] { return vm::printerSetup(dialog); })) return;

    showPrinter(vantile);
    if (isInPreview(vantile)) refresh(vantile, Effects::device);
  }

  // A page range counts from the start of the report, even where a group restarts the numbers that are printed on the pages.
  std::string chosenPages(VnInstance& vantile) const {
    if (dialog.isDlgButtonChecked(currentPageRadio)) return std::to_string(Preview(vantile).sheet().page + 1);
    return dialog.isDlgButtonChecked(pagesRadio) ? dialog.getDlgItemText(pagesEdit) : "";
  }

  int chosenParity() const { return int(dialog.getDlgItem(parityCombo).sendMessage(CB_GETCURSEL)); }

  void storeChoices(VnInstance& vantile) {
    VnPrint& print = vantile.print;
    print.copies = int(dialog.getDlgItemInt(copiesEdit).value_or(1));
    print.collate = dialog.isDlgButtonChecked(collateCheck) != 0;
    print.pageRange = chosenPages(vantile);
    print.pageRangeInclude = chosenParity();
    printsToFile_ = dialog.isDlgButtonChecked(toFileCheck) != 0;
  }

  bool printsToFile_ = false;
};

bool askForPrintFile(VnInstance& vantile) {
  OpenFileName request{
      .filter = message(Message::printFileTypes), .title = message(Message::printToFile), .defExt = "prn", .askOverwrite = true};
  if (!callForeign(vantile, [&] { return getSaveFileName(windowOf(vantile), request); })) return false;

  vantile.print.fileName = request.file;
  return true;
}

}  // namespace

bool askForPrintSettings(VnInstance& vantile) {
  vantile.print.fileName.clear();

  PrintDialog dialog;
  return dialog.show(vantile) && (!dialog.printsToFile() || askForPrintFile(vantile));
}

}  // namespace vn
