#include "hostapi/printersetup.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <utility>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/controls/dialogobject.h"
#include "platform/controls/messagebox.h"
#include "platform/files/library.h"
#include "platform/window/queue.h"

namespace vm {

using namespace platform;

namespace {

// All printers offer the same papers and bins, so those lists stay when another printer is chosen.
class PrinterSetupDialog : public DialogObject {
 public:
  // The first of `printers` is proposed.
  PrinterSetupDialog(std::vector<Printer> printers, const DevMode& mode) : printers_(std::move(printers)), mode_(mode) {}

  bool show(Window owner) { return run(DialogTemplate(*Library::loadLibrary("kqvm80"), templateId).definition(), owner); }

  const Printer& printer() const { return printers_[printerIndex_]; }
  const DevMode& mode() const { return mode_; }

 private:
  static constexpr int templateId = 1;
  enum ControlId { printerCombo = 101, paperCombo, binCombo, portraitRadio, landscapeRadio };

  void start() override {
    const Window printerList = dialog.getDlgItem(printerCombo);
    for (const Printer& offered : printers_) printerList.sendMessage(CB_ADDSTRING, 0, param(offered.device.c_str()));
    printerList.sendMessage(CB_SETCURSEL, 0);

    const DevMode settings = printer().documentProperties(mode_);
    offer(paperCombo, printer().papers(), *settings.paperSize);
    offer(binCombo, printer().bins(), *settings.defaultSource);
    dialog.checkRadioButton(portraitRadio, landscapeRadio, settings.orientation == DMORIENT_LANDSCAPE ? landscapeRadio : portraitRadio);
  }

  void command(int id, int) override {
    if (id != IDOK) return;

    printerIndex_ = selectionOf(printerCombo);
    mode_.paperSize = printer().papers()[selectionOf(paperCombo)].code;
    mode_.defaultSource = printer().bins()[selectionOf(binCombo)].code;
    mode_.orientation = dialog.isDlgButtonChecked(landscapeRadio) ? DMORIENT_LANDSCAPE : DMORIENT_PORTRAIT;
    accept();
  }

  void offer(ControlId id, const std::vector<PrinterOption>& options, int selectedCode) const {
    const Window list = dialog.getDlgItem(id);
    for (const PrinterOption& option : options) list.sendMessage(CB_ADDSTRING, 0, param(option.name.c_str()));

    const auto selected = std::ranges::find(options, selectedCode, &PrinterOption::code);
    list.sendMessage(CB_SETCURSEL, selected == options.end() ? 0 : selected - options.begin());
  }

  std::size_t selectionOf(ControlId id) const { return std::size_t(std::max<Param>(dialog.getDlgItem(id).sendMessage(CB_GETCURSEL), 0)); }

  const std::vector<Printer> printers_;
  std::size_t printerIndex_ = 0;
  DevMode mode_;
};

}  // namespace

bool printerSetup(Window owner) {
  const std::optional<Printer> current = Printer::defaultPrinter();
  if (!current) return false;

  std::vector<Printer> printers = {*current};
  for (const Printer& installed : Printer::installedPrinters()) {
    if (installed.device != current->device) printers.push_back(installed);
  }

  PrinterSetupDialog setup(std::move(printers), Printer::currentMode());
  if (!setup.show(owner)) return false;

  Printer::setCurrent(setup.printer(), setup.mode());
  return true;
}

std::optional<DevMode> askForJobSettings(Window owner, const Printer& printer, const DevMode& mode) {
  if (!canModalBeAnswered()) return mode;

  PrinterSetupDialog setup({printer}, mode);
  return setup.show(owner) ? std::optional(setup.mode()) : std::nullopt;
}

}  // namespace vm
