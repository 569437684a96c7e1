#include "hostapi/pages/sheetpage.h"

#include <utility>

#include "hostapi/lists/stylelists.h"
#include "hostapi/text.h"
#include "platform/files/library.h"

namespace vm {

using namespace platform;

namespace {

bool reportsChange(Window control, int code) {
  const auto isOfClass = [&](std::string_view name) { return equalsIgnoringAsciiCase(control.getClass().name, name); };
  if (isOfClass("edit")) return code == EN_CHANGE;
  if (isOfClass("combobox")) return code == CBN_SELCHANGE || code == CBN_EDITCHANGE;
  if (isOfClass("listbox")) return code == LBN_SELCHANGE;
  return code == BN_CLICKED && (control.getWindowLong(GWL_STYLE) & BS_TYPEMASK) > BS_DEFPUSHBUTTON;
}

}  // namespace

SheetPage::SheetPage(std::string_view library, int templateId) : template_(*Library::loadLibrary(library), templateId) {}

PropertyPage SheetPage::describe(std::string title, std::function<void()> showHelp) {
  showHelp_ = std::move(showHelp);
  return {template_, title.empty() ? template_.caption() : title, dialogProc, param(this), bool(showHelp_)};
}

Param SheetPage::dialogProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_INITDIALOG:
      dialog.parameter<SheetPage>().start(dialog);
      return 1;
    case WM_COMMAND:
      dialog.parameter<SheetPage>().handleCommand(loWord(wParam), hiWord(wParam));
      return 1;
    case WM_DRAWITEM:
      dialog.parameter<SheetPage>().drawItem(object<DrawItem>(lParam));
      return 1;
    case WM_NOTIFY:
      dialog.setResult(dialog.parameter<SheetPage>().handleNotification(object<Notify>(lParam).code));
      return 1;
    default:
      return 0;
  }
}

void SheetPage::start(Dialog window) {
  dialog = window;
  fill();
  isFilled_ = true;
  if (!isReadOnly_) return;

  for (const Window control : dialog.children()) control.enableWindow(false);
}

void SheetPage::handleCommand(int id, int code) {
  if (!isFilled_) return;

  if (reportsChange(item(id), code)) {
    changedItems_.insert(id);
    markChanged();
  }
  command(id, code);
}

bool SheetPage::handleNotification(int code) {
  if (code == PSN_KILLACTIVE) return !read();
  if (code == PSN_SETACTIVE) {
    isFilled_ = false;
    activate();
    isFilled_ = true;
  }
  if (code == PSN_HELP && showHelp_) showHelp_();
  if (code == PSN_APPLY && !isReadOnly_) {
    update();
    isChanged_ = false;
    changedItems_.clear();
  }
  return false;
}

void SheetPage::drawItem(const DrawItem& entry) { drawColorItem(entry); }

void SheetPage::markChanged() {
  isChanged_ = true;
  dialog.getParent().sendMessage(PSM_CHANGED, dialog.id());
}

void SheetPage::addChoice(int id, const std::string& text) const { item(id).sendMessage(CB_ADDSTRING, 0, param(text.c_str())); }

void SheetPage::select(int id, int index) const { item(id).sendMessage(CB_SETCURSEL, index); }

int SheetPage::selection(int id) const { return int(item(id).sendMessage(CB_GETCURSEL)); }

}  // namespace vm
