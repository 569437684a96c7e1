// The property sheet of the control itself, with the pages General, Pointer and Print Specifications.
#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/lists/stylelists.h"
#include "hostapi/pages/pointerpage.h"
#include "platform/controls/messagebox.h"
#include "platform/print/printer.h"
#include "richtext/control/commands/sheets/sheet.h"
#include "richtext/control/commands/sheets/sheets.h"
#include "richtext/control/operations/designer.h"
#include "richtext/model/units.h"

namespace richtext::control {
namespace {

using namespace platform;

std::string paperName(int code) {
  const unsigned id = unsigned(firstPaperName) + unsigned(code - 1);
  if (id >= firstPaperName && id <= lastPaperName) return loadText(id);

  std::string name = loadText(unknownPaperName);
  return name.replace(name.find("%d"), 2, std::to_string(code));
}

class GeneralPage : public ControlPage {
 public:
  explicit GeneralPage(PropertySheetRun& run) : ControlPage(run, {.dialog = 1001, .help = 247}), settings_(store.general()) {}

  // Returns the unit that the user has chosen, even if it has not been applied yet.
  int unit() const { return settings_.unit; }

  void update() override {
    store.setGeneral(settings_);

    // A new color for the fields turns their shading on, for which the page has no box.
    settings_.inputFieldsVisible = store.general().inputFieldsVisible;
  }

 private:
  enum ItemId {
    wordWrapId = 2030,
    returnsId,
    spacesId,
    tabsId,
    headerFooterId,
    pictureFrameId,
    fieldNamesId = 2037,
    fieldColorId,
    backColorId,
    popMenuId,
    inchId,
    centimeterId,
    toolBarBoxId,
    tabBarBoxId,
    rulerBarBoxId,
    displayOnlyId,
  };

  struct CheckBox {
    ItemId id;
    int GeneralSettings::*member;
  };

  static constexpr CheckBox checkBoxes[] = {
      {wordWrapId, &GeneralSettings::wordWrap},
      {returnsId, &GeneralSettings::returnsVisible},
      {spacesId, &GeneralSettings::spacesVisible},
      {tabsId, &GeneralSettings::tabsVisible},
      {headerFooterId, &GeneralSettings::headerFooter},
      {pictureFrameId, &GeneralSettings::pictureFrame},
      {fieldNamesId, &GeneralSettings::inputFieldNamesVisible},
      {popMenuId, &GeneralSettings::popMenu},
      {toolBarBoxId, &GeneralSettings::toolBar},
      {tabBarBoxId, &GeneralSettings::tabBar},
      {rulerBarBoxId, &GeneralSettings::rulerBar},
      {displayOnlyId, &GeneralSettings::displayOnly},
  };

  void fill() override {
    for (const auto& [id, member] : checkBoxes) dialog.checkDlgButton(id, settings_.*member != 0);
    item(headerFooterId).enableWindow(designerOf(control) != nullptr);
    dialog.checkRadioButton(inchId, centimeterId, settings_.unit == RTC_UNIT_INCH ? inchId : centimeterId);
    showColor(fieldColorId, settings_.inputFieldBackColor);
    showColor(backColorId, settings_.backColor);
  }

  bool read() override {
    for (const auto& [id, member] : checkBoxes) settings_.*member = isChecked(id);
    settings_.unit = isChecked(inchId) ? RTC_UNIT_INCH : RTC_UNIT_CENTIMETER;
    settings_.inputFieldBackColor = vm::selectedColor(item(fieldColorId));
    settings_.backColor = vm::selectedColor(item(backColorId));
    markDesignChanged(control);
    return true;
  }

  void showColor(ItemId id, vm::ColorCode color) const {
    vm::fillColorList(item(id), vm::ColorChoices::opaqueBackground);
    vm::selectColor(item(id), color);
  }

  GeneralSettings settings_;
};

class PrintSpecificationPage : public ControlPage {
 public:
  PrintSpecificationPage(PropertySheetRun& run, const GeneralPage& general)
      : ControlPage(run, {.dialog = 1007, .help = 322}),
        general_(general),
        specification_(store.printSpecification()),
        unit_(general.unit()) {}

  void update() override {
    if (!isChanged()) return;
    followUnit();
    store.setPrintSpecification(specification_);
  }

 private:
  enum ItemId {
    nameId = 2110,
    inchGroupId,
    centimeterGroupId,
    leftId,
    rightId,
    topId,
    bottomId,
    orientationId,
    sizeId,
    sourceId,
    promptId,
    lastPaperItemId = 2124,
  };

  struct MarginEdit {
    ItemId id;
    int Margins::*side;
  };

  static constexpr MarginEdit marginEdits[] = {
      {leftId, &Margins::left}, {rightId, &Margins::right}, {topId, &Margins::top}, {bottomId, &Margins::bottom}};

  void fill() override {
    dialog.setDlgItemText(nameId, specification_.documentName);
    for (const auto& [id, side] : marginEdits) showLength(id, specification_.margins.*side);

    for (int id = orientationId; id <= lastPaperItemId; id++) showItem(id, specification_.paper.has_value());
    if (specification_.paper) showPaper(*specification_.paper);
  }

