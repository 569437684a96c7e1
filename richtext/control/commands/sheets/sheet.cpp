#include "richtext/control/commands/sheets/sheet.h"

#include <cstdint>
#include <cstdlib>
#include <functional>

#include "richtext/control/operations/designer.h"
#include "richtext/control/operations/editing.h"
#include "richtext/model/decimaltext.h"
#include "richtext/model/fonts.h"

namespace richtext::control {
namespace {

Param designPageProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam) {
  const RtcSheetPage& page = dialog.parameter<const RtcSheetPage>();
  const Param result = page.proc(dialog.id(), message, wParam, message == platform::WM_INITDIALOG ? pack(page.data) : lParam);
  dialog.setResult(result);
  return result;
}

FontDescription describe(const vm::FontChoice& choice) {
  return {.size = choice.font.height * quartersPerPoint, .font = choice.font, .color = vm::colorOfCode(choice.textColor)};
}

}  // namespace

PropertySheetRun::PropertySheetRun(Control& control, Subject subject)
    : control(control),
      store(makeSettingsStore(control)),
      isReadOnly_(subject == Subject::content && control.isDisplayOnly && !control.design) {}

void PropertySheetRun::add(ControlPage& page) {
  if (isReadOnly_) page.makeReadOnly();

  std::function<void()> showHelp;
  if (const Designer* const designer = designerOf(control); designer && control.design->helpContext)
    showHelp = [designer, &page] { designer->showHelp(page.helpId); };
  sheet_.pages.push_back(page.describe({}, showHelp));
}

void PropertySheetRun::addHostPage(vm::SheetPage& page, SheetText title) {
  if (isReadOnly_) page.makeReadOnly();
  sheet_.pages.push_back(page.describe(loadText(title)));
}

void PropertySheetRun::addDesignPage(const RtcSheetPage& page) {
  if (!page.dialogTemplate || !page.proc) return;

  const platform::DialogTemplate content(page.dialogTemplate);
  sheet_.pages.push_back({content, content.caption(), designPageProc, pack(&designPages_.emplace_back(page))});
}

vm::FontPage PropertySheetRun::makeFontPage(Backdrop backdrop) {
  const FontDescription description = fontAtCaret(control);
  const Color backColor = backdrop == Backdrop::text ? control.backColor : send(control.engine, msg::fieldColor);
  vm::FontChoice choice{withStyle(description.font, std::uint8_t(send(control.engine, msg::style))), description.color, backColor};
  choice.font.height = description.size / quartersPerPoint;

  return vm::FontPage(choice, [this, backdrop](const vm::FontChoice& chosen, int parts) {
    const auto flagFor = [parts](vm::FontPart part, int flag) { return parts & part ? flag : 0; };
    const int changes = flagFor(vm::facePart, changeFace) | flagFor(vm::sizePart, changeSize) | flagFor(vm::textColorPart, changeColor);
    const int styles = flagFor(vm::boldPart, bold) | flagFor(vm::italicPart, italic) | flagFor(vm::underlinePart, underline) |
                       flagFor(vm::strikeOutPart, strikeOut);
    if (parts & vm::backColorPart) store->setBackColor(backdrop, chosen.backColor);
    changeFont(control, describe(chosen), changes | printerPixels, styles);
  });
}

bool PropertySheetRun::show(SheetText caption) {
  sheet_.caption = loadText(caption);
  return control.exists() && platform::propertySheet(control.window, sheet_);
}

void ControlPage::showLength(int id, int thousandths) const {
  constexpr int decimals = 3;
  dialog.setDlgItemText(id, formatThousandths(thousandths, decimals));
}

int ControlPage::lengthIn(int id) const { return parseThousandths(dialog.getDlgItemText(id)); }

}  // namespace richtext::control