  // The margins stay as wide as they are when the user chooses another unit on the first page.
  void followUnit() {
    const int formerUnit = std::exchange(unit_, general_.unit());
    if (formerUnit == unit_) return;
    for (const auto& [id, side] : marginEdits) {
      specification_.margins.*side = scaled(specification_.margins.*side, unit_, formerUnit);
      showLength(id, specification_.margins.*side);
    }
  }

  void activate() override {
    followUnit();
    showItem(inchGroupId, general_.unit() != RTC_UNIT_CENTIMETER);
    showItem(centimeterGroupId, general_.unit() == RTC_UNIT_CENTIMETER);
  }

  void showPaper(const PaperChoice& paper) const {
    const std::optional<Printer> printer = Printer::defaultPrinter();
    const bool isPrompted = paper.orientation == promptedOrientation;
    offer(orientationId, {{portrait, loadText(portraitChoice)}, {landscape, loadText(landscapeChoice)}},
          isPrompted ? 0 : paper.orientation);
    offer(sizeId, printer ? printer->papers() : std::vector<PrinterOption>(), paper.size, paperName);
    offer(sourceId, printer ? printer->bins() : std::vector<PrinterOption>(), paper.source);
    dialog.checkDlgButton(promptId, paper.prompt || isPrompted);
  }

  // The first item is the default, with the code 0. A code that this printer lacks is offered too, so that it is not lost. `nameOf`
  // replaces the printer's own names.
  void offer(ItemId id, std::vector<PrinterOption> options, int selectedCode, std::string (*nameOf)(int code) = nullptr) const {
    if (selectedCode != 0 && std::ranges::count(options, selectedCode, &PrinterOption::code) == 0)
      options.push_back({selectedCode, std::to_string(selectedCode)});
    if (nameOf) {
      for (PrinterOption& option : options) option.name = nameOf(option.code);
    }
    options.insert(options.begin(), {0, loadText(defaultChoice)});

    for (int index = 0; index < std::ssize(options); index++) {
      addChoice(id, options[index].name);
      item(id).sendMessage(CB_SETITEMDATA, index, options[index].code);
      if (options[index].code == selectedCode) select(id, index);
    }
  }

  // Returns the paper in the unit of the margins: that of the document, or the one chosen on this page.
  Size paperSize() const {
    const std::optional<Printer> printer = specification_.paper ? Printer::defaultPrinter() : std::nullopt;
    if (!printer) {
      const Pair paper = send(control.engine, msg::paperSize);
      const int unitsPerInch = std::max(send(control.engine, msg::units), 1);
      return {scaled(paper.x, general_.unit(), unitsPerInch), scaled(paper.y, general_.unit(), unitsPerInch)};
    }
    DevMode mode = Printer::currentMode();
    if (specification_.paper->orientation == portrait) mode.orientation = DMORIENT_PORTRAIT;
    if (specification_.paper->orientation == landscape) mode.orientation = DMORIENT_LANDSCAPE;
    if (specification_.paper->size != 0) mode.paperSize = specification_.paper->size;
    const Device device = printer->deviceFor(mode);
    return {scaled(device.physicalWidth, general_.unit(), device.logPixelsX),
            scaled(device.physicalHeight, general_.unit(), device.logPixelsY)};
  }

  // Without a printer there may be no paper.
  bool marginsFit() const {
    const Margins& margins = specification_.margins;
    const Size paper = paperSize();
    if (paper == Size{}) return true;

    const auto leavesRoom = [](long long before, long long after, int length) {
      return std::min(before, after) >= 0 && before + after < length;
    };
    return leavesRoom(margins.left, margins.right, paper.cx) && leavesRoom(margins.top, margins.bottom, paper.cy);
  }

  int codeIn(ItemId id) const { return int(item(id).sendMessage(CB_GETITEMDATA, selection(id))); }

  bool read() override {
    specification_.documentName = dialog.getDlgItemText(nameId);
    const Margins former = specification_.margins;
    for (const auto& [id, side] : marginEdits) specification_.margins.*side = lengthIn(id);
    if (specification_.paper)
      specification_.paper = PaperChoice{codeIn(orientationId), codeIn(sizeId), codeIn(sourceId), isChecked(promptId)};
    if (specification_.margins == former || marginsFit()) return true;

    messageBox(sheetWindow(), loadText(excessiveMarginsMessage), loadText(controlCaption), MB_ICONEXCLAMATION);
    specification_.margins = former;
    return false;
  }

  const GeneralPage& general_;
  PrintSpecification specification_;

  // The unit of its margins.
  int unit_;
};

}  // namespace

bool showControlSheet(Control& control) {
  PropertySheetRun run(control, PropertySheetRun::Subject::control);
  const std::string pointer = run.store->pointer();

  GeneralPage generalPage(run);
  vm::PointerPage pointerPage(vm::nameToLabel(pointer.empty() ? "ARROW!" : pointer),
                              [&](const std::string& name) { run.store->setPointer(name); });
  PrintSpecificationPage printPage(run, generalPage);
  run.add(generalPage);
  run.addHostPage(pointerPage, pointerTitle);
  run.add(printPage);
  return run.show(controlCaption);
}

}  // namespace richtext::control
